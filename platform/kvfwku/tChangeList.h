// The primitives that a runtime is to create, change and remove, collected until the list is applied to it.
#pragma once

#include "kvfwku/tEnvironmentID.h"
#include "kvfwku/tPrimitiveSettings.h"

namespace nKVRTL100
{

// All that a runtime needs to know of a primitive: its record, and who runs it where.
struct tPrimitiveSpecification
{
    tPrimitiveSpecification() = default;
    // Copies the record, which must have its ID.
    tPrimitiveSpecification(const iPrimitiveSettings&, std::string_view supervisor, const tEnvironmentID&, tStatus2&);

    uint32_t id = noRuntimePrimitiveID;
    std::unique_ptr<iPrimitiveSettings> settings;
    tNarrowString supervisorClassName;
    tEnvironmentID environment;
};

// The list itself. A task, or a runtime manager, fills it.
class tChangeList : public tPlatformAllocated
{
public:
    enum class tKind
    {
        add,
        update,
        remove
    };

    // One entry. An update has no class name, and a removal has only the ID.
    struct tChange
    {
        tKind kind;
        // An update has no class name, a removal only the ID.
        tPrimitiveSpecification primitive;
        // A number that goes with an update. No supervisor is told of it.
        uint32_t updateMode = 0;
    };

    // Has a primitive created. The record is copied at the call.
    void addPrimitiveSettings(const iPrimitiveSettings&, std::string_view supervisorClassName, const tEnvironmentID&,
                              tStatus2&);
    // Has the record of a primitive replaced. The record is copied at the call.
    void updatePrimitiveSettings(const iPrimitiveSettings&, const tEnvironmentID&, uint32_t mode, tStatus2&);
    // Has a primitive removed.
    void removePrimitiveSettings(uint32_t id, const tEnvironmentID&, tStatus2&);
    void clear(tStatus2&);

    std::span<const tChange> changes() const { return _changes; }

private:
    void append(tChange, tStatus2&);

    tVector<tChange> _changes;
};

using iRuntimeSpecificationChangeList = tChangeList;

}
