// Describes a route from one terminal to others, and compiles it into a primitive: the primitive's commit operation
// connects the terminals, its uncommit operation disconnects them. Experts have one for each route of their task.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVRTE220
{

class tTerminalUtilities;
struct tRoutingSettings;

// What the device is asked to heed when it picks the lines between the ends. Groups of terminals go by their names.
struct tRoutePath
{
    tNarrowString passthroughGroup;
    tNarrowString preferredTriggerGroup;
    bool bouncesOffPreferredGroup = false;

    template <class Fields> void fields(Fields& f)
    {
        f(passthroughGroup, preferredTriggerGroup, bouncesOffPreferredGroup);
    }
};

// The route. First come initialize() and the setters, then compile(); after that its commands can be listed.
class tRouteSpecifier : public tPlatformAllocated
{
public:
    tRouteSpecifier() = default;
    tRouteSpecifier(iPrimitiveSettingsManager& manager, tStatus2& status) { initialize(manager, status); }
    tRouteSpecifier(const tRouteSpecifier&) = delete;
    tRouteSpecifier& operator=(const tRouteSpecifier&) = delete;
    // Releases the route and gives its ID back, so the manager has to be there still.
    ~tRouteSpecifier();

    // Takes the route's primitive ID. This is allowed only once.
    void initialize(iPrimitiveSettingsManager&, tStatus2&);

    // The device that is meant by names that aren't full ones.
    void setDefaultDevice(const tGUID&, tStatus2&);
    void setSource(tWideView name, tStatus2&);
    void setDestination(tWideView name, tStatus2&);
    void setDestinations(std::span<const tCaseInsensitiveWString> names, tStatus2&);
    // Names the source by its device. This works only after initialize().
    void setSource(const tGUID& device, tNarrowView localName, tStatus2&);
    // Names the destination by its device. This works only after initialize().
    void setDestination(const tGUID& device, tNarrowView localName, tStatus2&);
    // What happens to the signal on its way, by signalModifier.
    void setSignalModifiers(uint32_t, tStatus2&);
    // Makes a destination that is the source a routeConflict. Otherwise it just needs no connection.
    void setErrorOnIdenticalTerminals(bool, tStatus2&);

    // Makes the signal pass a terminal of the group; empty for none. A compiled route is compiled again.
    void setPassthroughTerminalGroupName(tNarrowView, tStatus2&);
    // Asks for a line of the group, if there is a choice.
    void setPreferredTriggerGroupName(tNarrowView, tStatus2&);
    // Makes the signal leave the device by that group and come back.
    void bounceOffPreferredTriggerGroup(bool, tStatus2&);

    // The attribute that an error of compile() names when the modifiers are its cause. -1 detaches.
    void attachAttributeToPolarity(int32_t id, tStatus2&);
    // The attribute that an error of compile() names when the source is its cause. -1 detaches.
    void attachAttributeToSource(int32_t id, tStatus2&);
    // The attribute that an error of compile() names when the destination is its cause. -1 detaches.
    void attachAttributeToDestination(int32_t id, tStatus2&);

    // Hands the route's record to the manager, or updates it there. An empty list of destinations releases the route.
    void compile(tStatus2&);
    // Disconnects at once and withdraws the record. ID and terminals stay.
    void release(tStatus2&);

    // True while the route is compiled, and so has commands to list.
    bool expectsCommitControlOperation(tStatus2& status) const { return !status.isError() && _compiled; }
    bool expectsUncommitControlOperation(tStatus2& status) const { return expectsCommitControlOperation(status); }
    // The command that connects the terminals. It has the route's ID from initialize() on.
    nKVRTL100::tControlOperation getCommitControlOperation(tStatus2&) const;
    // The command that disconnects the terminals.
    nKVRTL100::tControlOperation getUncommitControlOperation(tStatus2&) const;

private:
    std::unique_ptr<tTerminalUtilities> openTerminals(tStatus2&) const;
    tCaseInsensitiveWString fullName(const tGUID& device, tNarrowView localName, tStatus2&) const;
    void resolveEnds(tRoutingSettings&, tStatus2&) const;

    iPrimitiveSettingsManager* _manager = nullptr;
    uint32_t _id = nKVRTL100::noRuntimePrimitiveID;
    tGUID _defaultDevice;
    tCaseInsensitiveWString _source;
    tVector<tCaseInsensitiveWString> _destinations;
    // Tells an empty list, which releases the route, from none.
    bool _hasDestinationList = false;
    uint32_t _signalModifiers = 0;
    tRoutePath _path;
    int32_t _polarityAttribute = -1;
    int32_t _sourceAttribute = -1;
    int32_t _destinationAttribute = -1;
    bool _errorOnIdenticalTerminals = false;
    // Whether the manager has the record.
    bool _added = false;
    bool _compiled = false;
};

}
