// Which timing engine and which sync-pulse line a task gets is known only once it holds its hardware. The attributes
// that depend on them ask the runtime, each time that they are read.
#pragma once

#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

// The base: it asks a primitive of the running task for an index.
class tDeferredRoutingRetrievalStrategy : public nKVEXL200::iAttributeRetrievalStrategy
{
public:
    // The primitive is the one that has been given the engine or the line.
    void initialize(const tExpertContext& context, uint32_t primitiveID)
    {
        _context = &context;
        _primitiveID = primitiveID;
    }
    void setSegment(uint32_t segment) { _segment = segment; }

protected:
    bool _hasRuntime(tStatus2&) const;
    uint32_t _askIndex(uint32_t code, size_t answerSize, tStatus2&) const;

    const tExpertContext* _context = nullptr;
    uint32_t _primitiveID = nKVRTL100::noRuntimePrimitiveID;
    uint32_t _segment = 0;
};

// Serves the attribute that tells the terminal of the task's sync pulse.
class tUnknownSyncPulseDeferredRoutingRetrievalStrategy final : public tDeferredRoutingRetrievalStrategy
{
public:
    void retrieve(iAttribute&, tStatus2&) override;
};

// Serves the attributes that tell the timing engine's index, its terminals, and the source of a sample clock that the
// engine divides down itself.
class tUnknownTimingEngineDeferredRoutingRetrievalStrategy final : public tDeferredRoutingRetrievalStrategy
{
public:
    explicit tUnknownTimingEngineDeferredRoutingRetrievalStrategy(tEngineSide side) : _side(side) {}

    void retrieve(iAttribute&, tStatus2&) override;

private:
    tEngineSide _side;
};

}
