// Answers for a whole chassis what its modules report while a task runs, such as channels that are out of range. The
// user first asks whether there is anything, which collects it, and then for the list.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"

namespace nKVEXL200
{
class iDeviceExpert;
}

namespace nKVMEX100
{

class tKMODChassisStatusCollectorSubExpert final : private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    using tModules = tVector<nKVEXL200::iDeviceExpert*>;

    // Without a list, the status is the modules' own, ORed.
    tKMODChassisStatusCollectorSubExpert(uint32_t statusID, uint32_t listID = 0) : _status(statusID), _list(listID) {}
    tKMODChassisStatusCollectorSubExpert(const tKMODChassisStatusCollectorSubExpert&) = delete;
    tKMODChassisStatusCollectorSubExpert& operator=(const tKMODChassisStatusCollectorSubExpert&) = delete;

    // The modules are the owner's, and may come later.
    void initialize(const tModules&, tMIOAttributeMap&, tStatus2&);
    bool ownsAttribute(uint32_t id) const { return id == _status.getID() || (hasList() && id == _list.getID()); }
    // An attribute of its own, as long as some module has something to report for it.
    bool servesAttribute(uint32_t id, tStatus2&) const;

private:
    bool hasList() const { return _list.getID() != 0; }
    void retrieve(iAttribute&, tStatus2&) override;
    void collectLists(tStatus2&);
    void collectBits(tStatus2&);
    void handOutList(tStatus2&);

    const tModules* _modules = nullptr;
    tU32Attribute _status;
    tTextListAttribute _list;
    bool _listIsFresh = false;
};

}
