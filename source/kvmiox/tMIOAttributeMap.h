// Finds an expert's attributes by ID. The attributes are members of the expert and of its sub-experts; the map only
// points to them.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "kvmiox/tAttributeHash.h"

namespace nKVMEX100
{

class tMIOAttributeMap final : public nKVEXL200::iAttributeProvider
{
public:
    // Empties the map.
    void initialize(nKVEXL200::iTaskFacade* owner, tAttributeHash, tStatus2&);
    // An ID that the hash doesn't serve, or that is taken, is a fault of the expert.
    void addAttribute(nKVEXL200::iAttribute&, tStatus2&);
    void addAttributes(tAttributeList, tStatus2&);
    bool serves(uint32_t id) const { return _hash.indexOf(id) != tAttributeHash::notServed; }

    using iAttributeProvider::getAttributePtr;
    nKVEXL200::iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;

    void exportUserDesiredValues(iObjectWriter&, tStatus2&) const;
    // In the order of export. Null when there is none.
    const nKVEXL200::iAttribute* firstSetByUser() const;

private:
    nKVEXL200::iTaskFacade* _owner = nullptr;
    tAttributeHash _hash;
    tVector<nKVEXL200::iAttribute*> _attributes;
};

// Master, slave or none in a task over several devices; 0 for an expert that doesn't have the attribute.
int32_t readSyncRole(nKVEXL200::iAttributeProvider&, tStatus2&);

}
