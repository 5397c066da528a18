/*
 * Owns a runtime and its change list, and leads them from the first record to the end. Records
 * gather through add, applyChanges hands them over, bringUp also commits and starts, and run adds
 * the step after the start. takeDown stops and uncommits. Messages go straight to the runtime, so
 * the blocks they name must have been applied before.
 */
#include "kvmior/tPrivateRuntime.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/textConversions.h"

namespace nKVMRX100
{

tPrivateRuntime::tPrivateRuntime(tNarrowView host, tStatus2& status)
{
    tCaseInsensitiveWString wideHost;
    convertMultiByteToWide(host, wideHost, status);
    _runtime = nKVRTL110::tRuntimeFactory::createRuntime(host, status);
    // The manager keeps references to the runtime and the list, so it is only made when there is a
    // runtime.
    if (_runtime) _manager.emplace(wideHost, *_runtime, _changes);
}

bool tPrivateRuntime::check(tStatus2& status) const
{
    if (!_runtime) report(status, statuses::missingObject);
    return !status.isError();
}

uint32_t tPrivateRuntime::newID(tStatus2& status)
{
    return check(status) ? _runtime->allocateRuntimePrimitiveID(status) : nKVRTL100::noRuntimePrimitiveID;
}

uint32_t tPrivateRuntime::add(nKVRTL100::iPrimitiveSettings& record, std::string_view supervisor,
                              const nKVRTL100::tEnvironmentID& environment, tStatus2& status)
{
    // A record that already has an ID keeps it, as the batch block of tModuleRuntime must. Others
    // get a new one.
    if (record.getRuntimePrimitiveID(status) == nKVRTL100::noRuntimePrimitiveID)
        record.setRuntimePrimitiveID(newID(status), status);
    _changes.addPrimitiveSettings(record, supervisor, environment, status);
    // The record itself may hold an ID even after a failure, so callers should go by the returned
    // value.
    return status.isError() ? nKVRTL100::noRuntimePrimitiveID : record.getRuntimePrimitiveID(status);
}

uint32_t tPrivateRuntime::add(nKVRTL100::iPrimitiveSettings& record, std::string_view supervisor, tStatus2& status)
{
    return add(record, supervisor, nKVRTL100::tEnvironmentID::kernelMode(), status);
}

void tPrivateRuntime::applyChanges(tStatus2& status)
{
    if (!check(status)) return;
    _runtime->applyChangeList(_changes, status);
    // The list is emptied after a failed apply too, hence the separate status. Otherwise the next
    // call would hand over the same records again.
    withOwnStatus(status, [&](tStatus2& own) { _changes.clear(own); });
}

void tPrivateRuntime::bringUp(tStatus2& status)
{
    applyChanges(status);
    if (status.isError()) return;
    _runtime->commit(status);
    if (status.isError()) return;
    _runtime->start(status);
    // The commit is undone when the start fails, so that the caller isn't left with a runtime that
    // is committed but not running.
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { _runtime->uncommit(own); });
}

void tPrivateRuntime::run(tStatus2& status)
{
    bringUp(status);
    if (!status.isError()) _runtime->postStart(status);
}

void tPrivateRuntime::send(std::initializer_list<nKVRTL100::tControlOperation> operations, tStatus2& status)
{
    if (check(status)) _runtime->controlList({operations.begin(), operations.size()}, status);
}

void tPrivateRuntime::send(const nKVRTL100::tControlOperation& operation, std::span<const uint32_t> words,
                           tStatus2& status)
{
    // The block is exactly as large as the words: three of them make 12 bytes.
    nKVRTL100::tFixedSizeControlParameterBlock in(words.size_bytes(), status);
    for (const uint32_t word : words) in.writeU32(word, status);
    // The check comes after the writes, so a block that couldn't be filled is never sent.
    if (check(status)) _runtime->control(operation, &in, nullptr, status);
}

void tPrivateRuntime::recoverIfFailed(const tStatus2& status)
{
    // The caller's status is only read. Its first error stays the one to report, and errors of the
    // recovery are dropped.
    if (status.isError() && _runtime)
        withDroppedStatus([&](tStatus2& dropped) { _runtime->recoverFromFailure(dropped); });
}

void tPrivateRuntime::takeDown(tStatus2& status)
{
    if (!_runtime) return;
    // Each step has its own status, so the uncommit is still tried when the stop fails, and both
    // are tried when the caller already has an error.
    withOwnStatus(status, [&](tStatus2& own) { _runtime->stop(own); });
    withOwnStatus(status, [&](tStatus2& own) { _runtime->uncommit(own); });
}

}
