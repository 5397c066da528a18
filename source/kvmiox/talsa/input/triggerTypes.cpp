#include "kvmiox/talsa/input/triggerTypes.h"

#include "kvaqxfu/channelNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/input/iKMODCartridgeAnalogTriggerSubExpert.h"
#include "kvmiox/terminalNames.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

namespace triggerType = values::triggerType;

class tTriggerType : public iKMODChassisTriggerSubExpert
{
public:
    tTriggerType(const tTriggerTypeRow& row, const tTriggerOwner& owner) : _row(row), _owner(owner)
    {
        _route = &owner.route;
    }

    virtual void addAttributes(tStatus2&) {}

protected:
    // Errors about the route name the attributes that it follows from.
    void _compileRoute(tWideView source, uint32_t modifiers, tStatus2& status)
    {
        _route->attachAttributeToPolarity(static_cast<int32_t>(_row.condition), status);
        _route->attachAttributeToSource(static_cast<int32_t>(_row.source), status);
        _route->setSignalModifiers(modifiers, status);
        _route->setSource(source, status);
        _route->compile(status);
    }

    const tTriggerTypeRow& _row;
    const tTriggerOwner _owner;
};

// The engine starts on a command, and never pauses.
class tNoTrigger final : public tTriggerType
{
public:
    using tTriggerType::tTriggerType;

    void configureRoute(tStatus2& status) override
    {
        _route->setSource(_owner.pauses ? terminalNames::high : terminalNames::software, status);
        _route->compile(status);
    }
};

// An edge, or for a pause trigger a level.
class tDigitalTrigger final : public tTriggerType
{
public:
    using tTriggerType::tTriggerType;

    void addAttributes(tStatus2& status) override
    {
        _owner.attributes.addAttributes(listOf(&_condition, &_source), status);
    }

    void attach(tStatus2& status) override
    {
        tCaseInsensitiveWString full;
        _owner.context.terminals->qualifyTerminalName(_source.getValue(status), _owner.context.chassis, full, status);
        _source.setValueIfChanged(full, status);
    }

    void configureRoute(tStatus2& status) override
    {
        const int32_t condition = _condition.getValue(status);
        // The engine starts on a rising edge, and runs while its pause trigger is high. A user who wants the falling
        // edge, or a pause at the high level, gets the signal inverted.
        const bool inverted = _owner.pauses ? condition == values::level::high : condition != values::edge::rising;
        _compileRoute(_source.getValue(status), inverted ? signalModifier::inverted : 0, status);
    }

private:
    tEnumAttribute _condition{_row.condition};
    tTextAttribute _source{_row.source};
};

// The chassis can't watch an analog signal itself. This lends its attributes to the module that has the source, and
// routes the digital signal by which that module tells the result of its comparison.
class tAnalogTrigger : public tTriggerType
{
public:
    using tTriggerType::tTriggerType;

    void configureRoute(tStatus2& status) override
    {
        if (!_module) report(status, statuses::missingObject);
        if (status.isError()) return;
        const uint32_t ofModule = _module->getSignalModifiers(_owner.pauses, status);
        // A slave is triggered by its master's channel, whose name the task's strategy has written here.
        const bool isSlave =
            _row.value != triggerType::analogLevel &&
            valueOfAttribute<int32_t>(_owner.attributes, attributes::syncRole, status) == values::syncRole::slave;
        _compileRoute(isSlave ? _source.userDesiredValue : _module->getTriggerTerminalName(),
                      _row.value == triggerType::analogMultiEdge ? signalModifier::inverted : ofModule, status);
    }

protected:
    // Null after an error.
    iKMODCartridgeAnalogTriggerSubExpert* _findModule(tStatus2& status)
    {
        return _module = findCartridgeAnalogTriggerSubExpert(*_owner.analogModules, _source, status);
    }

    tTextAttribute _source{_row.source};

private:
    iKMODCartridgeAnalogTriggerSubExpert* _module = nullptr;
};

// An analog edge, level or window, which watches one channel. A window has a top and a bottom, where the others have a
// level and a hysteresis.
class tOneChannelTrigger final : public tAnalogTrigger
{
public:
    using tAnalogTrigger::tAnalogTrigger;

    void addAttributes(tStatus2& status) override
    {
        _owner.attributes.addAttributes(listOf(&_source, &_coupling, &_condition, &_first, &_second), status);
    }

    void attach(tStatus2& status) override
    {
        iKMODCartridgeAnalogTriggerSubExpert* module = _findModule(status);
        if (!module) return;
        tAnalogTriggerRegistration trigger{.typeValue = _row.value,
                                           .type = &_owner.type,
                                           .source = &_source,
                                           .coupling = &_coupling,
                                           .condition = &_condition};
        (isWindow() ? trigger.top : trigger.level) = &_first;
        (isWindow() ? trigger.bottom : trigger.hysteresis) = &_second;
        module->registerTrigger(trigger, status);
    }

private:
    bool isWindow() const { return _row.value == triggerType::analogWindow; }

    tEnumAttribute _coupling{_row.coupling};
    tEnumAttribute _condition{_row.condition};
    tDoubleAttribute _first{isWindow() ? _row.top : _row.level};
    tDoubleAttribute _second{isWindow() ? _row.bottom : _row.hysteresis};
};

// An edge on any of several channels. Each setting is a list with an element for each channel.
class tMultiEdgeTrigger final : public tAnalogTrigger
{
public:
    using tAnalogTrigger::tAnalogTrigger;

    void addAttributes(tStatus2& status) override
    {
        _owner.attributes.addAttributes(listOf(&_source, &_hystereses, &_levels, &_couplings, &_slopes), status);
        for (auto* list : {&_couplings, &_slopes}) list->setAllValues({}, status);
        for (auto* list : {&_hystereses, &_levels}) list->setAllValues({}, status);
    }

    void attach(tStatus2& status) override
    {
        // The source is a list of channels. Lists that the user hasn't set follow its length.
        const size_t count = nKVTAI100::parseColonSyntaxStringToVectorW(_source.getValue(status), status).size();
        fillUnlessSet(_couplings, count, 0, status);
        fillUnlessSet(_hystereses, count, 0.0, status);
        fillUnlessSet(_levels, count, 0.0, status);
        fillUnlessSet(_slopes, count, values::edge::rising, status);

        const tMultiEdgeRegistration trigger{count,        &_owner.type, &_source, &_couplings,
                                             &_hystereses, &_levels,     &_slopes};
        trigger.checkLengths(status);
        if (auto* module = _findModule(status)) module->registerMultiEdgeTrigger(trigger, status);
    }

private:
    template <class T> static void fillUnlessSet(tAttribute<tVector<T>>& list, size_t count, T value, tStatus2& status)
    {
        if (list.isSetByUser()) return;
        tVector<T> values;
        values.resize(count, value);
        list.set(attributeState::setByExpert, values, status);
    }

    tAttribute<tVector<int32_t>> _couplings{_row.coupling};
    tAttribute<tVector<double>> _hystereses{_row.hysteresis};
    tAttribute<tVector<double>> _levels{_row.level};
    tAttribute<tVector<int32_t>> _slopes{_row.condition};
};

tTriggerType* newTriggerType(const tTriggerTypeRow& row, const tTriggerOwner& owner)
{
    if (row.value == triggerType::none) return new tNoTrigger(row, owner);
    if (row.value == triggerType::analogMultiEdge) return new tMultiEdgeTrigger(row, owner);
    if (isAnalogTriggerType(row.value)) return new tOneChannelTrigger(row, owner);
    return new tDigitalTrigger(row, owner);
}

}

bool isAnalogTriggerType(int32_t value)
{
    return value == triggerType::analogEdge || value == triggerType::analogLevel ||
           value == triggerType::analogWindow || value == triggerType::analogMultiEdge;
}

std::unique_ptr<iKMODChassisTriggerSubExpert> createTriggerType(const tTriggerTypeRow& row, const tTriggerOwner& owner,
                                                                tStatus2& status)
{
    if (status.isError()) return nullptr;
    auto type = takeNew(newTriggerType(row, owner), status);
    if (type) type->addAttributes(status);
    return type;
}

}
