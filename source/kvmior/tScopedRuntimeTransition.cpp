#include "kvmior/tScopedRuntimeTransition.h"

#include "numbers/controls.h"

#include <optional>

namespace nKVMRX100
{
namespace
{

std::optional<uint32_t> undoCodeOf(uint32_t code)
{
    using namespace controls::supervisor;
    switch (code)
    {
    case commit: return uncommit;
    case prepareStart: return finishStop;
    case start: return stop;
    default: return {};
    }
}

}

tScopedRuntimeTransition::tScopedRuntimeTransition(nKVRTL110::iRuntime* runtime, uint32_t primitiveId, uint32_t code,
                                                   tStatus2& status)
    : _runtime(runtime), _operation{primitiveId, code}, _status(status)
{
    if (status.isError() || !runtime || primitiveId == nKVRTL100::noRuntimePrimitiveID) return;
    runtime->control(_operation, nullptr, nullptr, status);
    _performed = !status.isError();
}

tScopedRuntimeTransition::~tScopedRuntimeTransition()
{
    const std::optional<uint32_t> undo = undoCodeOf(_operation.code);
    if (!_performed || !undo) return;
    withOwnStatus(_status, [&](tStatus2& own) {
        _runtime->control({_operation.runtimePrimitiveID, *undo}, nullptr, nullptr, own);
    });
}

}
