// Which timing engine and which sync-pulse line a task gets is known only once it holds its hardware. The attributes
// that depend on them ask the runtime, each time that they are read.
#pragma once

#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

class tDeferredRoutingRetrievalStrategy : public nKVEXL200::iAttributeRetrievalStrategy
{
public:
    // The primitive is the one that holds the engine or the line.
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

class tUnknownSyncPulseDeferredRoutingRetrievalStrategy final : public tDeferredRoutingRetrievalStrategy
{
public:
    void retrieve(iAttribute&, tStatus2&) override;
};

// For the engine's index, its terminals, and the source of a sample clock that it divides down itself.
class tUnknownTimingEngineDeferredRoutingRetrievalStrategy final : public tDeferredRoutingRetrievalStrategy
{
public:
    explicit tUnknownTimingEngineDeferredRoutingRetrievalStrategy(tEngineSide side) : _side(side) {}

    void retrieve(iAttribute&, tStatus2&) override;

private:
    tEngineSide _side;
};

}
