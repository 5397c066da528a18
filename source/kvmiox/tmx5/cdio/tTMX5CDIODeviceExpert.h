// The expert of a digital task on a chassis with the timing chip. It has a timing expert for each direction, and at
// every compile it chooses the way that the samples take, and the stream builder for it.
#pragma once

#include "kvmiox/cdio/tWithCorrelatedParts.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/tSinglePointRecords.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOInputTimingExpert.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOOutputTimingExpert.h"

namespace nKVMEX100
{

class tTMX5StreamBuilder;

// The registered names of the classes that build a task's stream.
struct tStreamBuilderNames
{
    const char* input;
    // The builder for changes that the host reads one by one.
    const char* changeDetection;
    const char* output;
};

class tTMX5CDIODeviceExpert : public tWithCorrelatedParts<nKVDGX100::tDigDeviceExpert>, public tControlProvider
{
public:
    static inline tClassKey<tTMX5CDIODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    using tWithCorrelatedParts::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

protected:
    void _initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void _compile(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tDigChannelExpert> _createChannelExpert(tStatus2&) override;
    std::unique_ptr<nKVDGX100::iDigStreamBuilder> _createTimedStreamBuilder(uint32_t transfer, tStatus2&) override;

    // Which stream builders this device has.
    virtual tStreamBuilderNames _getStreamBuilderNames() const;
    // Called when the transfer is settled, and before the records of ports and stream are compiled.
    virtual void _finishSettings(tStatus2&) {}
    // The primitive that the output engine has prime the lines, if it does so itself.
    virtual uint32_t _getOutputTimingSettingsReference(tStatus2&) { return noRuntimePrimitiveID; }
    // In the start list of an output task, between its stream and its engine.
    virtual void _addPrimingStartOperations(tControlList&, tStatus2&) {}

    const tExpertContext& _context() const { return _correlated.context(); }
    // The timing expert for the direction of the task's channels.
    tTMX5CDIOTimingExpert& _timing();

    tTMX5CDIOOutputTimingExpert _outputTiming;
    tTMX5CDIOInputTimingExpert _inputTiming;
    // The stream builder, which the base class owns. It is null for a task on demand, whose builder is another.
    tTMX5StreamBuilder* _timedBuilder = nullptr;

private:
    bool hasSinglePoint() const { return _context().product->cdioCaps->singlePoint; }
    void initializeSinglePoint(tStatus2&);
    void addStreamOperations(tStep, tControlList&, tStatus2&);
    void addSinglePointOperations(tStep, tControlList&, tStatus2&) const;

    // The transfer mechanism on which the channels agree.
    tChannelSetting<int32_t>& mechanism();
    uint32_t mechanismID() const;

    // Chooses the mechanism where the user hasn't.
    void defaultMechanism();
    // Answers which way the samples take, as one of digitalTransfer.
    uint32_t chooseTransfer(tStatus2&);
    uint32_t chooseChangeDetectionTransfer(tStatus2&);
    void agreeOnChangeDetectionBuffer(tStatus2&);
    // Refuses an exported signal that this task doesn't have.
    void takeExportedSignal(int32_t allowed, tStatus2&);
    void compileUnbuffered(tStatus2&);
    void releaseSinglePoints(bool hasSinglePoints, tStatus2&);
    // Compiles the timing of a task that has an engine.
    void compileTimed(tStatus2&);
    void compileBufferedInput(tStatus2&);
    void compileBufferedOutput(tStatus2&);
    void settleInputBufferSize(tStatus2&);
    void settleOutputBufferSize(tStatus2&);
    void checkOnboardMemory(tStatus2&);
    void settleWaitMode(tStatus2&);
    void chooseSinglePointWaitModes(tStatus2&);
    void commitInputSinglePoint(tStatus2&);
    void commitOutputSinglePoint(tStatus2&);

    // Answers null when an engine can pace all ports of the task.
    const nKVDGX100::tLineNode* firstLineThatCantBeClocked() const;
    void checkPortsCanBeClocked(tStatus2&);
    void refuseBufferWithSinglePoint(tStatus2&);
    void refuseBufferForMechanism(tStatus2&);
    void requireProgrammedIO(tStatus2&);

    tU32Attribute _singlePointInputSetting{attributes::singlePointInputSetting};
    tInputSinglePointRecords _inputPoint;
    tOutputSinglePointRecords _outputPoint;
    tWaitForNextSampleClockExpert _waiting;
};

}
