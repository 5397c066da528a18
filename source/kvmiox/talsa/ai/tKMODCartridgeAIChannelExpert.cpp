/*
 * Builds one analog-input channel of a module from sub-experts that share an attribute map, and
 * answers queries for the channel's attributes. setUp ties the sub-experts to the map and then
 * installs the defaults, and the later calls build on its success. A query is tried on the channel
 * first, filtered by what the product offers and often by what the channel measures at the moment,
 * and goes on to the parent when the channel has no answer. Wiring attributes take a path of their
 * own, through a sub-expert that is made on first demand.
 */
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/timingModes.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/ai/tAIWiringSubExpert.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/initializerFor/sensorChannelTable.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/values.h"

using namespace nKVMRX100;
using nKVEXS200::iInputProviderExpert;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODCartridgeAIChannelExpert> registration{"nKVMEX100::tKMODCartridgeAIChannelExpert"};
const tAbstractRegistration<iKMODAIChannelQueries> queries{"nKVMEX100::iKMODAIChannelQueries"};
const tAbstractRegistration<iAITerminalSubExpertProvider> terminalProvider{"nKVMEX100::iAITerminalSubExpertProvider"};

}

// Constructor and destructor are defined here and not in the header, because the header only
// declares tAIWiringSubExpert, and the unique_ptr to it needs the complete type to delete it.
tKMODCartridgeAIChannelExpert::tKMODCartridgeAIChannelExpert() = default;
tKMODCartridgeAIChannelExpert::~tKMODCartridgeAIChannelExpert() = default;

void* tKMODCartridgeAIChannelExpert::___CPPKRLDynamicCast(const void* key)
{
    // An interface added to the class has to be listed here and in _queryOwnInterface, or a cast
    // by key or a query for it doesn't get to this class's own answer.
    return castByKey<tScalingChannelExpert, iInputProviderExpert, iKMODAIChannelQueries, iAITerminalSubExpertProvider>(
        this, key);
}

tObject* tKMODCartridgeAIChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOwn = wanted == staticGetClass<iInputProviderExpert>() ||
                       wanted == staticGetClass<iKMODAIChannelQueries>() ||
                       wanted == staticGetClass<iAITerminalSubExpertProvider>();
    return isOwn && !status.isError() ? this : tScalingChannelExpert::_queryOwnInterface(wanted, status);
}

void tKMODCartridgeAIChannelExpert::setUp(const tExpertContext& context, iChannelExpert* parent,
                                          const tCaseInsensitiveWString& name,
                                          const nKVEXL200::tPhysicalChannelConfiguration& physical,
                                          iCalibrationDataRetriever* retriever, uint32_t frontEndID, tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    // The parent is dereferenced further down, and queries rely on it as well, so setup ends here
    // without one. _context is still null then, which makes queries by ID answer null.
    if (!parent) report(status, statuses::internalFault, sourceFile, 190);
    if (status.isError()) return;
    _context = &context;
    _ai = context.product->aiCaps.module;
    _retriever = retriever;
    _frontEndID = frontEndID;
    _channels = castTo<nKVEXL200::iChannelTaskFacade>(_task, status);

    // The sub-experts add their attributes to the map, so it is initialized before them. The
    // terminal comes next, because the interval and auto-zero sub-experts are given parts of it.
    _map.initialize(_task, hashes::tKMODCartridgeAIChannelExpertAttributeHash{}, status);
    _terminal.initialize(context, _map, physical, status);
    _map.addAttributes(listOf(&_coupling.coupling, &_resistance.wires), status);
    _map.addAttributes(_bridge.attributeList(), status);
    _map.addAttributes(listOf(&_current.shuntValue, &_current.shuntLocation), status);
    _filter.initialize(*_ai, _map, status);
    _excitation.initialize(*_ai, _map, status);
    _interval.initialize(context, _map, *this, _terminal.inputSource, status);
    _autoZero.initialize(context, _map, _name, _terminal, status);
    _power.initialize(context, _map, frontEndID, status);
    addOwnAttributes(status);

    _takesPartInChecks = typedAttribute<uint32_t>(*parent, attributes::takesPartInChannelChecks, status);
    // The installers write through the map, so defaults come last, when the attributes of all
    // sub-experts and of the channel itself are in it.
    installDefaults(status);
}

void tKMODCartridgeAIChannelExpert::addOwnAttributes(tStatus2& status)
{
    // The attributes are added whatever the module supports. _isAvailable holds back those that
    // don't apply when somebody asks for them.
    _map.addAttributes(listOf(&_timingMode, &_timingModeIndex, &_cjcChannelName, &_calibrationStep, &_cjcCapability,
                              &_cjcSensorType, &_setting104, &_delay, &_delayUnits, &_setting6392, &_setting6168,
                              &_nativeUnits, &_thresholdErrorsReported, &_lowerThreshold, &_upperThreshold,
                              &_leadOffsetSwitch, &_channelOption, &_moduleOption, &_coefficients,
                              &_coldJunctionConstants, &_sensorRangeClass, &_clockValue, &_setting10748),
                       status);
}

void tKMODCartridgeAIChannelExpert::installDefaults(tStatus2& status)
{
    if (status.isError()) return;
    // The order matters, since a later value replaces an earlier one: first the product's
    // defaults, then those of a sensor channel, and at last the values from the module's
    // capabilities.
    runProductInstaller(tableColumn::aiChannel, *_context->product, _map, status);
    // A channel with a sensor of its own has other ranges than its module.
    if (const tInstaller* installer = findSensorChannelInstaller(_terminal.getChannelCaps(), status))
        (*installer)(_map, status);

    // The option is optional, so even a 0 in it is installed. For the threshold, 0 means that the
    // module has no default, and the installers' value stays.
    if (_ai->channelOption) _channelOption.setAllValues(*_ai->channelOption, status);
    if (_ai->thresholdDefault != 0) _upperThreshold.setAllValues(_ai->thresholdDefault, status);
    _coefficients.setAllValues({}, status);
    _coldJunctionConstants.setAllValues({}, status);
}

iAttribute* tKMODCartridgeAIChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                                    tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tKMODCartridgeAIChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    // One that was created by name belongs to no module.
    if (status.isError() || !_context) return nullptr;
    // This null is final: the parent isn't asked, so a data rate that it may have doesn't show up
    // on a module without idle timing.
    if (id == attributes::aiDataRate && !_ai->idleTiming) return nullptr;

    iAttribute* own = tAIWiringSubExpert::serves(id) ? wiringAttribute(id, status)
                      : _isAvailable(id, status)     ? _map.getAttributePtr(id, status)
                                                     : nullptr;
    // An attribute that isn't available here may still belong to the parent. On a product with
    // power capabilities, for example, aiMaximum is refused by _isAvailable and the parent is
    // asked for it. After an error the parent is left alone.
    return own || status.isError() ? own : _parent->queryChannelAttributePtr(id, status);
}

bool tKMODCartridgeAIChannelExpert::_isAvailable(uint32_t id, tStatus2& status)
{
    using namespace attributes;
    const tProductDescriptor& product = *_context->product;
    // The measurement is read at each query, so the same attribute can come and go when the
    // channel's measurement changes. On a bridge module, bridgeConfiguration is there for a bridge
    // measurement and gone for a voltage.
    const auto measures = [&](uint32_t kind) { return _terminal.getMeasurementClass(status) == kind; };
    switch (id)
    {
    case bridgeConfiguration:
    case bridgeSetting:
    case quarterBridgeResistance:
    case shuntCalibrationSelect: return _ai->bridge && measures(measurementClass::bridge);
    case strainGageBridgeType: return _ai->bridge && getMeasurementTypeIndex(status) == usagePosition::strain;
    case currentShuntLocation: return getMeasurementTypeIndex(status) == usagePosition::current;
    case resistanceConfiguration: return _ai->resistance && measures(measurementClass::resistance);

    case excitationSource:
    case excitationValue:
    case excitationVoltageOrCurrent:
    case excitationDCorAC:
    case excitationSetting:
    case excitationValueForScaling:
    case excitationIdleOutputBehavior: return _ai->excitation;

    case aiVoltageUnits:
    case aiMaximum:
    case aiMinimum:
    case aiRangeHigh:
    case aiRangeLow:
    case aiCalibrationCoefficients: return !product.powerCaps;

    case powerFirstSetpoint:
    case powerSecondSetpoint:
    case powerOutputSetting:
    case powerIdleOutputBehavior:
    case powerFirstReadbackScaling:
    case powerSecondReadbackScaling:
    case powerSense:
    case temperatureReadEnable: return product.powerCaps;
    case rawTemperature: return product.moduleCaps->temperatureSensorKind != 0;

    case adcTimingMode: return _ai->timingModes.has_value();
    case adcTimingModeIndex: return hasCustomTimingModes(status);
    case aiChannelDelay:
    case aiChannelDelayUnits: return _ai->oversample.has_value();

    case aiFilterDelay: return _filter.followsTimingMode();
    case digitalFilterEnable:
    case digitalFilterCutoff:
    case digitalFilterResponse:
    case digitalFilterOrder: return !_ai->filters.empty();

    case 10748: return product.calibrationCaps && product.calibrationCaps->retrieverSetupWord != 0;
    case aiSelfCalibrationConstants: return coldJunctionConstantCount() != 0;
    case leadOffsetSwitch: return _ai->leadOffsetSwitch;

    case upperThreshold:
    case lowerThreshold:
    case thresholdErrorsReported:
    case aiModuleOption: return _ai->thresholdBits != 0;
    case aiChannelOption: return _ai->channelOption.has_value();
    // An ID without a rule counts as available, and the map decides whether the channel has it. A
    // new attribute that depends on the module therefore needs a case above.
    default: return true;
    }
}

bool tKMODCartridgeAIChannelExpert::hasCustomTimingModes(tStatus2& status) const
{
    // The table holds capability indices, which are translated before the comparison with the
    // attribute's value. A module without timing modes answers false, so the mode index isn't
    // offered there.
    return _ai->timingModes && std::ranges::any_of(_ai->timingModes->entries, [&](const tTimingMode& entry) {
               return capsIndexToEnumValue(entry.mode, status) == values::adcTimingMode::custom;
           });
}

uint32_t tKMODCartridgeAIChannelExpert::coldJunctionConstantCount() const
{
    const tCalibrationCaps* calibration = _context->product->calibrationCaps;
    // The answer is 0 also for a channel that doesn't measure the cold junction, even if the
    // product has such constants. _isAvailable uses that to hide the attribute.
    return calibration && _terminal.measuresColdJunction() ? calibration->coldJunctionConstants : 0;
}

iAttribute* tKMODCartridgeAIChannelExpert::wiringAttribute(uint32_t id, tStatus2& status)
{
    if (!_wiring)
    {
        std::unique_ptr<tAIWiringSubExpert> wiring = takeNew(new tAIWiringSubExpert, status);
        if (wiring) wiring->initialize(*_context, status);
        if (status.isError()) return nullptr;
        // The sub-expert is kept only after it was initialized without an error. A failed attempt
        // leaves _wiring empty, and the next query starts over.
        _wiring = std::move(wiring);
    }
    // The terminal names depend on the channel codes, the measurement, the bridge configuration
    // and the chosen range, so they are built at the query and not in setUp. While they count as
    // built, later queries reuse them.
    if (!_wiring->isBuilt())
        _wiring->buildTerminalNames({_terminal.getScanlistChannelCodes(status), measurement(status),
                                     _bridge.getBridgeConfigurationCode(), _interval.chosenRange(), _map},
                                    status);
    return _wiring->getWiringAttribute(id, status);
}

void tKMODCartridgeAIChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _map.exportUserDesiredValues(out, status);
    if (_parent) _parent->exportChannelAttributes(out, status);
}

bool tKMODCartridgeAIChannelExpert::hasOwnConverter(tStatus2& status)
{
    // A module that multiplexes shares its converter among channels. Before setUp has stored the
    // capabilities the answer is false.
    return !status.isError() && _ai && !_ai->multiplexed;
}

bool tKMODCartridgeAIChannelExpert::isCompanionChannelNeeded(tStatus2& status)
{
    // The ground reference also serves others, so it is ruled out before the parent's attribute is
    // read. That pointer is set near the end of setUp, so this needs a setup that succeeded.
    return !status.isError() && !_terminal.measuresGround() && _takesPartInChecks->getValue(status) == 0;
}

void tKMODCartridgeAIChannelExpert::setChannelClockValue(double value, tStatus2& status)
{
    // The value is marked as set by the expert, which keeps it apart from what a user has asked
    // for.
    _clockValue.set(attributeState::setByExpert, value, status);
}

}
