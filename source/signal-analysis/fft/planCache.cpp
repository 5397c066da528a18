// The cache of plans. It has only those that somebody holds, so none is kept in reserve.
#include "signal-analysis/fft/FFTPlan.h"

#include <mutex>

namespace nSignalAnalysis
{
namespace
{

// Vectors don't pay below this length, so one plan serves every width and signal there.
constexpr ptrdiff_t shortestForVectors = 64;

// Guards the list of plans and every reference count.
constinit std::mutex planCacheLock;
constinit FFTPlan* newestPlan = nullptr;

}

const FFTPlan* findOrBuildFFTPlan(tPlanKey key)
{
    if (key.length < 1) return nullptr;
    if (key.length < shortestForVectors && key.use != tPlanUse::signalsSideBySide)
        key = {key.length, &kernels1, tPlanUse::anySignal};

    FFTPlan* plan = newestPlan;
    while (plan && plan->key != key) plan = plan->next;
    if (!plan)
    {
        plan = buildFFTPlan(key);
        if (!plan) return nullptr;
        plan->next = newestPlan;
        if (newestPlan) newestPlan->previous = plan;
        newestPlan = plan;
    }
    ++plan->referenceCount;
    return plan;
}

void dropFFTPlanReference(const FFTPlan* held)
{
    // Holders only read a plan, but it belongs to the cache, which may change it.
    FFTPlan* const plan = const_cast<FFTPlan*>(held);
    if (!plan || --plan->referenceCount > 0) return;
    (plan->previous ? plan->previous->next : newestPlan) = plan->next;
    if (plan->next) plan->next->previous = plan->previous;
    destroyFFTPlan(plan);
}

const FFTPlan* acquireFFTPlan(int32_t length, const tKernels& widest)
{
    const std::lock_guard lock(planCacheLock);
    return findOrBuildFFTPlan({length, &widest, tPlanUse::anySignal});
}

const FFTPlan* acquireFFTPlan(int32_t length)
{
    return acquireFFTPlan(length, *availableKernels().front());
}

void releaseFFTPlan(const FFTPlan* plan)
{
    const std::lock_guard lock(planCacheLock);
    dropFFTPlanReference(plan);
}

}
