/*
 * Turns the expiration states of one module's analog outputs into converter codes and puts them
 * into the module's watchdog record. The constructor opens the module, loads its calibration and
 * links the records. After that, addChannel files each state under its output's number, and
 * compile converts and commits them all together. The states stay with the caller and are read
 * afresh at each compile, so a level changed in between takes effect with the next one. Errors
 * travel in the status, which has to be checked before a new object is used.
 */
#include "kvmiox/talsa/watchdog/tKMODCartridgeAO_DSAWatchdogDeviceSubExpert.h"

#include "kvaqxfu/channelNames.h"
#include "kvchcu/watchdogManagerPool.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmior/records/moduleBlocks.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/talsa/watchdog/tKMODChannelExpirationState.h"

#include <cmath>

using namespace nKVMRX100;
namespace expiration = values::watchdogAOExpirState;

namespace nKVMEX100
{

// The retriever of calibration constants asks a channel expert for the range. This one has just enough for that.
class tKMODCartridgeAO_DSAWatchdogChannelSubExpert final : public tChannelExpert
{
public:
    tKMODCartridgeAO_DSAWatchdogChannelSubExpert(tKMODChannelExpirationState& state, const tModuleAOCaps& caps,
                                                 tStatus2& status)
        : _state(state)
    {
        _low.setAllValues(caps.outputLimits.low, status);
        _high.setAllValues(caps.outputLimits.high, status);
        // Each pass sets the same attribute, so of several references the last one stays.
        for (const double reference : caps.references) _reference.setAllValues(reference, status);
        _physicalName.setAllValues(state.name, status);
        // These attributes get the same owner as the state, which is the watchdog's task.
        for (iAttribute* attribute : attributeList()) attribute->owner = state.state.owner;
    }

    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2& status) override
    {
        if (status.isError()) return nullptr;
        iAttribute* own = attributeWithID(attributeList(), id, status);
        // An ID that isn't among the four own attributes goes to the state, which knows its type
        // and level and answers null for others.
        return own ? own : _state.find(id);
    }
    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override {}

    int32_t outputType(tStatus2& status) { return _state.state.getValue(status); }

    // The code that makes the converter put out the state's level, by the module's calibration.
    int32_t dacCode(iCalibrationDataRetriever& retriever, tStatus2& status)
    {
        const double level = _state.level.getValue(status);
        // The test is negated so that a level that is NaN fails too, as it compares false with
        // both limits. The limits themselves are allowed.
        if (!(level >= _low.currentValue && level <= _high.currentValue))
            report(status, statuses::expirationLevelOutOfRange)
                .item(reportItem::requestedLevel, level)
                .item(reportItem::outputMinimum, _low.currentValue)
                .item(reportItem::outputMaximum, _high.currentValue);
        // With made-up coefficients of -3.5 and 1000, a level of 2.5 gives 2496.5 and so code
        // 2496. A level of -2.5 gives -2503.5 and so -2503, as the fraction is cut towards zero.
        tVector<double> line;
        retriever.getScalingCoefficients(line, *this, status);
        // The first coefficient is the offset, the second the codes per unit.
        const double code = line.size() < 2 ? NAN : std::trunc(level * line[1] + line[0]);
        // This also catches the NaN that stands for missing coefficients. It has to come before
        // the cast, which is undefined for a value that an int32_t can't hold.
        if (!(code >= INT32_MIN && code <= INT32_MAX)) report(status, statuses::internalFault);
        return status.isError() ? 0 : static_cast<int32_t>(code);
    }

private:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override { return nullptr; }
    std::array<iAttribute*, 4> attributeList() { return listOf(&_physicalName, &_low, &_high, &_reference); }

    tKMODChannelExpirationState& _state;
    tDoubleAttribute _low{attributes::dacRangeLow};
    tDoubleAttribute _high{attributes::dacRangeHigh};
    tDoubleAttribute _reference{attributes::aoReferenceValue};
    tTextAttribute _physicalName{attributes::physicalChannelName};
};

tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::tKMODCartridgeAO_DSAWatchdogDeviceSubExpert(const tExpertContext& chassis,
                                                                                         const tGUID& module,
                                                                                         tStatus2& status)
{
    if (status.isError()) return;
    nKVDVC100::IcfsObjectEZPtr entry;
    report(status, storeStatusCode(chassis.hardware->getStorage().getObject(module, entry)));
    _context.openModule(*chassis.task, entry, status);
    // From here on caps() may be used. It dereferences this pointer without a check of its own.
    if (!status.isError() && !_context.product->aoCaps.module) report(status, statuses::missingObject);
    if (status.isError()) return;

    // One slot for each output, null until addChannel fills it.
    _channels.resize(caps().channelCount);
    checkAllocation(_channels, status);
    _retriever.initialize(entry, _context.product, status);
    _retriever.load(status);
    bindRecords(status);
}

tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::~tKMODCartridgeAO_DSAWatchdogDeviceSubExpert() = default;

void tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::bindRecords(tStatus2& status)
{
    // The blocks come first, because their settings IDs are copied into the watchdog's record
    // below.
    _blocks.initialize(_context, status);
    _watchdog.initialize(*_context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps().watchdogSupervisor, status);
    tKMODCartridgeAO_DSAWatchdogSettings& record = _watchdog.settings;
    record.resource.assign(_context.device, resourceNames::aoWatchdog, 0, status);
    record.managerPool.assign(_context.chassis, nKVCHC100::kKMODChassisWatchdogManagerPoolIdentifier, 0, status);
    record.miscID = _blocks.misc.getSettingsID();
    record.processorID = _blocks.processor.getSettingsID();
    record.spiID = _blocks.spi.getSettingsID();
    record.batchID = _blocks.batch.getSettingsID();
}

void tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::addChannel(tKMODChannelExpirationState& state, tStatus2& status)
{
    tCaseInsensitiveWString module, channel;
    nKVTAI100::parseNameToComponentsW(state.name, module, channel, status);
    // For "mod1/ao3" the parts are "mod1" and "ao3", and the index is 3. A name without a number
    // passes the next check and is left to the one after it.
    const uint32_t index = parseTrailingNumber(state.name, status);
    constexpr uint32_t highestIndex = 99;
    if (module != name() || (index != specialValue::none && index > highestIndex))
        report(status, statuses::internalFault);

    // Building the name anew from the number refuses channels of another kind: "port3" also ends
    // in 3, but isn't "ao3".
    const tCaseInsensitiveWString properName = nKVTAI100::numberedName(u"ao", index);
    checkAllocation(properName, status);
    // The index is compared with the size first, so that the lookup in the next branch stays
    // within the list. That branch refuses a second state for the same output.
    if (index >= _channels.size() || channel != properName)
        report(status, statuses::channelNotOnDevice)
            .item(reportItem::deviceGUID, _context.device)
            .item(reportItem::physicalChannelInUse, state.name);
    else if (_channels[index])
        report(status, statuses::internalFault);
    if (status.isError()) return;

    // The slot is filled only after full success. After a failure nothing here refers to the
    // state, and the caller can delete it.
    auto added = takeNew(new tKMODCartridgeAO_DSAWatchdogChannelSubExpert(state, caps(), status), status);
    if (!status.isError()) _channels[index] = std::move(added);
}

void tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::compile(tStatus2& status)
{
    // The module may have been calibrated since its first state was set.
    _retriever.load(status);
    setUpBlocks(status);
    tVector<uint32_t> codes;
    // The codes gather in a local list, so a failed conversion leaves those in the record as they
    // were.
    const int32_t type = collectCodes(codes, status);
    if (status.isError()) return;
    if (type == expiration::noExpiration)
    {
        report(status, statuses::noExpirationForModule);
        // An earlier compile may have committed records for states that have since been set to no
        // expiration, so both sets are withdrawn.
        _watchdog.uncommit(status);
        _blocks.uncommit(status);
        return;
    }
    _retriever.readZeroCodes(_watchdog.settings.expiration.zeroCodes, status);
    _watchdog.settings.expiration.dacCodes = std::move(codes);
    _watchdog.commit(status);
    _blocks.commit(status);
}

void tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::setUpBlocks(tStatus2& status)
{
    // Exactly one kind of output is accepted. The two sides are equal, and the module is refused,
    // if it has both voltage and current or neither.
    if (caps().voltageOutput == caps().currentOutput.has_value()) report(status, statuses::notSupported);
    if (status.isError()) return;
    fillOutputModes(_blocks.misc.settings, *_context.product, true);
    _blocks.loadFirmware(true, status);
}

int32_t tKMODCartridgeAO_DSAWatchdogDeviceSubExpert::collectCodes(tVector<uint32_t>& codes, tStatus2& status)
{
    // The first channel sets the type that the others must match. If it has no state, 0 stands in,
    // and the loop reports the gap.
    const int32_t type = !_channels.empty() && _channels[0] ? _channels[0]->outputType(status) : 0;
    // Going by index puts the codes in the order of the channel numbers. Levels are converted even
    // if the type is no expiration, so they must be in range then too, though compile drops the
    // codes. A negative code keeps its bit pattern: -5 is stored as 4294967291.
    for (const auto& channel : _channels)
    {
        if (!channel)
            report(status, statuses::expirationStateMissing).item(reportItem::deviceGUID, name());
        else if (channel->outputType(status) != type)
            report(status, statuses::expirationTypesDiffer).item(reportItem::deviceGUID, name());
        else if (type == expiration::current)
            report(status, statuses::expirationTypeNotSupported)
                .attribute(reportItem::firstAttributeID, attributes::aoUsageType)
                .valueOf(reportItem::requestedValue, attributes::aoUsageType, values::usageTypeAO::current)
                .valueOf(reportItem::allowedValues, attributes::aoUsageType, values::usageTypeAO::voltage);
        else
            codes.append(static_cast<uint32_t>(channel->dacCode(_retriever, status)));
        if (!checkAllocation(codes, status)) break;
    }
    return type;
}

}
