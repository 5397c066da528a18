// Describes a route from one terminal to others, and compiles it into a primitive: the primitive's commit operation
// connects the terminals, its uncommit operation disconnects them.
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

class tRouteSpecifier : public tPlatformAllocated
{
public:
    tRouteSpecifier() = default;
    tRouteSpecifier(iPrimitiveSettingsManager& manager, tStatus2& status) { initialize(manager, status); }
    tRouteSpecifier(const tRouteSpecifier&) = delete;
    tRouteSpecifier& operator=(const tRouteSpecifier&) = delete;
    // Releases the route and gives its ID back, so the manager has to be there still.
    ~tRouteSpecifier();

    // Takes the route's primitive ID. Only once.
    void initialize(iPrimitiveSettingsManager&, tStatus2&);

    // The device of names that aren't full ones.
    void setDefaultDevice(const tGUID&, tStatus2&);
    void setSource(tWideView name, tStatus2&);
    void setDestination(tWideView name, tStatus2&);
    void setDestinations(std::span<const tCaseInsensitiveWString> names, tStatus2&);
    // These two only after initialize.
    void setSource(const tGUID& device, tNarrowView localName, tStatus2&);
    void setDestination(const tGUID& device, tNarrowView localName, tStatus2&);
    void setSignalModifiers(uint32_t, tStatus2&);
    // Makes a destination that is the source a routeConflict. Otherwise it just needs no connection.
    void setErrorOnIdenticalTerminals(bool, tStatus2&);

    // The signal has to pass a terminal of the group; empty for none. A compiled route is compiled again.
    void setPassthroughTerminalGroupName(tNarrowView, tStatus2&);
    void setPreferredTriggerGroupName(tNarrowView, tStatus2&);
    void bounceOffPreferredTriggerGroup(bool, tStatus2&);

    // The attributes that an error of compile names as its cause. -1 detaches.
    void attachAttributeToPolarity(int32_t id, tStatus2&);
    void attachAttributeToSource(int32_t id, tStatus2&);
    void attachAttributeToDestination(int32_t id, tStatus2&);

    // Hands the route's record to the manager, or updates it there. An empty list of destinations releases the route.
    void compile(tStatus2&);
    // Disconnects at once and withdraws the record. ID and terminals stay.
    void release(tStatus2&);

    // True while the route is compiled.
    bool expectsCommitControlOperation(tStatus2& status) const { return !status.isError() && _compiled; }
    bool expectsUncommitControlOperation(tStatus2& status) const { return expectsCommitControlOperation(status); }
    // Both have the route's ID from initialize on.
    nKVRTL100::tControlOperation getCommitControlOperation(tStatus2&) const;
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
    bool _hasDestinationList = false;
    uint32_t _signalModifiers = 0;
    tRoutePath _path;
    int32_t _polarityAttribute = -1;
    int32_t _sourceAttribute = -1;
    int32_t _destinationAttribute = -1;
    bool _errorOnIdenticalTerminals = false;
    bool _added = false;
    bool _compiled = false;
};

}
