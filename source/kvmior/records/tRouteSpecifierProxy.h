// A route as data, until a route specifier can be made of it. Where its terminals have a "?" in their names, that is
// only at run time: the expert and the supervisor that completes the route then share this object.
#pragma once

#include "kvfwku/tFields.h"
#include "kvrte2u/tRouteSpecifier.h"

#include <optional>

namespace nKVMRX100
{

// A value that the route specifier is told only if somebody has given it.
template <class T> struct tPendingValue
{
    void set(T given)
    {
        value = std::move(given);
        isSet = true;
    }
    // Tells the default again, unless the route specifier has it still.
    void takeBack(T byDefault = {})
    {
        if (isSet) value = std::move(byDefault);
    }
    void fields(tFields& f) { f(value, isSet); }

    T value{};
    bool isSet = false;
};

// The settings of a tRouteSpecifier beside its terminals, under the same names.
struct tRouteOptions
{
    static constexpr int32_t noAttribute = -1; // An attribute that was attached before is detached by this.

    tPendingValue<uint32_t> signalModifiers;
    tPendingValue<tNarrowString> preferredTriggerGroup;
    tPendingValue<bool> bouncesOffPreferredGroup;
    tPendingValue<int32_t> polarityAttribute;
    tPendingValue<int32_t> sourceAttribute;
    tPendingValue<int32_t> destinationAttribute;
    tPendingValue<tNarrowString> passthroughGroup;
    tPendingValue<bool> refusesIdenticalTerminals;

    void fields(tFields& f)
    {
        f(signalModifiers, preferredTriggerGroup, bouncesOffPreferredGroup, polarityAttribute, sourceAttribute,
          destinationAttribute, passthroughGroup, refusesIdenticalTerminals);
    }
};

// The control operations that make a compiled route and take it down. One is empty where the route needs no command.
struct tRouteOperations
{
    std::optional<nKVRTL100::tControlOperation> commit;
    std::optional<nKVRTL100::tControlOperation> uncommit;
};

class tRouteSpecifierProxy final : public nKVOBX100::iExternalizable
{
public:
    static inline tClassKey<tRouteSpecifierProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iExternalizable>(this, key); }

    // Terminals and options take effect at the next compile.
    void setSource(tWideView, tStatus2&);
    void setDestination(tWideView, tStatus2&);
    void setDestinations(std::span<const tCaseInsensitiveWString>, tStatus2&);
    tPendingValue<tGUID> defaultDevice;
    tRouteOptions options;
    // Has the "?" of the source stand for the same engine or line as in the destinations. Otherwise it may be one of
    // another chassis.
    bool startsAtOwnEngine = false;

    // Puts the texts in place of the first "?" of the source and of each destination.
    void resolveWildcardTerminals(tWideView inSource, tWideView inDestinations, tStatus2&);
    // Puts the "?" back, so that the route can be resolved with other texts.
    void restoreWildcardTerminals(tStatus2&);

    // Makes the route specifier now, so that no supervisor has to.
    void createRouteSpecifier(nKVRTE220::iPrimitiveSettingsManager&, tStatus2&);
    // The route specifier that createRouteSpecifier has made, else null.
    nKVRTE220::tRouteSpecifier* liveSpecifier() const { return _created ? _specifier.get() : nullptr; }

    // An expert asks by these for the route to be compiled or released at run time. The supervisor looks what was
    // asked.
    void requestCommit();
    void requestRelease();
    bool isCommitRequested() const { return _commitRequested; }
    bool isReleaseRequested() const { return _releaseRequested; }

    // The manager of the first compile keeps the route: another one can compile it only after leave.
    tRouteOperations compileRoute(nKVRTE220::iPrimitiveSettingsManager&, tStatus2&);
    tRouteOperations operations(tStatus2&) const;
    void releaseRoute(tStatus2&);
    // For a manager that ends before the route does. The next one finds the route as the expert left it.
    void leave(const nKVRTE220::iPrimitiveSettingsManager&);

    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;
    void fields(tFields& f) { f(_destinations, defaultDevice, _source, options); }

private:
    friend class tSharedRoute;

    // A terminal's name as it was given, and as it is with its "?" resolved.
    struct tTerminal
    {
        // The far side of a stream gets the current name, and takes it as the given one.
        void fields(tFields& f) { f(current, isSet); }
        bool allocationFailed() const { return given.allocationFailed() || current.allocationFailed(); }

        tCaseInsensitiveWString given;
        tCaseInsensitiveWString current;
        bool isSet = false;
    };

    void makeSpecifier(nKVRTE220::iPrimitiveSettingsManager&, tStatus2&);
    void applyPendingValues(tStatus2&);

    tTerminal _source;
    tVector<tTerminal> _destinations;
    std::unique_ptr<nKVRTE220::tRouteSpecifier> _specifier;
    const nKVRTE220::iPrimitiveSettingsManager* _manager = nullptr;
    bool _created = false;          // True if createRouteSpecifier made the specifier.
    bool _commitRequested = false;  // True while the route waits to be compiled at run time.
    bool _releaseRequested = false; // True while the route waits to be released at run time.
    // True once its expert has given the route up. Unlike the request, this outlasts the release: the route doesn't
    // come back by itself.
    bool _withdrawn = false;
    uint32_t _owners = 0; // The number of tSharedRoutes that refer to this.
};

// Owns a proxy together with its copies. They all belong to one task and its thread, so their count needs no lock.
class tSharedRoute
{
public:
    // The answer is empty after an error.
    static tSharedRoute create(tStatus2&);

    tSharedRoute() = default;
    tSharedRoute(const tSharedRoute& other) : tSharedRoute(other._route) {}
    tSharedRoute& operator=(tSharedRoute other);
    ~tSharedRoute();

    explicit operator bool() const { return _route != nullptr; }
    tRouteSpecifierProxy& operator*() const { return *_route; }
    tRouteSpecifierProxy* operator->() const { return _route; }
    bool operator==(const tSharedRoute&) const = default;

    // A route isn't a field of its record: tDeferredRoutingSettings streams its routes itself.
    void fields(tFields&) {}

private:
    explicit tSharedRoute(tRouteSpecifierProxy*);

    tRouteSpecifierProxy* _route = nullptr;
};

}
