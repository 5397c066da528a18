/*
 * Carries out the steps of a calibration measurement on a framework task, and registers the facade
 * classes by name. A task is created, given channels, configured, verified and reserved, which
 * prepare does in one call; then the derived facades read or write with it. One status runs
 * through the steps, and those that need a task do nothing once it holds an error. The channel
 * names and the time-out live in the facade, where creating the channels and configuring set them
 * for later reads and writes.
 */
#include "kvclbp/taskFacades.h"

#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/tTask.h"
#include "kvkiwano/numbers.h"
#include "kvkiwano/tTimerTimeout.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVEXL200;
using nKVCLB110::tCalibrationContext;

namespace nKVCLBP4MRX100
{
namespace
{

const tRegistration<tCalibrationTaskFacade> general{"nKVCLBP4MRX100::tCalibrationTaskFacade"};
const tRegistration<tAITaskFacade> input{"nKVCLBP4MRX100::tAITaskFacade"};
const tRegistration<tPwrTaskFacade> power{"nKVCLBP4MRX100::tPwrTaskFacade"};
const tRegistration<tAOTaskFacade> output{"nKVCLBP4MRX100::tAOTaskFacade"};

// A class that is registered because the framework knows its name. No module's calibration uses these classes, so they
// offer no interface.
template <class Self> struct tNameOnly : tObject
{
    // Being a member of a template, this exists once for each Self, so that each class has a key
    // of its own.
    static inline tClassKey<Self> ___classID;
    // The downcast holds only because each Self derives from tNameOnly of itself.
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(static_cast<Self*>(this), key); }
};
struct tCalibrationManager final : tNameOnly<tCalibrationManager>
{};
struct tDataCollector final : tNameOnly<tDataCollector>
{};
struct tBaseDataSupplier final : tNameOnly<tBaseDataSupplier>
{};
struct tBaseScalingStorageStrategy final : tNameOnly<tBaseScalingStorageStrategy>
{};
struct tPassThroughFormattingStorageStrategy final : tNameOnly<tPassThroughFormattingStorageStrategy>
{};

const tRegistration<tCalibrationManager> manager{"nKVCLBP4MRX100::tCalibrationManager"};
const tRegistration<tDataCollector> collector{"nKVCLBP4MRX100::tDataCollector"};
const tAbstractRegistration<tBaseDataSupplier> supplier{"nKVCLBP4MRX100::tBaseDataSupplier"};
const tRegistration<tBaseScalingStorageStrategy> scaling{"nKVCLBP4MRX100::tBaseScalingStorageStrategy"};
const tRegistration<tPassThroughFormattingStorageStrategy> formatting{
    "nKVCLBP4MRX100::tPassThroughFormattingStorageStrategy"};

// The channel attributes that a calibration context may hold.
constexpr uint32_t channelSettings[] = {attributes::aiTerminalConfiguration,
                                        attributes::aoMaximum,
                                        attributes::aiMaximum,
                                        attributes::aiMinimum,
                                        attributes::aiRangeHigh,
                                        attributes::aiRangeLow,
                                        attributes::calibrationStepKind,
                                        attributes::temperatureReadEnable};

}

tCalibrationTaskFacade::tCalibrationTaskFacade(int32_t channelType) : _channelType(channelType) {}
// Defined here because the header only declares tTask, and the unique pointer needs the whole type
// to delete it.
tCalibrationTaskFacade::~tCalibrationTaskFacade() = default;

// True means that there is a task and no error so far, so callers may use _task without another
// test.
bool tCalibrationTaskFacade::_checkTask(tStatus2& status) const
{
    if (!_task) report(status, statuses::missingObject);
    return !status.isError();
}

void tCalibrationTaskFacade::createTask(tNarrowView host, tStatus2& status)
{
    // Under an error the earlier task stays in place, with its names and time-out.
    if (status.isError()) return;
    // Gives the earlier task's devices back first, so that the new task can take the same ones.
    destroyTask(status);
    _channelNames.clear();
    _timeoutSeconds = defaultTimeoutSeconds;
    if (checkAllocation(host, status)) _task = takeNew(new tTask(host), status);
}

void tCalibrationTaskFacade::destroyTask(tStatus2& status)
{
    if (_task) withOwnStatus(status, [&](tStatus2& own) { _task->unreserve(own); });
    // The task goes even if unreserving it failed.
    _task = nullptr;
}

void tCalibrationTaskFacade::createChannel(tWideView physicalChannels, int32_t usage, tStatus2& status)
{
    if (!_checkTask(status)) return;
    _task->createChannels(physicalChannels, {.type = _channelType, .usage = usage}, status);
    // Builds the list anew from all channels of the task, so a second call on the same task
    // doesn't list the earlier ones twice.
    _channelNames.clear();
    for (const auto* channel : _task->channels()) _channelNames.append(channel->name);
    checkAllocation(_channelNames, status);
}

void tCalibrationTaskFacade::configure(const tCalibrationContext& context, tStatus2& status)
{
    using namespace attributes;
    if (!_checkTask(status)) return;
    for (const uint32_t id : channelSettings)
        if (context.contains(id)) _task->setAttributeWhereOffered(id, context.getValue<double>(id, status), status);
    // Without this entry, the time-out stays as it is, which is 10 seconds after createTask.
    if (context.contains(readTimeout)) _timeoutSeconds = context.getValue<double>(readTimeout, status);
    // Without a rate, the timing of the task is left untouched.
    if (!context.contains(sampleClockRate)) return;

    _task->setAttribute(onTiming(), sampleTimingType, values::sampleTimingType::sampleClock, status);
    _task->setAttribute(onTiming(), acquisitionType, values::acquisitionType::finite, status);
    // Only the rate was looked for above. A context that has one must also carry the number of
    // samples.
    for (const uint32_t id : {sampleClockRate, samplesPerChannel})
        _task->setAttribute(onTiming(), id, context.getValue<double>(id, status), status);
}

void tCalibrationTaskFacade::verify(tStatus2& status)
{
    if (_checkTask(status)) _task->verify(status);
}

void tCalibrationTaskFacade::reserve(tStatus2& status)
{
    if (_checkTask(status)) _task->reserve(status);
}

// The order matters: channels need a task, settings need channels, and the task is verified and
// reserved with its settings in place. After a failure the remaining steps fall through, so the
// caller needs to look at the status only once, at the end.
void tCalibrationTaskFacade::prepare(tNarrowView host, const tCalibrationContext& context, uint32_t usageKey,
                                     tStatus2& status)
{
    createTask(host, status);
    const auto usage = context.getValue<int32_t>(usageKey, status);
    createChannel(context.getValue<tCaseInsensitiveWString>(attributes::physicalChannelName, status), usage, status);
    configure(context, status);
    verify(status);
    reserve(status);
}

void tCalibrationTaskFacade::setAttribute(uint32_t id, const nKVVLU100::iValue& value, tStatus2& status)
{
    if (_checkTask(status)) _task->setAttribute(anywhere, id, value, status);
}

nKVVLU100::iValue tCalibrationTaskFacade::getTimingAttribute(uint32_t id, tStatus2& status)
{
    // The 0 is only a filler; the status tells that there is no answer.
    if (!_checkTask(status)) return 0;
    if (!_task->isVerified()) _task->verify(status);
    return _task->getAttribute(onTiming(), id, status);
}

// Reads all channels into one flat list, then deals it out to a list for each channel. The old
// contents of the data are dropped before the read, so they are lost even if it fails.
void tCalibrationTaskFacade::_read(tSampleForm form, tPointData& data, uint32_t samplesPerChannel, tStatus2& status)
{
    if (!_checkTask(status)) return;
    const size_t channels = _channelNames.size();
    tVector<double> scans;
    scans.resize(channels * samplesPerChannel);
    data.clear();
    data.resize(channels);
    for (tVector<double>& list : data) list.resize(samplesPerChannel);
    if (!checkAllocation(scans, status) || !checkAllocation(data, status)) return;

    // Set before each read, because the same task may be read as values one time and as codes the
    // next.
    _task->setSampleForm(form);
    _task->read(scans, _timeoutSeconds, status);
    // The flat list holds one scan after another. With 2 channels, sample 5 goes to channel 5 % 2
    // = 1 as its number 5 / 2 = 2. Without channels the list is empty, and nothing is divided by
    // zero.
    for (size_t i = 0; i < scans.size(); ++i) data[i % channels][i / channels] = scans[i];
}

tAITaskFacade::tAITaskFacade() : tCalibrationTaskFacade(values::channelType::analogInput) {}

void tAITaskFacade::readValues(tPointData& data, uint32_t samplesPerChannel, tStatus2& status)
{
    _read(tSampleForm::values, data, samplesPerChannel, status);
}

void tAITaskFacade::readCodes(tPointData& data, uint32_t samplesPerChannel, tStatus2& status)
{
    _read(tSampleForm::codes, data, samplesPerChannel, status);
}

tPwrTaskFacade::tPwrTaskFacade() : tCalibrationTaskFacade(values::channelType::analogInput) {}

void tPwrTaskFacade::readVoltageCodes(tPointData& data, uint32_t samplesPerChannel, tStatus2& status)
{
    _read(tSampleForm::codes, data, samplesPerChannel, status);
}

// The current has a sample form of its own, while the voltage is read in the same form as the
// codes of an analog input.
void tPwrTaskFacade::readCurrentCodes(tPointData& data, uint32_t samplesPerChannel, tStatus2& status)
{
    _read(tSampleForm::currentCodes, data, samplesPerChannel, status);
}

uint16_t tPwrTaskFacade::readSensor(tStatus2& status)
{
    if (!_checkTask(status)) return 0;
    // The task is started before the attribute is asked for, and isn't stopped here.
    _task->start(status);
    // Keeps the low 16 bits of the answer: 0x12345 would become 0x2345.
    return static_cast<uint16_t>(
        _task->getAttribute(onChannels(), attributes::rawTemperature, status).convertTo<uint32_t>(status));
}

tAOTaskFacade::tAOTaskFacade() : tCalibrationTaskFacade(values::channelType::analogOutput) {}

// Queries the timing first, since it decides the number of samples, the order of write and start,
// and whether to wait at the end.
void tAOTaskFacade::writeCode(int32_t code, tStatus2& status)
{
    // Goes through getTimingAttribute, which verifies the task if need be, so the count and the
    // rate are those the task really uses.
    const auto timing = [&](uint32_t id) { return getTimingAttribute(id, status).convertTo<double>(status); };
    const bool isClocked = timing(attributes::sampleTimingType) == values::sampleTimingType::sampleClock;
    const double count = isClocked ? timing(attributes::samplesPerChannel) : 1;
    tVector<double> codes;
    // Fills the whole buffer with the one code: a clocked task for 100 samples gets 100 copies, an
    // unclocked one a single sample.
    codes.resize(nKVMEX100::clampedCast<size_t>(count), code);
    if (!checkAllocation(codes, status)) return;

    _task->setSampleForm(tSampleForm::codes);
    // Without a clock, the output follows a write while the task runs, so the task starts first. With one, the samples
    // wait in a buffer for the start.
    if (!isClocked) _task->start(status);
    _task->write(codes, _timeoutSeconds, status);
    if (!isClocked) return;
    _task->start(status);
    // Waits for as long as it takes to put out all samples.
    const double milliseconds = 1000 * count / timing(attributes::sampleClockRate);
    // For 100 samples at 1000 a second this is 1000 * 100 / 1000 = 100 ms. Part of a millisecond
    // is rounded up, 1.5 to 2, so that the wait doesn't end before the last sample. After an error
    // there may be no usable rate or no running output, so there is no wait.
    if (!status.isError())
        nKVKIWANO_1_0::tTimerTimeout(nKVMEX100::ceilToInteger(milliseconds), status).waitForExpiration(status);
}

}
