// The parts of a chassis's expert for correlated digital tasks, those that can be clocked. The device node is where
// they meet: channels, device expert and timing experts settle the transfer in it, and the builders read it.
#pragma once

#include "kvdgxu/tDigDeviceParts.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/dio/tMIODigDeviceCapabilities.h"
#include "kvmiox/dio/tMIODigDeviceExpert.h"
#include "numbers/values.h"

namespace nKVMEX100
{

// What the channels of a task agree on.
template <class T> struct tChannelSetting
{
    T value{};
    bool setByUser = false; // on any of them

    void setUnlessByUser(T fallback) { value = setByUser ? value : fallback; }
};

struct tDigitalTransferSettings
{
    tChannelSetting<int32_t> mechanism;
    tChannelSetting<int32_t> condition;
    tChannelSetting<uint32_t> usbRequestCount{};
    tChannelSetting<uint32_t> usbRequestSize{};
};

// The room in an output FIFO at which the chassis asks for more samples.
constexpr uint32_t fifoThresholdOf(int32_t outputCondition, uint32_t depth)
{
    if (outputCondition == values::outputDataTransferCondition::halfDepth) return (depth + 1) / 2;
    return outputCondition == values::outputDataTransferCondition::fullDepth ? depth : 0;
}

struct tCDIODeviceNode final : nKVDGX100::tDeviceNode
{
    static inline tClassKey<tCDIODeviceNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDeviceNode>(this, key); }

    bool isFinite() const { return acquisitionType == values::acquisitionType::finite; }
    bool isContinuous() const { return acquisitionType == values::acquisitionType::continuous; }
    bool isSinglePoint() const { return acquisitionType == values::acquisitionType::hardwareTimedSinglePoint; }

    uint32_t kind = digitalTransfer::onDemand; // which stream builder is at work

    // The acquisition. Counts are samples per channel.
    int32_t acquisitionType = values::acquisitionType::finite;
    double rate = 0;
    uint32_t samplesPerChannel = 0;
    uint32_t pretriggerSamples = 0;
    int32_t referenceTriggerWord = values::referenceTriggerWord::withoutReferenceTrigger;
    uint32_t retriggerable = 0;
    bool timestampEnabled = false;
    uint32_t timestampID = noRuntimePrimitiveID; // the primitive that tells the time of the first sample
    uint32_t timestampCode = 0;

    // The host's buffer.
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

    // The task's ports.
    bool serial = false;
    uint32_t portWidth = 0; // lines

    // Change detection. The masks are by port, and hold only lines that aren't in the task.
    tVector<uint32_t> risingEdgeMasks;
    tVector<uint32_t> fallingEdgeMasks;
    uint32_t claimsOutsideLines = 0; // whether those get immediate records, which make them inputs
    uint32_t exportedSignalLine = specialValue::none;
    uint32_t changeDetectionID = noRuntimePrimitiveID;
};

struct tCDIOLineNode final : nKVDGX100::tLineNode
{
    static inline tClassKey<tCDIOLineNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tLineNode>(this, key); }

    using tLineNode::tLineNode;

    bool detectsRising = false;
    bool detectsFalling = false;
};

class tCDIOLineTree final : public nKVDGX100::tLineTree
{
    std::unique_ptr<nKVDGX100::tDeviceNode> _createDeviceNode(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tLineNode> _createLineNode(uint32_t number, nKVDGX100::tSubdeviceNode&,
                                                          tStatus2&) override;
};

class tCDIODeviceCapabilities : public tMIODigDeviceCapabilities
{
public:
    static inline tClassKey<tCDIODeviceCapabilities> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIODigDeviceCapabilities>(this, key); }

    // Refuses a product that can't clock its lines.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;

    const nKVMRX100::tCDIOCaps& streamCaps() const { return *_context.product->cdioCaps; }
    bool isOnUsb() const { return _context.product->busCaps->kind == busKind::usb; }
    // That of the timing chip.
    uint32_t getBusType(tStatus2&) const;

    uint32_t slotMask = 0; // the physical slots that the task uses
};

// The device expert's parts as the classes of this file.
struct tCDIOParts
{
    // Others give wrongInterface. After an error nothing may be used.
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

class tCDIOImmedDigSettingsBuilder : public tMIODigSettingsBuilder
{
public:
    static inline tClassKey<tCDIOImmedDigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIODigSettingsBuilder>(this, key); }

    void initialize(const nKVDGX100::tDigDeviceParts&, std::string_view primitiveName, tStatus2&) override;

    // Of a task that the timing chip clocks.
    uint32_t timingControllerID = noRuntimePrimitiveID;

protected:
    std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const nKVDGX100::tSubdeviceNode&,
                                                      tStatus2&) override;

    tCDIOParts _correlated;
};

}
