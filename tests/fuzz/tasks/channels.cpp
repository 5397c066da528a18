// The channels that tasks and watchdogs get: mostly such as their device has.
#include "kvmiorlp/moduleCaps.h"
#include "scene.h"

using nKVMRX100::tChannelList;
namespace type = values::channelType;

namespace nTaskFuzzing
{
namespace
{

// The caller names the list by a member pointer. A device without channel capabilities yields an
// empty list, for which someOf falls back to any text.
tChannelList listOf(tDevice& device, tChannelList nKVMRX100::tChannelCapsBlock::*list)
{
    const nKVMRX100::tChannelCapsBlock* block = productOf(device)->channelCaps;
    return block ? block->*list : tChannelList();
}

// Returns names joined by commas, at most as many as asked for. An empty list, and one call in 32,
// gives arbitrary text instead, so that wrong names are tried too.
std::u16string someOf(tScene& scene, const tDevice& device, tChannelList list, size_t most)
{
    if (list.empty() || scene.onceIn(32)) return scene.anyText();
    std::u16string names;
    // A name already in the text is skipped, so fewer may come out than were drawn. The search is
    // for a part of the text: once "a10" is in, "a1" is left out as well.
    for (size_t count = 1 + scene.below(std::min(most, list.size())); count > 0; --count)
        if (const std::u16string name = nameOn(device, scene.oneOf(list).name); names.find(name) == names.npos)
            names += (names.empty() ? u"" : u",") + name;
    return names;
}

// Both counter types share the default branch, and so would any unknown type. The caller therefore
// has to keep 0, the type of a task without channels, away from here.
bool hasChannelsOf(tDevice& module, int32_t itsType)
{
    const nKVMRX100::tProductDescriptor& product = *productOf(module);
    switch (itsType)
    {
    case type::analogInput: return product.aiCaps.module;
    case type::analogOutput: return product.aoCaps.module;
    case type::digitalInput:
    case type::digitalOutput: return product.dioCaps.module;
    default: return product.counterCaps.module;
    }
}

// Mostly one whose channels go with those of the task.
tDevice& anyModuleFor(tScene& scene, int32_t itsType)
{
    // A copy, because the modules that don't fit are erased from it and the scene must keep its
    // own list.
    std::vector<tDevice*> fitting = scene.modules;
    if (itsType != 0) std::erase_if(fitting, [&](tDevice* module) { return !hasChannelsOf(*module, itsType); });
    // Takes any module when none fits, and now and then on purpose, to mix channels that don't go
    // together.
    return *scene.oneOf(fitting.empty() || scene.onceIn(32) ? scene.modules : fitting);
}

// Mostly the one that the task has.
int32_t eitherType(tScene& scene, tTask& task, int32_t input, int32_t output)
{
    const int32_t present = typeOf(task);
    // Keeps the type that is there in 15 cases of 16. A task with no channels, or with some other
    // type, gets either of the two.
    return (present == input || present == output) && !scene.onceIn(16) ? present : scene.oneOf({input, output});
}

tChannelOptions anyCounter(tScene& scene, tTask& task, bool canPutOut)
{
    namespace output = values::counterOutputUsageType;
    using namespace values::usageTypeCI;
    // Without canPutOut the choice is always an input, even for a task that has counter outputs
    // already.
    if (canPutOut && eitherType(scene, task, type::counterInput, type::counterOutput) == type::counterOutput)
        return {type::counterOutput, scene.oneOf({output::pulseFrequency, output::pulseTicks, output::pulseTime})};
    return {type::counterInput,
            scene.oneOf({countEdges, frequency, period, dutyCycle, pulseWidth, angularPosition, linearPosition,
                         angularVelocity, linearVelocity, semiPeriod, twoEdgeSeparation, pulseTicks})};
}

void add(tScene& scene, tTask& task, const std::u16string& names, tChannelOptions options, tStatus2& status)
{
    if (scene.onceIn(16)) options.name = scene.anyText();
    trace("add", names, options.type, options.usage, options.name, options.asOneChannel ? "as one" : "");
    task.createChannels(names, options, status);
}

void setExpirationStates(tScene& scene, tWatchdogTask& watchdog, tStatus2& status)
{
    using namespace values::level;
    using nKVMRX100::tChannelCapsBlock;
    tDevice& device = scene.onceIn(5) ? *scene.racks.front() : *scene.oneOf(scene.modules);
    const auto set = [&](const std::u16string& names, uint32_t id, auto value) {
        trace("on expiration", names, id, value);
        // Each value is read back straight after it was set, on the same status, so setting and
        // getting are both tried.
        watchdog.setAttribute(names, id, value, status);
        watchdog.getAttribute(names, id, status);
    };
    if (const nKVMRX100::tModuleAOCaps* ao = productOf(device)->aoCaps.module)
    {
        namespace kind = values::watchdogAOExpirState;
        const std::u16string names = someOf(scene, device, listOf(device, &tChannelCapsBlock::analogOutput), 3);
        set(names, attributes::aoExpirationType, scene.oneOf({kind::voltage, kind::current, kind::noExpiration}));
        // Half of the levels are the upper output limit of the module, the others any number.
        return set(names, attributes::aoExpirationLevel, scene.onceIn(2) ? scene.anyNumber() : ao->outputLimits.high);
    }
    // A device without lines is asked for its counters, and so is one in eight of those with
    // lines. If it has none, the list is empty and someOf supplies any text.
    const bool ofLines = productOf(device)->dioCaps.module && !scene.onceIn(8);
    const tChannelList list = listOf(device, ofLines ? &tChannelCapsBlock::digital : &tChannelCapsBlock::counter);
    const std::u16string names = someOf(scene, device, list, 3);
    set(names, ofLines ? attributes::doExpirationState : attributes::coExpirationState,
        scene.oneOf({low, high, tristate, noExpiration}));
}

}

// Returns 0 for a task without channels, which the callers take as free to become any type. The
// type is asked of all channels at once, and a failure to read it is dropped.
int32_t typeOf(tTask& task)
{
    if (task.channels().empty()) return 0;
    tStatus2 dropped;
    return task.getAttribute(onChannels(), attributes::channelType, dropped).convertTo<int32_t>(dropped);
}

void addChannels(tScene& scene, tTask& task, tStatus2& status)
{
    using nKVMRX100::tChannelCapsBlock;
    const int32_t present = typeOf(task);
    // A counter task goes on with counters, and one new task in four begins with them.
    const bool wantsCounters =
        present == type::counterInput || present == type::counterOutput || (present == 0 && scene.onceIn(4));
    // Half of the wishes for counters go to a rack. A new task may still get a module that has no
    // counters here; the branches below then add what that module does have.
    tDevice& device = wantsCounters && scene.onceIn(2) ? *scene.oneOf(scene.racks) : anyModuleFor(scene, present);
    const nKVMRX100::tProductDescriptor& product = *productOf(device);
    const auto some = [&](auto list, size_t most) { return someOf(scene, device, listOf(device, list), most); };

    // The order of the branches decides for modules with several abilities: one with both counters
    // and lines gives its lines, unless counters are wanted.
    if (product.chassisCaps || (product.counterCaps.module && (wantsCounters || !product.dioCaps.module)))
    {
        const tChannelOptions options = anyCounter(scene, task, product.chassisCaps || product.dioCaps.module);
        // One counter at a time, whereas the other kinds add up to three channels.
        return add(scene, task, some(&tChannelCapsBlock::counter, 1), options, status);
    }
    if (product.dioCaps.module)
    {
        // Judged by the first port alone. When it can't put out, both choices below are the
        // digital input, so the draw can't ask for an output.
        const bool onlyIn = product.dioCaps.module->ports[0].direction == nKVMRX100::tPortDirection::input;
        const tChannelOptions options{
            .type = eitherType(scene, task, type::digitalInput, onlyIn ? type::digitalInput : type::digitalOutput),
            .asOneChannel = scene.onceIn(2)};
        return add(scene, task, some(&tChannelCapsBlock::digital, 3), options, status);
    }
    if (const nKVMRX100::tModuleAOCaps* ao = product.aoCaps.module)
    {
        add(scene, task, some(&tChannelCapsBlock::analogOutput, 3), {}, status);
        // The limits go to all channels of the task, also to those added earlier from another
        // module.
        task.setAttribute(onChannels(), attributes::aoMinimum, ao->outputLimits.low, status);
        return task.setAttribute(onChannels(), attributes::aoMaximum, ao->outputLimits.high, status);
    }
    // What is left counts as analog input. One time in eight the internal channels are taken
    // instead.
    add(scene, task, some(scene.onceIn(8) ? &tChannelCapsBlock::internalInput : &tChannelCapsBlock::analogInput, 3), {},
        status);
}

void useWatchdog(tScene& scene, tWatchdogTask& watchdog, tStatus2& status)
{
    constexpr std::pair<const char*, void (tWatchdogTask::*)(tStatus2&)> steps[] = {
        {"start", &tWatchdogTask::start},
        {"verify", &tWatchdogTask::verify},
        {"stop", &tWatchdogTask::stop},
        {"feed", &tWatchdogTask::resetTimer},
        {"clear", &tWatchdogTask::clearExpiration}};
    // Cases 2 and 3 both reach the default, so half of the calls run one of the operations in the
    // table.
    switch (scene.below(4))
    {
    // Both branches of the conditional must have the type void, hence the empty void() where
    // nothing is started.
    case 0: setExpirationStates(scene, watchdog, status); return scene.onceIn(2) ? watchdog.start(status) : void();
    case 1:
    {
        const uint32_t id = scene.oneOf({attributes::watchdogTimeout, attributes::watchdogExpired,
                                         attributes::watchdogFixedFlag, attributes::watchdogNetworkFlag});
        const double value = scene.anyNumber();
        trace("watchdog: get and set", id, value);
        // The old value is read before any number at all is offered, whatever type the attribute
        // has. Both calls share the status.
        watchdog.getAttribute(id, status);
        return watchdog.setAttribute(id, value, status);
    }
    default:
        const auto [name, step] = scene.oneOf(steps);
        trace("watchdog:", name);
        (watchdog.*step)(status);
    }
}

}
