// How experts tell the commands that take a compiled task through its phases. Each writes its lists out in their order,
// since the way down often doesn't mirror the way up.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvmior/records/tSettingsManager.h"
#include "numbers/controls.h"

namespace nKVMEX100
{

using tControlList = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

enum class tPhase
{
    commit,
    start,
    stop,
    uncommit
};

constexpr bool goesUp(tPhase phase)
{
    return phase == tPhase::commit || phase == tPhase::start;
}

// The command of the phase's own name.
uint32_t commandOf(tPhase);
// That for a primitive which is ready before the others start, and stays so until they have stopped.
uint32_t outerCommandOf(tPhase);

// A command to the primitive of a record. It counts only once the record was handed to the task.
struct tControlRow
{
    const tSettingsRegistration& record;
    uint32_t code;
    bool condition = true;
};

void addOperation(tControlList&, const tSettingsRegistration&, uint32_t code, tStatus2&);
// addOperations(list, {{_batch, beginBatch}, {_misc, commit}, {_fifo, commit, isStreamed}, {_batch, endBatch}}, status)
void addOperations(tControlList&, std::initializer_list<tControlRow>, tStatus2&);

// What another expert has for the phase.
void addOperationsOf(nKVEXL200::iControlProviderExpert&, tPhase, tControlList&, tStatus2&);
// The same of a device expert, if it has any.
void addOperationsOfDevice(nKVEXL200::iDeviceExpertAccessor&, tPhase, tControlList&, tStatus2&);

}
