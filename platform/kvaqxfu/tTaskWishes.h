// What the user has set on a task. It is said again to each new set of experts, so nothing that earlier ones made of it
// can come back.
#pragma once

#include "kvaqxfu/attributeScopes.h"

namespace nKVEXL200
{

// One setting: where, which attribute, and the value.
struct tTaskWish
{
    tAttributeScope scope() const { return {kind, holder}; }
    bool isOf(const tAttributeScope& scope, uint32_t itsID) const
    {
        return id == itsID && kind == scope.kind && holder == scope.names;
    }
    bool allocationFailed() const { return lacksMemory(holder) || lacksMemory(value); }

    tAttributeScope::tKind kind;
    tCaseInsensitiveWString holder;
    uint32_t id;
    nKVVLU100::iValue value;
};

// All settings of a task.
class tTaskWishes
{
public:
    // Keeps all of the wishes or none. Each takes the place of an earlier one for the same attribute. Answers whether
    // there was such a one.
    bool remember(tVector<tTaskWish>, tStatus2&);
    void forget(const tAttributeScope& holder, uint32_t id);
    // The wishes in the order in which the user first came to them.
    std::span<const tTaskWish> all() const { return _wishes; }

private:
    tVector<tTaskWish> _wishes;
};

}
