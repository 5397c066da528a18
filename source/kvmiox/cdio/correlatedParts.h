// The parts of a chassis's expert for correlated digital tasks, which can be clocked. They meet in the device node, the
// root of the tree of the task's ports and lines: channels, device expert and timing experts settle there how the
// samples travel, and the builders of records read it.
#pragma once

#include "kvdgxu/tDigDeviceParts.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/dio/tMIODigDeviceCapabilities.h"
#include "kvmiox/dio/tMIODigDeviceExpert.h"
#include "numbers/values.h"

namespace nKVMEX100
{

// A setting that each channel has as an attribute, but that can only be the same for all channels of the task.
template <class T> struct tChannelSetting
{
    T value{};
    bool setByUser = false; // The user has set it on at least one channel.

    void setUnlessByUser(T fallback) { value = setByUser ? value : fallback; }
};

// How samples travel between chassis and host.
struct tDigitalTransferSettings
{
    tChannelSetting<int32_t> mechanism;
    tChannelSetting<int32_t> condition;
    tChannelSetting<uint32_t> usbRequestCount{};
    tChannelSetting<uint32_t> usbRequestSize{};
};

// Answers how many samples an output FIFO has to have room for before the chassis asks for more.
constexpr uint32_t fifoThresholdOf(int32_t outputCondition, uint32_t depth)
{
    if (outputCondition == values::outputDataTransferCondition::halfDepth) return (depth + 1) / 2;
    return outputCondition == values::outputDataTransferCondition::fullDepth ? depth : 0;
}

// What the experts of a task have settled about it.
struct tCDIODeviceNode final : nKVDGX100::tDeviceNode
{
    static inline tClassKey<tCDIODeviceNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDeviceNode>(this, key); }

    bool isFinite() const { return acquisitionType == values::acquisitionType::finite; }
    bool isContinuous() const { return acquisitionType == values::acquisitionType::continuous; }
    bool isSinglePoint() const { return acquisitionType == values::acquisitionType::hardwareTimedSinglePoint; }

    uint32_t kind = digitalTransfer::onDemand; // Decides which builder makes the records of the transfer.

    // These describe the acquisition. All counts are samples per channel.
    int32_t acquisitionType = values::acquisitionType::finite;
    double rate = 0;
    uint32_t samplesPerChannel = 0;
    uint32_t pretriggerSamples = 0;
    int32_t referenceTriggerWord = values::referenceTriggerWord::withoutReferenceTrigger;
    uint32_t retriggerable = 0;
    bool timestampEnabled = false;
    uint32_t timestampID = noRuntimePrimitiveID; // The primitive that tells the time of the first sample.
    uint32_t timestampCode = 0;                  // The control code by which it is asked.

    // These describe the buffer on the host, and how the user waits for it.
    uint64_t bufferSize = 0;
    uint64_t inputBlockSize = 0;
    uint64_t outputBlockSize = 0;
    bool overwrites = false;
    bool regenerates = false;
    int32_t waitMode = values::waitMode::waitMode2;
    uint32_t sleepMilliseconds = 0;

    tDigitalTransferSettings input{{values::dataTransferActiveTransferMode::dma},
                                   {values::inputDataTransferCondition::standard}};
    tDigitalTransferSettings output{{values::dataTransferActiveTransferMode::dma},
                                    {values::outputDataTransferCondition::fullDepth}};
    tChannelSetting<uint32_t> usesOnlyOnboardMemory;

    bool serial = false;    // The task is on a module whose lines are shifted over its bus.
    uint32_t portWidth = 0; // The number of lines in a port of the task.

    // The watched lines that aren't in the task, with one word for each port.
    tVector<uint32_t> risingEdgeMasks;
    tVector<uint32_t> fallingEdgeMasks;
    uint32_t claimsOutsideLines = 0; // Whether such lines get records of their own, which make them inputs.
    uint32_t exportedSignalLine = specialValue::none;
    uint32_t changeDetectionID = noRuntimePrimitiveID;
};

// One line of the task.
struct tCDIOLineNode final : nKVDGX100::tLineNode
{
    static inline tClassKey<tCDIOLineNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tLineNode>(this, key); }

    using tLineNode::tLineNode;

    bool detectsRising = false;
    bool detectsFalling = false;
};

// The tree of the task's ports and lines, with the nodes of this file.
class tCDIOLineTree final : public nKVDGX100::tLineTree
{
    std::unique_ptr<nKVDGX100::tDeviceNode> _createDeviceNode(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tLineNode> _createLineNode(uint32_t number, nKVDGX100::tSubdeviceNode&,
                                                          tStatus2&) override;
};

// What a chassis with clocked lines can do.
class tCDIODeviceCapabilities : public tMIODigDeviceCapabilities
{
public:
    static inline tClassKey<tCDIODeviceCapabilities> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIODigDeviceCapabilities>(this, key); }

    // Refuses a product that can't clock its lines.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;

    const nKVMRX100::tCDIOCaps& streamCaps() const { return *_context.product->cdioCaps; }
    bool isOnUsb() const { return _context.product->busCaps->kind == busKind::usb; }
    // Answers the bus by which the timing chip is reached.
    uint32_t getBusType(tStatus2&) const;

    uint32_t slotMask = 0; // Has a bit for each physical slot that the task uses.
};

// The parts of the device expert, cast to the classes of this file. Whatever needs them opens a copy of its own.
struct tCDIOParts
{
    // Parts of other classes are reported as wrongInterface. After an error nothing may be used.
    void open(const nKVDGX100::tDigDeviceParts&, tStatus2&);
    const tExpertContext& context() const { return capabilities->context(); }

    nKVEXL200::iTaskFacade* task = nullptr;
    tCDIODeviceCapabilities* capabilities = nullptr;
    nKVDGX100::tLineTree* lineTree = nullptr;
    tCDIODeviceNode* node = nullptr;
    nKVDGX100::tChannelGroup* channelGroup = nullptr;
    nKVDGX100::iDigControlProviderExpert* collector = nullptr;
};

// Has the channels agree on their transfer, and writes that into the device node.
class tCDIOChannelGroup final : public nKVDGX100::tChannelGroup
{
public:
    void initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void compile(tStatus2&) override;

private:
    tCDIOParts _correlated;
};

// Fills the record of each port. A clocked task has these records too, but they say that the port's samples are
// streamed.
class tCDIOImmedDigSettingsBuilder : public tMIODigSettingsBuilder
{
public:
    static inline tClassKey<tCDIOImmedDigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIODigSettingsBuilder>(this, key); }

    void initialize(const nKVDGX100::tDigDeviceParts&, std::string_view primitiveName, tStatus2&) override;

    // The record of the timing controller, for a task that the timing chip clocks.
    uint32_t timingControllerID = noRuntimePrimitiveID;

protected:
    std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const nKVDGX100::tSubdeviceNode&,
                                                      tStatus2&) override;

    tCDIOParts _correlated;
};

}
