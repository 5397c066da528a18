// How experts tell the commands that take a compiled task up and down. The framework asks a device expert for four
// lists, those of commit, start, stop and uncommit. The device expert goes through its parts for each, so its
// addControlOperations shows who has its turn when.
//
// The order of a list matters. Whoever receives samples or a trigger is ready before somebody sends them, and stays so
// until that one has stopped. So a start begins with the host's buffer or the modules' FIFOs and ends with the engine,
// and a stop begins with the engine.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvmior/records/tSettingsManager.h"
#include "numbers/controls.h"

namespace nKVMEX100
{

using tControlList = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

// What is asked of a part: `addControlOperations(tStep, tControlList&, tStatus2&)`. A part that has to be ready before
// others start, and stays so until they have stopped, is asked for prepareStart and finishStop within the lists of
// start and stop. The numbers are those of the commands, and docs/a-task.md tells what these do.
enum class tStep : uint32_t
{
    commit = controls::supervisor::commit,
    prepareStart = controls::supervisor::prepareStart,
    start = controls::supervisor::start,
    stop = controls::supervisor::stop,
    finishStop = controls::supervisor::finishStop,
    uncommit = controls::supervisor::uncommit
};

constexpr bool goesUp(tStep step)
{
    return step == tStep::commit || step == tStep::prepareStart || step == tStep::start;
}

// Turns start into prepareStart and stop into finishStop. It is for a part that only has to be ready while others run,
// and whose owner asks it once for each list.
constexpr tStep outerStepOf(tStep step)
{
    return step == tStep::start ? tStep::prepareStart : step == tStep::stop ? tStep::finishStop : step;
}

// The command of a step, or one that only a certain kind of primitive knows.
struct tCommand
{
    constexpr tCommand(tStep step) : code(static_cast<uint32_t>(step)) {}
    constexpr tCommand(uint32_t itsCode) : code(itsCode) {}

    uint32_t code;
};

// A command to the primitive of a record. It is left out when its condition is false, or when the record wasn't handed
// to the task.
struct tControlRow
{
    const tSettingsRegistration& record;
    tCommand command;
    bool condition = true;
};

void addOperation(tControlList&, const tSettingsRegistration&, tCommand, tStatus2&);
// addOperations(list, {{_batch, beginBatch}, {_misc, tStep::commit}, {_fifo, tStep::commit, isStreamed}}, status)
void addOperations(tControlList&, std::initializer_list<tControlRow>, tStatus2&);

// Adds what another expert has in its list for that step. For prepareStart and finishStop this adds nothing, since
// whole experts only have the framework's four lists.
void addOperationsOf(nKVEXL200::iControlProviderExpert&, tStep, tControlList&, tStatus2&);
// Adds the list of another device's expert. One that tells no commands adds nothing.
void addOperationsOfDevice(nKVEXL200::iDeviceExpertAccessor&, tStep, tControlList&, tStatus2&);

// Asks records and parts in the given order on the way up, and in the opposite one on the way down.
template <class First, class... Rest>
void addInTurn(tStep step, tControlList& list, tStatus2& status, First& first, Rest&... rest)
{
    const auto addFirst = [&] {
        if constexpr (std::is_base_of_v<tSettingsRegistration, First>)
            addOperation(list, first, step, status);
        else
            first.addControlOperations(step, list, status);
    };
    if (goesUp(step)) addFirst();
    if constexpr (sizeof...(rest) > 0) addInTurn(step, list, status, rest...);
    if (!goesUp(step)) addFirst();
}

// The base of an expert that answers the framework's four questions by one function, as its parts do.
class tControlProvider : public virtual nKVEXL200::iControlProviderExpert
{
public:
    virtual void addControlOperations(tStep, tControlList&, tStatus2&) = 0;

    void addCommitControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tStep::commit, list, status);
    }
    void addStartControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tStep::start, list, status);
    }
    void addStopControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tStep::stop, list, status);
    }
    void addUncommitControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tStep::uncommit, list, status);
    }
};

}
