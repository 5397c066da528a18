// Finds an expert's attributes by ID, for the task and for other experts. The attributes are members of the expert and
// of its sub-experts, and the map only points to them.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "kvmiox/tAttributeHash.h"

namespace nKVMEX100
{

class tMIOAttributeMap final : public nKVEXL200::iAttributeProvider
{
public:
    // Makes an empty map for the attributes that the hash lists. Those that are added then belong to the given task,
    // and ask it whether they may be set.
    void initialize(nKVEXL200::iTaskFacade* owner, tAttributeHash, tStatus2&);
    // Reports an internal fault for an ID that the hash doesn't list, or that another attribute has taken.
    void addAttribute(nKVEXL200::iAttribute&, tStatus2&);
    // Adds each attribute of the list, and skips the nulls.
    void addAttributes(tAttributeList, tStatus2&);
    // Whether the hash lists the ID. The attribute itself may be missing, since not every product has it.
    bool serves(uint32_t id) const { return _hash.indexOf(id) != tAttributeHash::notServed; }

    using iAttributeProvider::getAttributePtr;
    nKVEXL200::iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;

    // Writes the attributes that the user has set, in the order of the hash's list.
    void exportUserDesiredValues(iObjectWriter&, tStatus2&) const;
    // Answers the first attribute that exportUserDesiredValues would write, or null when the user has set none.
    const nKVEXL200::iAttribute* firstSetByUser() const;
    // Marks all as verified.
    void markAllAttributes(tStatus2&);

private:
    nKVEXL200::iTaskFacade* _owner = nullptr;
    tAttributeHash _hash;
    // Each attribute stands at the index that the hash gives to its ID, or there is null.
    tVector<nKVEXL200::iAttribute*> _attributes;
};

// Answers the part that the device plays in a task over several devices: master, slave or none. For an expert without
// that attribute the answer is 0.
int32_t readSyncRole(nKVEXL200::iAttributeProvider&, tStatus2&);

}
