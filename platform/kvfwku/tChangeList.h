// The primitives that a runtime is to create, change and remove, collected until the list is applied to it.
#pragma once

#include "kvfwku/tEnvironmentID.h"
#include "kvfwku/tPrimitiveSettings.h"

namespace nKVRTL100
{

// All that a runtime needs to know of a primitive.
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

class tChangeList : public tPlatformAllocated
{
public:
    enum class tKind
    {
        add,
        update,
        remove
    };

    struct tChange
    {
        tKind kind;
        // An update has no class name, a removal only the ID.
        tPrimitiveSpecification primitive;
        // No supervisor is told of it.
        uint32_t updateMode = 0;
    };

    // Records are copied at the call.
    void addPrimitiveSettings(const iPrimitiveSettings&, std::string_view supervisorClassName, const tEnvironmentID&,
                              tStatus2&);
    void updatePrimitiveSettings(const iPrimitiveSettings&, const tEnvironmentID&, uint32_t mode, tStatus2&);
    void removePrimitiveSettings(uint32_t id, const tEnvironmentID&, tStatus2&);
    void clear(tStatus2&);

    std::span<const tChange> changes() const { return _changes; }

private:
    void append(tChange, tStatus2&);

    tVector<tChange> _changes;
};

using iRuntimeSpecificationChangeList = tChangeList;

}
