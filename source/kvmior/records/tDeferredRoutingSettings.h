// Routes that can be completed only once the device has handed out a timing engine or a line, and the primitives to ask
// for it.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "kvmior/records/tRouteSpecifierProxy.h"

namespace nKVMRX100
{

// Copies share the routes, with each other and with the expert that keeps them up to date.
struct tDeferredRoutingSettings : tSettingsRecord<tDeferredRoutingSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\tDeferredRoutingSettings";
    static constexpr char supervisorName[] = "nKVMRX100::tUnknownDeferredRoutingResolverSupervisor";

    // A route that is in the list already isn't added again.
    void addRouteSpecifier(const tSharedRoute&, tStatus2&);
    // A device that is in the list already isn't added again.
    void addDevice(const tGUID&, tStatus2&);
    void removeRouteSpecifier(const tSharedRoute&, tStatus2&);
    // Forgets routes and devices.
    void clear(tStatus2&);

    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;

    uint32_t sourceDriverID = 0;      // This primitive knows what "?" stands for in a source.
    uint32_t destinationDriverID = 0; // This primitive knows what "?" stands for in a destination.
    tVector<tSharedRoute> routes;
    uint32_t sourceNameKind = 0;      // One of deferredRouteSource says what to ask for, 0 for nothing.
    uint32_t destinationNameKind = 0; // One of deferredRouteSource says what to ask for in destinations.
    uint32_t lineIndex = 0xFFFFFFFF;  // An engine's signal is exported on this line.
    uint32_t signalCode = 0;          // That signal is the sample clock (1), another one (2), or none (0).
    tVector<tGUID> devices;           // When one of these modules is pulled out, the routes end.
    void fields(tFields& f)
    {
        f(sourceDriverID, destinationDriverID, routes, sourceNameKind, destinationNameKind, lineIndex, signalCode,
          devices);
    }
};

}
