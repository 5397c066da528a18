/*
 * Gathers which lines of a port are to drive or be released, and sends them as one control
 * operation for the port. commit() hands an attribute's value to setLine(), which merges it into
 * the port's pending change. Outside a transaction the change is sent at once; within one,
 * endTransaction() sends what has gathered.
 */
#include "kvdgxu/tTristateCommittal.h"

#include "kvdgru/digitalStreams.h"
#include "kvfwku/parameterBlocks.h"

namespace nKVDGX100
{

PLATFORM_CLASS_KEY(tTristateCommittal);

void tTristateHelper::setLine(const tLineNode& line, bool tristated, tStatus2& status)
{
    if (!_task.isRuntimeAvailable(status)) return;
    const uint32_t port = line.subdevice.immediateID;
    if (std::ranges::count(_changes, port, &tChange::portID) == 0 && !_changes.tryAppend({port, 0, 0}))
        report(status, statuses::outOfMemory);
    if (status.isError()) return;

    tChange& change = *std::ranges::find(_changes, port, &tChange::portID);
    change.lines |= line.bit();
    change.driven = tristated ? change.driven & ~line.bit() : change.driven | line.bit();
    if (!_inTransaction) endTransaction(status);
}

void tTristateHelper::endTransaction(tStatus2& status)
{
    for (const tChange& change : _changes)
    {
        uint8_t words[8] = {};
        nKVRTL100::tFixedSizeControlParameterBlock request(words, sizeof words, status);
        request.writeU32(change.lines, status);
        request.writeU32(change.driven, status);
        _task.queryControlOperation({change.portID, nKVDGR100::portOperation::drive}, &request, nullptr, status);
    }
    // Cleared even after a failed operation, so the next transaction starts empty.
    _changes.clear();
    _inTransaction = false;
}

void tTristateCommittal::commit(nKVEXL200::iAttribute& attribute, tStatus2& status)
{
    const auto* tristate = castTo<nKVEXL200::tAttribute<uint32_t>>(&attribute, status);
    if (!tristate) return;
    _helper.setLine(*_line, tristate->currentValue != 0, status);
    if (!status.isError()) _line->tristated = tristate->currentValue != 0;
}

}
