// How experts tell the commands that take a compiled task up and down. The framework asks a device expert for four
// lists, those of commit, start, stop and uncommit. The device expert goes through its parts for each, so its
// addControlOperations shows who has its turn when.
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

// Of a list that has one turn for the part: the step at which it is ready before others start, or until they have
// stopped.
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

// A command to the primitive of a record. It counts only once the record was handed to the task.
struct tControlRow
{
    const tSettingsRegistration& record;
    tCommand command;
    bool condition = true;
};

void addOperation(tControlList&, const tSettingsRegistration&, tCommand, tStatus2&);
// addOperations(list, {{_batch, beginBatch}, {_misc, tStep::commit}, {_fifo, tStep::commit, isStreamed}}, status)
void addOperations(tControlList&, std::initializer_list<tControlRow>, tStatus2&);

// What another expert has in its list of that name. There is none for prepareStart and finishStop.
void addOperationsOf(nKVEXL200::iControlProviderExpert&, tStep, tControlList&, tStatus2&);
// The same of a device expert, if it has any.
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
