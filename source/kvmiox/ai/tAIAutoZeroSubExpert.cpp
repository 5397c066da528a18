/*
 * Subtracts a reading of the module's ground from a channel's readings, through an extra task
 * channel that several channels share under one name. Setting the mode makes this channel an owner
 * of it or ends that. For the front end the mode becomes a code, and it is compared across the
 * module. The subtraction is built in two steps: insertSubtraction wraps the channel's expression,
 * and attachCompanionReading later supplies what is subtracted. Everything relies on the pointers
 * that initialize stores, so it has to run first.
 */
#include "kvmiox/ai/tAIAutoZeroSubExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/values.h"

using nKVEXS200::iInputProviderExpert;

namespace nKVMEX100
{
namespace
{

namespace modes = values::autoZeroMode;

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIAutoZeroSubExpert";

}

tAIAutoZeroSubExpert::~tAIAutoZeroSubExpert()
{
    // A destructor can't hand an error on, so failures are dropped here.
    tStatus2 dropped;
    if (!companionName.currentValue.empty() && _task->hasChannel(companionName.currentValue, dropped))
        _task->removeChannel(companionName.currentValue, *_owner, dropped);
}

void tAIAutoZeroSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                      const tCaseInsensitiveWString& owner, const tAITerminalSubExpert& terminal,
                                      tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _owner = &owner;
    _terminal = &terminal;
    map.addAttributes(listOf(&mode, &companionName), status);
    _task = castTo<nKVEXL200::iChannelTaskFacade>(context.task, status);
    // The observer also serves as the sign that the module can auto-zero. Without it
    // insertSubtraction and attachCompanionReading return at once.
    if (_task && context.product->aiCaps.module->autoZeroCount >= 1) mode.observer = this;
}

bool tAIAutoZeroSubExpert::isOn(int32_t code, uint32_t line, tStatus2& status)
{
    // None counts as off without an error, while an unknown value is reported. An error that was
    // in the status before also makes the answer false.
    const int32_t value = mode.getValue(status);
    const bool on = value == modes::autoZeroMode1 || value == modes::autoZeroMode2;
    if (!on && value != modes::none) report(status, code, sourceFile, line);
    return on && !status.isError();
}

// The companion comes and goes as soon as the mode is set, so that the task verifies it with the other channels.
void tAIAutoZeroSubExpert::attributeChanged(const iAttribute&, iAttribute& now, tStatus2& status)
{
    if (&now != &mode) report(status, statuses::notSupported, sourceFile, 233);
    // A default mode must not make a ground or cold-junction channel ask for a companion, so it
    // becomes none before isOn looks at it. A mode that the user has set stays, and
    // computeAutoZeroModeCode refuses it.
    if (!canBeZeroed() && !mode.isSetByUser()) mode.setValueIfChanged(modes::none, status);
    // A change from one zeroing mode to the other keeps the companion, since its name is already
    // stored.
    if (!isOn(statuses::notSupported, 307, status))
        removeCompanionChannel(status);
    else if (companionName.currentValue.empty())
        addCompanionChannel(status);
}

void tAIAutoZeroSubExpert::addCompanionChannel(tStatus2& status)
{
    // The name is built without the channel's own, which is how channels come to share: for a
    // context named Dev1 it is _Dev1/ and the ground's name. The first channel creates the
    // companion, later ones only join as owners.
    const auto name =
        tCaseInsensitiveWString::joined({u"_", _context->name, u"/", internalChannelNames::groundReference});
    if (!checkAllocation(name, status)) return;
    if (_task->hasChannel(name, status))
        _task->addChannelOwner(name, *_owner, status);
    else
        _task->createChannel(
            {name, _context->name, {tCaseInsensitiveWString(internalChannelNames::groundReference)}, u"_AICustomScale"},
            *_owner, status);
    if (status.isError()) return;

    _companion = _task->getChannelExpert(name, status);
    if (!_companion) report(status, statuses::internalFault, sourceFile, 299);
    companionName.set(attributeState::setByExpert, name, status);
    // The destructor gives back the companion whose name is stored. Without a name it has to be done now.
    if (status.isError()) withDroppedStatus([&](tStatus2& own) { _task->removeChannel(name, *_owner, own); });
}

void tAIAutoZeroSubExpert::removeCompanionChannel(tStatus2& status)
{
    // This refers to the attribute's own text, so the channel has to be removed before the name is
    // cleared below.
    const tCaseInsensitiveWString& name = companionName.currentValue;
    if (!name.empty() && _task->hasChannel(name, status)) _task->removeChannel(name, *_owner, status);
    companionName.set(attributeState::setByExpert, {}, status);
    if (!status.isError()) _companion = nullptr;
}

uint32_t tAIAutoZeroSubExpert::computeAutoZeroModeCode(tStatus2& status)
{
    if (status.isError()) return autoZeroCode::none;
    if (canBeZeroed())
    {
        if (!isOn(statuses::internalFault, 73, status)) return autoZeroCode::none;
        return mode.currentValue == modes::autoZeroMode1 ? autoZeroCode::once : autoZeroCode::everyScan;
    }
    // Only an explicit wish to zero is an error here. A default mode quietly becomes none.
    if (mode.isSetByUser() && mode.userDesiredValue != modes::none)
        report(status, statuses::valueOutOfRange, sourceFile, 45)
            .discreteRangeError(mode.getID(), mode.userDesiredValue, std::array{modes::none});
    mode.setValueIfChanged(modes::none, status);
    return autoZeroCode::none;
}

void tAIAutoZeroSubExpert::verifyModuleAutoZeroMode(bool isFirst, int32_t& common, tStatus2& status)
{
    if (status.isError()) return;
    // While the common mode is none, the next channel replaces it. With none, mode 1, none and
    // mode 2 in this order, the second sets the common mode, the third passes, and the fourth is
    // refused.
    if (isFirst || common == modes::none)
        common = mode.userDesiredValue;
    else if (const int32_t own = mode.getValue(status); own != common && own != modes::none)
        report(status, statuses::autoZeroModesDiffer, sourceFile, 122)
            .conflictingSettings()
            .setting(mode.getID(), common)
            .setting(mode.getID(), mode.userDesiredValue);
}

void tAIAutoZeroSubExpert::insertSubtraction(const nKVEXS200::iInputExpression*& expression, tStatus2& status)
{
    if (!mode.observer || !isOn(statuses::internalFault, 165, status)) return;
    // The caller's pointer now leads to a member of this object, which therefore has to outlive
    // the expression. Passing in a pointer that already leads there would make the subtraction its
    // own minuend.
    _subtraction.minuend = std::exchange(expression, &_subtraction);
}

void tAIAutoZeroSubExpert::attachCompanionReading(bool& changed, tStatus2& status)
{
    if (!mode.observer || !isOn(statuses::internalFault, 204, status)) return;
    tObject* link =
        _companion
            ? _companion->queryChannelExpertInterfaceChainToParent(staticGetClass<iInputProviderExpert>(), status)
            : nullptr;
    // Without a provider the subtrahend stays as it was.
    if (auto* provider = castTo<iInputProviderExpert>(link, status))
        _subtraction.subtrahend = provider->getInputExpression(changed, status);
}

}
