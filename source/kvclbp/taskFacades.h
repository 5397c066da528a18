// The short tasks by which a calibration reads and drives a module. A *facade* makes such a task, sets it up from the
// context of a calibration point, and hides the framework's task behind the few steps that a calibration needs. The
// data suppliers in `kvmior/talsa/cal` use them.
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

// The samples of one calibration point: a list for each channel.
using tPointData = tVector<tVector<double>>;

// What the tasks of all kinds of channel share. Every operation that needs a task reports `missingObject` when there is
// none.
class tCalibrationTaskFacade : public virtual tObject
{
public:
    static inline tClassKey<tCalibrationTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Creates channels of that `values::channelType`. With 0, the physical channels' own type decides.
    explicit tCalibrationTaskFacade(int32_t channelType = 0);
    ~tCalibrationTaskFacade() override;

    // Makes an empty task, in the place of an earlier one, for devices of that host. The empty host is this computer.
    void createTask(tNarrowView host, tStatus2&);
    // Gives the task's devices back. It works under an error too, and then adds its own outcome to the status.
    void destroyTask(tStatus2&);
    // Adds the physical channels to the task. The usage tells what they measure, such as a voltage; 0 leaves the
    // channels' default.
    void createChannel(tWideView physicalChannels, int32_t usage, tStatus2&);
    // The channels in the order in which every read has them. The names outlast the task.
    std::span<const tCaseInsensitiveWString> channelNames() const { return _channelNames; }

    // Takes the range, the terminal configuration and the time-out from the context, where it has them. When it has a
    // sample rate, the task samples with a clock and takes a finite number of samples; otherwise it takes single ones.
    void configure(const nKVCLB110::tCalibrationContext&, tStatus2&);
    void verify(tStatus2&);
    void reserve(tStatus2&);
    // Does all that comes before a read or write: creates the task, adds the context's physical channels with the usage
    // that it has under `usageKey`, configures, verifies and reserves.
    void prepare(tNarrowView host, const nKVCLB110::tCalibrationContext&, uint32_t usageKey, tStatus2&);

    void setAttribute(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Answers the value that verifying the task has given the attribute, such as a coerced rate. Verifies the task if
    // that hasn't been done.
    nKVVLU100::iValue getTimingAttribute(uint32_t id, tStatus2&);

protected:
    static constexpr double defaultTimeoutSeconds = 10;

    bool _checkTask(tStatus2&) const;
    // Reads that many samples of every channel in the wanted form, and sorts them by channel.
    void _read(nKVEXL200::tSampleForm, tPointData&, uint32_t samplesPerChannel, tStatus2&);

    std::unique_ptr<nKVEXL200::tTask> _task;
    double _timeoutSeconds = defaultTimeoutSeconds;

private:
    const int32_t _channelType;
    tVector<tCaseInsensitiveWString> _channelNames;
};

// Reads the analog inputs of a module.
class tAITaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tAITaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tAITaskFacade();
    // Reads scaled values, such as volts.
    void readValues(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    // Reads the codes of the converter.
    void readCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
};

// Reads back what a module's power channel puts out, and its temperature.
class tPwrTaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tPwrTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tPwrTaskFacade();
    void readVoltageCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    void readCurrentCodes(tPointData&, uint32_t samplesPerChannel, tStatus2&);
    // Answers the word of the module's temperature sensor. The task must have been configured to read it.
    uint16_t readSensor(tStatus2&);
};

// Drives an analog output of a module.
class tAOTaskFacade final : public tCalibrationTaskFacade
{
public:
    static inline tClassKey<tAOTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCalibrationTaskFacade>(this, key); }

    tAOTaskFacade();
    // Puts a converter code on the task's only channel. A clocked task gets the code for each of its samples. Returns
    // when all of that has gone out.
    void writeCode(int32_t code, tStatus2&);
};

}
