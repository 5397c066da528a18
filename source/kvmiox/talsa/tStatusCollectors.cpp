/*
 * Answers status attributes for a whole chassis by asking its modules at the moment of reading. A
 * collector owns a status and perhaps a list, and is also their retrieval strategy, so that a read
 * of either ends up in retrieve. With a list, reading the status gathers the names from the
 * modules and keeps them for the read of the list that follows. Without one, the numbers of the
 * modules are combined.
 */
#include "kvmiox/talsa/tStatusCollectors.h"

namespace nKVMEX100
{

using tNames = tVector<tCaseInsensitiveWString>;

// One status and its list. Both are collected from the modules when the user reads them.
class tStatusCollectors::tCollector final : public tPlatformAllocated, private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    tCollector(tStatusIDs ids, const tModuleExperts& modules) : _modules(modules), _status(ids.status), _list(ids.list)
    {
        // Both attributes point back to this object, so it must not move. The vector therefore
        // holds pointers to collectors and can grow freely.
        _status.retrieval = _list.retrieval = this;
    }

    auto attributeList() { return listOf(&_status, hasList() ? &_list : nullptr); }
    bool holds(uint32_t id) const { return id == _status.getID() || (hasList() && id == _list.getID()); }
    bool hasReportingModule(tStatus2&) const;

private:
    bool hasList() const { return _list.getID() != 0; }
    void retrieve(iAttribute&, tStatus2&) override;
    void collectLists(tStatus2&);
    void collectBits(tStatus2&);
    void handOutList(tStatus2&);

    // A reference, so that modules which join after initialize are asked too. The owner's list has
    // to outlive the collector.
    const tModuleExperts& _modules;
    tU32Attribute _status;
    tTextListAttribute _list;
    bool _listIsFresh = false;
};

// Defined here because tCollector is complete only in this file, and the unique pointers need the
// complete type to delete it.
tStatusCollectors::tStatusCollectors() = default;
tStatusCollectors::~tStatusCollectors() = default;

void tStatusCollectors::initialize(std::span<const tStatusIDs> rows, const tModuleExperts& modules,
                                   tMIOAttributeMap& attributes, tStatus2& status)
{
    if (status.isError()) return;
    _collectors.clear();
    for (const tStatusIDs ids : rows)
    {
        auto collector = takeNew(new tCollector(ids, modules), status);
        if (collector && !_collectors.tryAppend(std::move(collector))) report(status, statuses::outOfMemory);
        // Comes before back(), which would be another collector, or none at all, if the append had
        // failed.
        if (status.isError()) return;
        attributes.addAttributes(_collectors.back()->attributeList(), status);
    }
}

tStatusCollectors::tCollector* tStatusCollectors::collectorOf(uint32_t id) const
{
    const auto* found = std::ranges::find_if(_collectors, [&](const auto& each) { return each->holds(id); });
    return found == _collectors.end() ? nullptr : found->get();
}

iAttribute* tStatusCollectors::queryAttribute(uint32_t id, tStatus2& status) const
{
    tCollector* collector = status.isError() ? nullptr : collectorOf(id);
    if (!collector || !collector->hasReportingModule(status)) return nullptr;
    return attributeWithID(collector->attributeList(), id, status);
}

bool tStatusCollectors::tCollector::hasReportingModule(tStatus2& status) const
{
    // With a list, a module needs to have only the list, since collectLists derives the status
    // from it and never reads the module's own.
    const uint32_t collected = hasList() ? _list.getID() : _status.getID();
    return std::ranges::any_of(_modules, [&](nKVEXL200::iDeviceExpert* module) {
        return module->queryDeviceAttributePtr(collected, status) != nullptr;
    });
}

void tStatusCollectors::tCollector::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (&attribute == &_list)
        handOutList(status);
    else if (&attribute != &_status)
        report(status, statuses::internalFault);
    else if (hasList())
        collectLists(status);
    else
        collectBits(status);
}

void tStatusCollectors::tCollector::collectLists(tStatus2& status)
{
    tNames all;
    for (nKVEXL200::iDeviceExpert* module : _modules)
        if (tTextListAttribute* reported = optionalAttribute<tNames>(*module, _list.getID(), status))
            all.appendAll(reported->getValue(status));
    // An error from a module leaves both attributes and the mark as they were, so no partial list
    // is shown.
    if (status.isError()) return;
    checkAllocation(all, status);
    // The status is 1 if there is at least one name, and 0 otherwise.
    _status.setValueIfChanged(!all.empty(), status);
    _list.setValueIfChanged(all, status);
    // Set for an empty list too, so that reading it after a status of 0 is no error.
    _listIsFresh = true;
}

void tStatusCollectors::tCollector::collectBits(tStatus2& status)
{
    // Modules that report 0x1 and 0x4 give 0x5 together. One without the attribute adds nothing.
    uint32_t all = 0;
    for (nKVEXL200::iDeviceExpert* module : _modules)
        if (tU32Attribute* reported = optionalAttribute<uint32_t>(*module, _status.getID(), status))
            all |= reported->getValue(status);
    _status.setValueIfChanged(all, status);
}

// A list can be read once after its status. So it always belongs to the status that the user has just seen.
void tStatusCollectors::tCollector::handOutList(tStatus2& status)
{
    if (std::exchange(_listIsFresh, false)) return;
    // The old names go as well, so that nobody takes them for current ones.
    _list.currentValue.clear();
    report(status, statuses::statusListReadFirst);
}

}
