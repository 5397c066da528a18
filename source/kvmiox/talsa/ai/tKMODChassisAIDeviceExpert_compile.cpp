/*
 * Compiles an analog-input task into the record of the chassis's subsystem. A tCompilation merges
 * the channels' wishes, compiles the timing, reads the results back, and from both chooses the
 * buffer, the wait mode and the transfer. Then it lays out the scan, describes the subsystem and
 * tells the modules at whose pace to convert, before the record is committed. The steps pass their
 * findings on through the members of tCompilation and the expert's transfer parameters, so their
 * order matters. Errors gather in one shared status, which many steps test before they go on.
 */
#include "kvkiwano/numbers.h"
#include "kvkiwano/statusGuards.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/talsa/ai/tKMODChassisAIDeviceExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"
#include "kvmiox/talsa/tChassisTimestampSubExpert.h"
#include "kvmiox/talsa/transferChoice.h"
#include "kvrtk/driverParameters.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

namespace id = attributes;
namespace mechanism = values::dataTransferActiveTransferMode;
namespace timingType = values::sampleTimingType;
namespace waitMode = values::waitMode;

// A module that holds its data rate by idling may send so many scans more than a reference trigger asks for.
constexpr uint64_t scansBeyondTrigger = 4;

}

// One compile, and what its steps find out for each other.
class tKMODChassisAIDeviceExpert::tCompilation
{
public:
    tCompilation(tKMODChassisAIDeviceExpert& expert, tStatus2& itsStatus) : e(expert), status(itsStatus) {}

    void run();

private:
    // Finds out whether any module holds its data rate by idling.
    void findPacingModule();
    double computeDataRate();
    void readTiming();
    void readTimestampQuery();

    void selectTransfer();
    void refuseBufferConflicts();
    void settleBufferSize();
    void settleWaitMode();
    void activateTransfer();

    void describeSubsystem();
    // Tells the modules that may be slower than the task at whose pace they convert.
    void setSlowModules();

    bool isOnDemand() const { return _timingType == timingType::onDemand; }
    bool isBuffered() const { return _buffer != tBufferWish::none; }
    nKVDIAG100::tReport refuse(int32_t code) { return report(status, code); }

    // Must stay the first member, because the initializers of the members below read through it.
    tKMODChassisAIDeviceExpert& e;
    tStatus2& status;
    const tExpertContext& _context = e._context;
    tTalsaAISubsystemSettings& _record = e._subsystem.settings;
    tInputTransferParameters& _parameters = e._parameters;

    tAITransferWishes _wishes;
    bool _someModulePacesData = false;
    int32_t _timingType = 0;
    bool _continuous = false;
    bool _singlePoint = false;
    f64k _rate;
    tBufferWish _buffer = tBufferWish::byDefault;
};

void tKMODChassisAIDeviceExpert::compile(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    tCompilation(*this, status).run();
}

// All steps write into the subsystem's record, so that is handed over near the end.
void tKMODChassisAIDeviceExpert::tCompilation::run()
{
    // Begins the compile on the same record data that the later steps fill in and that commit
    // hands over.
    e._beginCompile(_record.data, resourceNames::aiSubsystem, _context.chassisCaps().inputEngines,
                    id::frontEndSettingsID, status);
    findPacingModule();
    // The merge replaces the whole of _wishes, so the computed data rate has to be stored after
    // it. The rate that the channels agreed on is overwritten here, while their other wishes stay.
    _wishes = e._digitizer.mergeTransferAttributes(status);
    _wishes.dataRate = computeDataRate();

    // Done before the timing is compiled, because _timing was given these filter lines and the
    // attachments of an earlier compile would otherwise still be there.
    e._filterLines.clearAttachments(status);
    e._timing.compile(status);
    // Needs the compiled timing, for instance for the coerced rate, and the merged condition in
    // _wishes. The choice of the transfer in turn needs what is read here.
    readTiming();
    readTimestampQuery();
    selectTransfer();
    describeSubsystem();
    setSlowModules();
    e._subsystem.commit(tUpdateMode::plain, status);
    e._commitCompanionRecords(status);
}

void tKMODChassisAIDeviceExpert::tCompilation::findPacingModule()
{
    for (iDeviceExpert* module : e._modules)
    {
        auto* provider = interfaceOf<iCapsProvider>(*module, status);
        const tProductDescriptor* product = provider ? provider->getProductDescriptor(status) : nullptr;
        if (!product) break;
        // Both capabilities are needed, and the module must also have channels in this task. A
        // capable module without channels leaves the flag alone, so it doesn't enlarge the default
        // buffer in settleBufferSize.
        if (!product->moduleCaps->hsi || !product->aiCaps.module->idleTiming) continue;
        const auto* proxy = interfaceOf<iKMODSlowAIDeviceProxy>(*module, status);
        _someModulePacesData |= proxy && proxy->getChannelCount() != 0;
    }
}

double tKMODChassisAIDeviceExpert::tCompilation::computeDataRate()
{
    // Without the cartridge timer there is no rate to compute. The -1.0 goes on to the channels'
    // dataRate attribute when the scan is laid out.
    if (!e._timing.cartridgeTimer().isInUse()) return -1.0;
    // The extremes are taken over modules that have channels, since an idle one would pull the
    // fewest down to 0. Modules with 2, 0 and 4 channels give fewest 2 and most 4.
    uint32_t fewest = UINT32_MAX;
    uint32_t most = 0;
    for (iDeviceExpert* module : e._modules)
        if (auto* proxy = interfaceOf<iKMODSlowAIDeviceProxy>(*module, status); proxy && proxy->getChannelCount() != 0)
        {
            fewest = std::min(fewest, proxy->getChannelCount());
            most = std::max(most, proxy->getChannelCount());
        }

    const uint32_t all = countIn32Bits(e._channels.size(), status);
    double rate = 0;
    // A second loop is needed because each module's share depends on the extremes over all
    // modules. The rate of the task is the sum of the shares.
    for (iDeviceExpert* module : e._modules)
        if (auto* proxy = interfaceOf<iKMODSlowAIDeviceProxy>(*module, status))
            rate += proxy->computeDataRate(all, fewest, most, status);
    return rate;
}

void tKMODChassisAIDeviceExpert::tCompilation::readTiming()
{
    if (status.isError()) return;
    _timingType = e._readAcquisition(e._timing.sampleClock(), status);
    _continuous = e._timing.isEndless(status);
    _singlePoint = e._timing.isSinglePointSampleMode(status);
    _rate = e._timing.sampleClock().getCoercedRate(status);
    _parameters.referenceTriggerWord = static_cast<uint32_t>(e._timing.getReferenceTriggerHandling(status));
    _parameters.isRetriggerable =
        valueOfAttribute<uint32_t>(e._timing.attributeMap(), id::startTriggerRecordSwitch, status) != 0;

    // The cartridge timer cuts its records itself, and sends them one after the other.
    const uint32_t records = e._timing.cartridgeTimer().recordCount();
    // One record, or none, needs no special case: with a count of 0 the samples stay as they were,
    // and with 1 the product is unchanged.
    if (_wishes.condition != values::inputDataTransferCondition::cartridgeTimer || records == 0) return;
    _parameters.pretriggerSamples = 0;
    // The transfer sees one long run instead of separate records: 1000 samples per channel in 5
    // records become 5000. A product that doesn't fit is reported, as the wrapped number would
    // make the transfer far too short.
    if (__builtin_mul_overflow(_parameters.samplesPerChannel, records, &_parameters.samplesPerChannel))
        report(status, statuses::numberTooLarge);
}

void tKMODChassisAIDeviceExpert::tCompilation::readTimestampQuery()
{
    if (status.isError() || !_context.keepsTime()) return;
    // The timestamp is fetched only if the user has enabled it. Enabled without a timestamp of the
    // sample clock to be found, it is an error rather than a silent omission.
    if (valueOfAttribute<uint32_t>(e._timing, id::sampleClockTimestampEnable, status) == 0) return;
    if (auto* timestamp = e._timing.timeSynchronisation().findTimestamp(values::timestampKind::sampleClock))
        _parameters.timestampQuery = timestamp->getTimestampPair(status);
    else
        report(status, statuses::timestampNotEnabled);
}

void tKMODChassisAIDeviceExpert::tCompilation::selectTransfer()
{
    if (status.isError()) return;
    // The default depends on whether the task is on demand, so it can't be chosen before
    // readTiming.
    if (!_wishes.mechanismIsSet) _wishes.mechanism = defaultMechanism(_context, isOnDemand());
    if (_wishes.usbRequestSizeIsSet) refuseRequestSettingOffUsb(_context, id::aiUsbRequestSize, status);
    if (_wishes.usbRequestCountIsSet) refuseRequestSettingOffUsb(_context, id::aiUsbRequestCount, status);

    _buffer = bufferWishOf(e._bufferSize, status);
    // Comes before settleBufferSize, which turns an on-demand task's wish into none and would hide
    // a buffer that the user had asked for.
    refuseBufferConflicts();
    settleBufferSize();
    settleWaitMode();

    // The width of the samples depends on whether there is a buffer, so the buffer has to be
    // settled by now.
    const auto scan = e._digitizer.computeScanSize(isBuffered(), _wishes.mechanism, status);
    if (status.isError()) return;
    _parameters.scanBytes = scan.bytes;
    _parameters.widestSampleBytes = scan.widestSample;
    _parameters.bytesBySegment = e._digitizer.computeSegmentScanSizes(scan.widestSample, status);

    activateTransfer();
    _record.subsystem.mode.segment = e._timing.getSegmentIndex();
    e._compileTransfer(_wishes, status);

    // The user is shown what the transfer made of the wishes. Condition, USB request count and
    // request result come from the compiled parameters, the rest stays as wished. The copy leaves
    // _wishes itself unchanged.
    tAITransferWishes effective = _wishes;
    effective.condition = _parameters.condition;
    effective.usbRequestCount = _parameters.usbRequestCount;
    effective.requestResult = _parameters.requestResult;
    e._digitizer.layOutScan(effective, _parameters.dataID, status);
}

void tKMODChassisAIDeviceExpert::tCompilation::refuseBufferConflicts()
{
    const uint64_t size = e._bufferSize.getValue(status);
    const int32_t chosen = _wishes.mechanism;
    const auto refuseTimingWith = [&](int32_t code, uint32_t otherID, auto value) {
        refuse(code).conflictingAttribute(id::sampleTimingType, _timingType).conflictingAttribute(otherID, value);
    };

    // The first matching case wins, so one conflict is reported per compile. An on-demand task
    // with a sized buffer and a request count gets the error about the request count, not the one
    // about the buffer.
    if (!isOnDemand() && _buffer == tBufferWish::none)
        refuseTimingWith(statuses::clockedWithoutBuffer, id::inputBufferSize, size);
    else if (!isOnDemand() && chosen == mechanism::programmedIO)
        refuseTimingWith(statuses::programmedIOWhenClocked, id::aiTransferMechanism, chosen);
    else if (isOnDemand() && _buffer != tBufferWish::sized && chosen != mechanism::programmedIO)
        refuseTimingWith(statuses::onDemandNeedsNoBufferTransfer, id::aiTransferMechanism, chosen);
    else if (_buffer == tBufferWish::sized && _wishes.requestCount != 0)
        refuse(statuses::bufferWithRequestCount)
            .conflictingAttribute(id::inputBufferSize, size)
            .conflictingAttribute(id::aiTransferRequestCount, _wishes.requestCount);
    else if (_buffer == tBufferWish::sized && isOnDemand())
        refuse(statuses::bufferOnDemand)
            .conflictingAttribute(id::inputBufferSize, size)
            .conflictingAttribute(id::sampleTimingType, _timingType);
}

void tKMODChassisAIDeviceExpert::tCompilation::settleBufferSize()
{
    // An on-demand task ends up unbuffered, even if the wish was for a default buffer.
    if (isOnDemand()) _buffer = tBufferWish::none;
    if (!isBuffered() && _wishes.usbRequestSizeIsSet)
        refuse(statuses::inputRequestSettingWithoutBuffer).attribute(reportItem::attributeID, id::aiUsbRequestSize);
    // Only a default size is computed here. A size from the user stays as it is, and without a
    // buffer there is nothing to compute.
    if (_buffer != tBufferWish::byDefault) return;

    uint64_t size = defaultInputBufferSize(_continuous, _parameters.samplesPerChannel, _rate, status);
    // Raises small defaults, as a short finite task would give, to the least size for a chassis.
    // Chassis that number their engines are exempt.
    if (!_context.numbersEngines()) size = std::max(size, leastChassisBufferSize);
    // Room for the surplus scans comes on top of the minimum: a size of 1000 becomes 1004. It is
    // needed only if there are pretrigger samples and a module paces its data, because only then
    // can more scans arrive than were asked for.
    if (_parameters.pretriggerSamples != 0 && _someModulePacesData &&
        __builtin_add_overflow(size, scansBeyondTrigger, &size))
        report(status, statuses::numberTooLarge);
    // Only the current value: the next compile mustn't take it for the user's.
    e._bufferSize.setValueIfChanged(size, status);

    // Together with refuseBufferConflicts this means that a request count other than 0 passes
    // without an error only in an on-demand task.
    if (_wishes.requestCount != 0)
        refuse(statuses::requestCountWithoutBuffer)
            .conflictingAttribute(id::aiTransferRequestCount, _wishes.requestCount)
            .conflictingAttribute(id::aiTransferMechanism, _wishes.mechanism)
            .conflictingAttribute(id::sampleTimingType, _timingType)
            .conflictingAttribute(id::inputBufferSize, tWideView(u"-"));
}

void tKMODChassisAIDeviceExpert::tCompilation::settleWaitMode()
{
    if (!e._waitMode.isSetByUser())
    {
        // Single point is tested first because such a task may count as buffered too. An
        // unbuffered task that isn't single-point keeps the wait mode it has.
        if (_singlePoint || isBuffered())
            e._waitMode.setValueIfChanged(_singlePoint ? waitMode::waitMode0 : waitMode::sleep, status);
        return;
    }

    // A mode that the user has set isn't replaced, only checked against what the task can do.
    e._checkWaitMode(isBuffered() && !_singlePoint, e.caps().singlePoint, id::aiTransferMechanism, _wishes.mechanism,
                     status);
}

void tKMODChassisAIDeviceExpert::tCompilation::activateTransfer()
{
    const auto pick = [&](iDataTransferSubExpert& transfer, int32_t kind) {
        e._pickTransfer(transfer, {&e._dma, &e._polled, &e._singlePoint}, status);
        _record.subsystem.mode.transferKind = kind;
    };
    // Has to come before the test for a buffer, since a single-point task may also count as
    // buffered. On a chassis without single-point support it falls through to the polled or the
    // DMA transfer.
    if (_singlePoint && e.caps().singlePoint) return pick(e._singlePoint, dataTransfer::dma);
    if (!isBuffered()) return pick(e._polled, dataTransfer::polled);
    // Only the streamed transfer gets a default overwrite mode, so this is skipped for the other
    // two.
    defaultOverwriteMode(e._overwriteMode, _continuous, _parameters.pretriggerSamples, status);
    pick(e._dma, streamedTransferKind(_context));
}

void tKMODChassisAIDeviceExpert::tCompilation::describeSubsystem()
{
    if (status.isError()) return;
    const bool untriggered = e._timing.isUntriggeredSampleClockTiming(status);
    _record.subsystem.slotMask = e._timing.getDeltaSigmaSlotMask();
    _record.subsystem.clockedWithoutTrigger = untriggered;
    // With the cartridge timer in charge, the subsystem isn't marked as starting without a
    // trigger, though clockedWithoutTrigger still is set for untriggered timing.
    _record.subsystem.mode.startsWithoutTrigger =
        untriggered && _wishes.condition != values::inputDataTransferCondition::cartridgeTimer;

    using namespace nKVRTK100;
    // Either reason is enough. If a module supplies the timebase, the driver parameter isn't read
    // at all.
    _record.data.transferBeforeTiming =
        e._timing.hasModuleTimebase() ||
        getGlobalDriverParameter(driverParameters::enableDataTransferBeforeTiming, tRead::fresh, status) != 0;

    const uint64_t sampleBytes = _parameters.widestSampleBytes;
    // Widened before the addition, so that two large 32-bit sizes can't wrap around.
    const uint64_t memory = uint64_t{e.caps().onboardMemory[0]} + e.caps().onboardMemory[1];
    if (sampleBytes != 0)
        e._onboardBufferSize.setValueIfChanged(
            (memory - std::min(memory, sampleBytes)) / sampleBytes / e._channels.size(), status);
}

void tKMODChassisAIDeviceExpert::tCompilation::setSlowModules()
{
    bool hasSlowModule = false;
    for (iDeviceExpert* module : e._modules)
    {
        auto* timing = timingExpertOf(*module, status);
        auto* proxy = interfaceOf<iKMODSlowAIDeviceProxy>(*module, status);
        if (status.isError()) return;
        // A module without channels in the task doesn't count as slow, whatever its proxy says.
        const bool isSlow =
            valueOfAttribute<uint32_t>(*timing, id::moduleChannelCount, status) != 0 && proxy->isSlowDevice();
        hasSlowModule |= isSlow;
        // Set for modules that aren't slow as well, so that a mode from an earlier compile doesn't
        // linger.
        proxy->setSlowMode(isSlow && isOnDemand(), status);
    }
    // What follows compares rates, so it needs a sample clock with a known rate. Without a slow
    // module there is nothing to decide.
    if (_timingType != timingType::sampleClock || !hasSlowModule || !_rate.isSet()) return;

    const f64k timebaseRate = e._timing.sampleTimebase().getCoercedRate(status);
    // The tolerance is derived from the timebase: at a timebase rate of 1000 it is 1 / 2000 =
    // 0.0005. An unset rate has no value to read, so the default tolerance steps in.
    const tTolerantDouble rate{_rate.getValue(status),
                               timebaseRate.isSet() ? 1 / (2 * timebaseRate.getValue(status)) : defaultTolerance};
    for (iDeviceExpert* module : e._modules)
    {
        auto* timing = timingExpertOf(*module, status);
        auto* proxy = interfaceOf<iKMODSlowAIDeviceProxy>(*module, status);
        if (status.isError()) return;
        tDoubleAttribute* scanRate = optionalAttribute<double>(*timing, id::moduleScanRate, status);
        // A module that keeps up converts once for each clock. A slower one converts at its own pace, where the chassis
        // allows that.
        if (!scanRate || !(rate > scanRate->getValue(status)))
            proxy->setSlowMode(true, status);
        else if (!e._timing.allowsSlowModules())
            report(status, statuses::moduleSlowerThanTask);
    }
}

}
