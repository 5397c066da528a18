/*
 * Holds the attributes of one counter or frequency output and keeps them in step with the usage
 * that the channel currently has. The attributes for all usages are created once, in initialize(),
 * and a query for one that depends on the usage first goes through installUsage(), which resets
 * them, has the chip's initializer set the defaults of the new usage and then asks again for what
 * the user had set. The state of an attribute thereby tells whether it belongs to the usage.
 * compile() later sets up the routes, the scale and the primitive, on which the control operations
 * and the input expression depend.
 */
#include "kvtmx5ru/counterExperts.h"

#include "kvaqxfu/attributeScopes.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"
#include "numbers/values.h"

#include <cstdio>

using namespace nKVEXL200;
using namespace nKVTMX5R100;

namespace nKVTMX5X100
{

PLATFORM_CLASS_KEY(tCounterChannelExpert);

namespace
{

using namespace attributes;
using tText = tCaseInsensitiveWString;
namespace usageCI = values::usageTypeCI;
namespace usageCO = values::counterOutputUsageType;

// Gives all eight counters the same name. By default they therefore share their input terminals,
// while each has an output of its own.
constexpr tCounterNameTable::tNames forAll(const char* name)
{
    return {name, name, name, name, name, name, name, name};
}

// An output stays within the chip unless its user names a terminal.
constexpr tCounterNameTable defaultTerminals{.measured = forAll("PFI1"),
                                             .counted = forAll("PFI0"),
                                             .output = {"ctr0/Output", "ctr1/Output", "ctr2/Output", "ctr3/Output",
                                                        "ctr4/Output", "ctr5/Output", "ctr6/Output", "ctr7/Output"},
                                             .auxiliary = forAll("PFI2")};
// Indexed by the counter's number less the eight counters, so 9 finds "ctr9/Output" at index 1.
constexpr const char* frequencyOutputs[] = {"ctr8/Output", "ctr9/Output"};

// Whether the attribute exists whatever the channel is used for.
bool isOfEveryUsage(uint32_t id)
{
    return id == channelType || id == ciUsageType || id == coUsageType;
}

// What the user has set before the usage was changed.
struct tUserSetting
{
    bool allocationFailed() const { return wish.allocationFailed(); }

    // Points into the expert's own attributes, which stay where they are during a change of usage:
    // only their states and values change.
    iAttribute* attribute;
    tFormerWish wish;
};

}

void* tCounterChannelExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iChannelExpert, iInputProviderExpert>(this, key);
}

tCounterChannelExpert::~tCounterChannelExpert()
{
    // The ID is still missing if initialize() failed before it got one, and then there is nothing
    // to give back.
    if (getPrimitiveID() == noRuntimePrimitiveID) return;
    withDroppedStatus([&](tStatus2& dropped) { _chip.task->freeRuntimePrimitiveID(getPrimitiveID(), dropped); });
}

void tCounterChannelExpert::initialize(const tText& name, iTaskFacade& task, iChannelExpert*, tStatus2& status)
{
    _name = name;
    if (!checkAllocation(_name, status)) return;
    const uint32_t id = task.allocateRuntimePrimitiveID(status);
    if (status.isError()) return;
    // The ID is stored only after its allocation has succeeded, because the destructor frees
    // whatever is stored here. The sample size matches the counter's samples of 32 bits.
    _terminal = {nKVRTL100::tEnvironmentID::kernelMode(), sizeof(uint32_t), id, nKVEXS200::tStreamFlavor::input};
    addAttributes(status);

    if (isFrequencyOutput())
    {
        // A frequency output can only make pulses of a frequency, so there is no usage to choose.
        const tFREQOUTChannelParameters parameters{frequencyOutputs[_counter - tCounterNameTable::counterCount]};
        // The table of default terminals has no entry for the frequency outputs, so this call
        // passes counter 0. The initializer after it is given the channel's real terminal, which
        // is why it has to come second.
        _chip.counterValues->initializePulseOutputChannel(0, pulseSpecification::frequency, defaultTerminals,
                                                          _attributes, status);
        _chip.frequencyOutputValues->initializeChannelAttributes(&parameters, _attributes, status);
        _installedUsage = usageCO::pulseFrequency;
    }
    else
        _chip.counterValues->initializeChannelAttributes(nullptr, nullptr, *this, status);
    // Until this is set, queries hand out attributes as they are, without installing a usage. The
    // initializers above are given the expert while its attributes may still be untouched.
    _isInitialized = !status.isError();
}

// The type under which an ID is listed must be the one by which it is read elsewhere, such as
// int32_t for an edge or double for a rate. A new attribute needs a place here, and an initializer
// that touches it, before a query can find it.
void tCounterChannelExpert::addAttributes(tStatus2& status)
{
    iTaskFacade& task = *_chip.task;
    _attributes.add<int32_t>(task,
                             {channelType,
                              ciUsageType,
                              coUsageType,
                              countDirection,
                              countInputActiveEdge,
                              countResetActiveEdge,
                              frequencyUnits,
                              frequencyActiveEdge,
                              frequencyMethod,
                              periodUnits,
                              periodActiveEdge,
                              periodMethod,
                              pulseWidthUnits,
                              pulseWidthActiveEdge,
                              semiPeriodUnits,
                              semiPeriodActiveEdge,
                              twoEdgeSeparationUnits,
                              twoEdgeSeparationFirstActiveEdge,
                              twoEdgeSeparationSecondActiveEdge,
                              positionEncoderType,
                              angleUnits,
                              lengthUnits,
                              pulseOutputIdleLevel,
                              pulseOutputFrequencyUnits},
                             status);
    _attributes.add<uint32_t>(task,
                              {initialCount, countResetEnable, countResetValue, frequencyDivisor, periodDivisor,
                               positionPulsesPerRevolution, pulseOutputDelayTicks, pulseOutputHighTicks,
                               pulseOutputLowTicks},
                              status);
    _attributes.add<double>(task,
                            {counterTimebaseRate, frequencyMeasurementTime, periodMeasurementTime, initialAngle,
                             initialPosition, positionDistancePerPulse, counterOutputTimebaseRate, pulseOutputFrequency,
                             pulseOutputDutyCycle, pulseOutputFrequencyDelay, pulseOutputHighTime, pulseOutputLowTime,
                             pulseOutputTimeDelay},
                            status);
    _attributes.add<tText>(task,
                           {counterTimebaseSource, countInputTerminal, countDirectionTerminal, countResetTerminal,
                            frequencyTerminal, periodTerminal, pulseWidthTerminal, semiPeriodTerminal,
                            twoEdgeSeparationFirstTerminal, twoEdgeSeparationSecondTerminal, positionATerminal,
                            positionBTerminal, positionIndexTerminal, counterOutputTimebaseSource,
                            counterOutputTerminal},
                           status);
}

bool tCounterChannelExpert::isInput()
{
    return _attributes.at<int32_t>(channelType).currentValue == values::channelType::counterInput;
}

int32_t tCounterChannelExpert::usage()
{
    // A change of the channel type also switches the attribute that is read here, so it can lead
    // to a new installation just as a change of the usage does.
    return _attributes.at<int32_t>(isInput() ? ciUsageType : coUsageType).currentValue;
}

// An attribute that no installer has touched doesn't belong to the usage, and counts as missing.
void tCounterChannelExpert::installUsage(tStatus2& status)
{
    const int32_t wanted = usage();
    if (status.isError() || wanted == _installedUsage) return;
    // Stays 0 if anything below fails, so that the next query tries again and doesn't take
    // half-installed attributes for the old usage.
    _installedUsage = 0;
    tVector<tUserSetting> ofUser;
    _attributes.forEach([&](iAttribute& attribute) {
        if (isOfEveryUsage(attribute.getID())) return;
        // The wish has to be taken before the next line, which wipes out the state that shows it
        // came from the user.
        if (attribute.isSetByUser()) ofUser.append({&attribute, tFormerWish(attribute, status)});
        attribute.state = attributeState::untouched;
    });
    checkAllocation(ofUser, status);

    using tInitializer = iCounterRVIInitializer;
    const auto input = [&](auto install) {
        (*_chip.counterValues.*install)(_counter, defaultTerminals, _attributes, status);
    };
    const auto output = [&](uint32_t kind) {
        _chip.counterValues->initializePulseOutputChannel(_counter, kind, defaultTerminals, _attributes, status);
    };
    switch (wanted)
    {
    case usageCI::countEdges: input(&tInitializer::initializeCountEdgesChannel); break;
    case usageCI::frequency: input(&tInitializer::initializeFrequencyChannel); break;
    case usageCI::period: input(&tInitializer::initializePeriodChannel); break;
    case usageCI::pulseWidth: input(&tInitializer::initializePulseWidthChannel); break;
    case usageCI::semiPeriod: input(&tInitializer::initializeSemiPeriodChannel); break;
    case usageCI::twoEdgeSeparation: input(&tInitializer::initializeTwoEdgeSeparationChannel); break;
    case usageCI::angularPosition: input(&tInitializer::initializeAngularEncoderChannel); break;
    case usageCI::linearPosition: input(&tInitializer::initializeLinearEncoderChannel); break;
    case usageCO::pulseTicks: output(pulseSpecification::ticks); break;
    case usageCO::pulseTime: output(pulseSpecification::time); break;
    case usageCO::pulseFrequency: output(pulseSpecification::frequency); break;
    // The others give two values for each sample, which a task can't read.
    default: report(status, statuses::notSupported).attributeWithValue(ciUsageType, wanted);
    }
    // Runs after the initializer, whose defaults would otherwise replace the user's values. What
    // the new usage doesn't touch is dropped: a user's timebase source outlives a change from
    // frequency to period only if the period's initializer sets that attribute too.
    for (tUserSetting& setting : ofUser)
        if (setting.attribute->state != attributeState::untouched) setting.wish.askAgain(status);
    if (!status.isError()) _installedUsage = wanted;
}

iAttribute* tCounterChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* attribute = _attributes.getAttributePtr(id, status);
    if (!attribute || !_isInitialized) return attribute;
    // The attributes that choose the usage skip the installation. Otherwise an unsupported usage
    // would make each query fail, including the one needed to choose another.
    if (!isOfEveryUsage(id)) installUsage(status);
    return status.isError() || attribute->state == attributeState::untouched ? nullptr : attribute;
}

tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status)
{
    // The search ends here and goes to no parent, since initialize() doesn't keep the one it is
    // given.
    return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
}

tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status)
{
    tObject* own = queryChannelExpertInterfaceChainToParent(wanted, status);
    return own || !_child ? own : _child->queryChannelExpertInterfaceChainToChild(wanted, status);
}

void tCounterChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

const nKVEXS200::iInputExpression* tCounterChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    // There is no expression for an output, nor before compile() has added the primitive that
    // delivers the samples.
    if (status.isError() || !_isAdded || !isInput()) return nullptr;
    // Always reported as changed, because compile() rewrites the scale in place and the pointer
    // stays the same. The scale remains the expert's.
    changed = true;
    return &_scale;
}

tText tCounterChannelExpert::getTerminal(const char* name, tStatus2& status) const
{
    char local[32];
    // Counter 2 and "Counted" make "ctr2/Counted", which is then completed with the device. The
    // buffer has room for the longest terminal name with any 32-bit number.
    std::snprintf(local, sizeof local, "ctr%u/%s", _counter, name);
    tText full;
    if (const auto terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(*_chip.task, status))
        terminals->makeTerminalName(_chip.device, local, full, status);
    return full;
}

void tCounterChannelExpert::addCommitControlOperations(tOperations& list, tStatus2& status) const
{
    // The routes come first, so that the signals are led to the counter before it is committed
    // itself.
    for (const tCounterRoute& route : _routes) route.addCommitControlOperations(list, status);
    if (_isAdded && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::commit}, status);
}

void tCounterChannelExpert::addUncommitControlOperations(tOperations& list, tStatus2& status) const
{
    if (_isAdded && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::uncommit}, status);
    // Undoes the commit in the opposite order: the counter first, then its routes from the last to
    // the first. The index is compared before it is decremented, so the loop ends properly at 0
    // and does nothing without routes.
    for (size_t i = _routes.size(); i-- > 0;) _routes[i].addUncommitControlOperations(list, status);
}

}
