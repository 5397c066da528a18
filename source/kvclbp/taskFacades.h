// The short tasks by which a calibration reads and drives a module, set up from the context of a point.
#pragma once

#include "kvaqxfu/tCalibrationContext.h"
#include "kvobxu/tObject.h"

namespace nKVEXL200
{
class tTask;
enum class tSampleForm;
}

namespace nKVCLBP4MRX100
{

// One list for each channel.
using tPointData = tVector<tVector<double>>;

// Whatever needs a task is missingObject without one.
class tCalibrationTaskFacade : public virtual tObject
{
public:
    static inline tClassKey<tCalibrationTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Its channels are of that values::channelType, or of their own.
    explicit tCalibrationTaskFacade(int32_t channelType = 0);
    ~tCalibrationTaskFacade() override;

    // In the place of an earlier one. The empty host is this computer.
    void createTask(tNarrowView host, tStatus2&);
    // Also under an error; merges how it went.
    void destroyTask(tStatus2&);
    // A usage of 0 leaves the channels' default.
    void createChannel(tWideView physicalChannels, int32_t usage, tStatus2&);
    // In the order of every read. They outlast the task.
    std::span<const tCaseInsensitiveWString> channelNames() const { return _channelNames; }

    // Takes range, terminals and timeout where the context has them. A sample rate makes the task clocked and finite.
    void configure(const nKVCLB110::tCalibrationContext&, tStatus2&);
    void verify(tStatus2&);
    void reserve(tStatus2&);
    // All of the above but destroyTask, for the physical channels of the context.
    void prepare(tNarrowView host, const nKVCLB110::tCalibrationContext&, uint32_t usageKey, tStatus2&);

    void setAttribute(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // As verified.
    nKVVLU100::iValue getTimingAttribute(uint32_t id, tStatus2&);

protected:
    static constexpr double defaultTimeoutSeconds = 10;

    bool _checkTask(tStatus2&) const;
    void _read(nKVEXL200::tSampleForm, tPointData&, uint32_t samplesPerChannel, tStatus2&);

    std::unique_ptr<nKVEXL200::tTask> _task;
    double _timeoutSeconds = defaultTimeoutSeconds;

private:
    const int32_t _channelType;
    tVector<tCaseInsensitiveWString> _channelNames;
};

class tAITaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tAITaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tAITaskFacade();
    void readValues(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    void readCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
};

class tPwrTaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tPwrTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tPwrTaskFacade();
    void readVoltageCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    void readCurrentCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    // The word of the temperature sensor, which the task has to be configured for.
    uint16_t readSensor(tStatus2&);
};

class tAOTaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tAOTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tAOTaskFacade();
    // To the task's only channel: once, or for each sample of a clocked task. Returns when that has gone out.
    void writeCode(int32_t code, tStatus2&);
};

}
