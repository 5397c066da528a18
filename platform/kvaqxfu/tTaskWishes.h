// What the user has set on a task. It is said again to each new set of experts, so nothing that earlier ones made of it
// can come back.
#pragma once

#include "kvaqxfu/attributeScopes.h"

#include <optional>
#include <span>

namespace nKVEXL200
{

// One setting: where, which attribute, and the value.
struct tTaskWish
{
    tAttributeScope scope() const { return {kind, holder}; }
    // Sets an attribute, or resets one that an earlier wish has set.
    void tell(iAttribute&, tStatus2&) const;
    bool allocationFailed() const { return lacksMemory(holder) || (value && lacksMemory(*value)); }

    tAttributeScope::tKind kind;
    tCaseInsensitiveWString holder;
    uint32_t id;
    // None for the default, which counts where an earlier wish would reach too.
    std::optional<nKVVLU100::iValue> value;
};

// All settings of a task. The last word on an attribute counts, however its place was named.
class tTaskWishes
{
public:
    // Keeps all of the wishes or none. Each takes the place of an earlier one for the same scope and attribute. Answers
    // whether experts that have heard them as they came may know something else than all() says.
    bool remember(tVector<tTaskWish>, tStatus2&);
    // Forgets all that was said of one place.
    void forget(const tAttributeScope& holder);
    // The wishes in the order in which experts have to hear them: what a channel is decides which attributes there are,
    // so it comes first.
    std::span<const tTaskWish* const> all() const { return _inOrder; }

private:
    struct tKept : tPlatformAllocated, tTaskWish
    {};

    // Puts a wish into both lists, which have room for it. Answers what remember() does.
    bool place(std::unique_ptr<tKept>);
    // Takes a wish out of both lists.
    void remove(const std::unique_ptr<tKept>*);

    // Sorted, so that one among those of many channels is found fast.
    tVector<std::unique_ptr<tKept>> _byHolder;
    tVector<const tTaskWish*> _inOrder;
};

}
