#include "kvmior/tPrivateRuntime.h"

namespace nKVMRX100
{

tPrivateRuntime::tPrivateRuntime(tStatus2& status) : _runtime(nKVRTL110::tRuntimeFactory::createRuntime({}, status))
{
    if (_runtime) _manager.emplace(u"", *_runtime, _changes);
}

bool tPrivateRuntime::check(tStatus2& status) const
{
    if (!_runtime) report(status, statuses::missingObject);
    return !status.isError();
}

void tPrivateRuntime::applyChanges(tStatus2& status)
{
    if (!check(status)) return;
    _runtime->applyChangeList(_changes, status);
    withOwnStatus(status, [&](tStatus2& own) { _changes.clear(own); });
}

void tPrivateRuntime::bringUp(tStatus2& status)
{
    applyChanges(status);
    if (status.isError()) return;
    _runtime->commit(status);
    if (status.isError()) return;
    _runtime->start(status);
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { _runtime->uncommit(own); });
}

void tPrivateRuntime::takeDown(tStatus2& status)
{
    if (!_runtime) return;
    withOwnStatus(status, [&](tStatus2& own) { _runtime->stop(own); });
    withOwnStatus(status, [&](tStatus2& own) { _runtime->uncommit(own); });
}

}
