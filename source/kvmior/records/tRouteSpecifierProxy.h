// A route as data, until a route specifier can be made of it. For a route whose terminals have a "?" in their names
// that is only at run time: the expert and the supervisor that completes the route then share this object.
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
    void fields(tFields& f) { f(value, isSet); }

    T value{};
    bool isSet = false;
};

struct tRouteOptions
{
    static constexpr int32_t noAttribute = -1;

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

// What makes a compiled route and what takes it down; empty where it needs no command.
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

    // All of these count from the next compile on.
    void setSource(tWideView, tStatus2&);
    void setDestination(tWideView, tStatus2&);
    void setDestinations(std::span<const tCaseInsensitiveWString>, tStatus2&);
    tPendingValue<tGUID> defaultDevice;
    tRouteOptions options;

    // Puts the texts in place of the first "?" of the source and of each destination, and takes that back.
    void resolveWildcardTerminals(tWideView inSource, tWideView inDestinations, tStatus2&);
    void restoreWildcardTerminals(tStatus2&);

    // Makes the route specifier now, so that no supervisor has to.
    void createRouteSpecifier(nKVRTE220::iPrimitiveSettingsManager&, tStatus2&);
    // Null unless that was done.
    nKVRTE220::tRouteSpecifier* liveSpecifier() const { return _created ? _specifier.get() : nullptr; }

    // What an expert leaves for the supervisor to do.
    void requestCommit() { _commitRequested = true; }
    bool isCommitRequested() const { return _commitRequested; }

    // A route stays with the manager of its first compile, until it leaves it.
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

    struct tTerminal
    {
        // Only the current name travels.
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
    bool _created = false;
    bool _commitRequested = false;
    uint32_t _owners = 0;
};

// Owns a proxy together with its copies, which all belong to one task and its thread.
class tSharedRoute
{
public:
    // Empty after an error.
    static tSharedRoute create(tStatus2&);

    tSharedRoute() = default;
    tSharedRoute(const tSharedRoute& other) : tSharedRoute(other._route) {}
    tSharedRoute& operator=(tSharedRoute other);
    ~tSharedRoute();

    explicit operator bool() const { return _route != nullptr; }
    tRouteSpecifierProxy& operator*() const { return *_route; }
    tRouteSpecifierProxy* operator->() const { return _route; }
    bool operator==(const tSharedRoute&) const = default;

    // A record streams its routes itself.
    void fields(tFields&) {}

private:
    explicit tSharedRoute(tRouteSpecifierProxy*);

    tRouteSpecifierProxy* _route = nullptr;
};

}
