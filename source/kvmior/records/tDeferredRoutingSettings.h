// Routes that can be completed only once the device has handed out an engine or a line, and whom to ask for it.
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

    // These two add nothing twice.
    void addRouteSpecifier(const tSharedRoute&, tStatus2&);
    void addDevice(const tGUID&, tStatus2&);

    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;

    uint32_t sourceDriverID = 0; // the primitive that knows what "?" stands for in a source
    uint32_t destinationDriverID = 0;
    tVector<tSharedRoute> routes;
    uint32_t sourceNameKind = 0; // deferredRouteSource: what to ask it for; 0 for nothing
    uint32_t destinationNameKind = 0;
    uint32_t lineIndex = 0xFFFFFFFF;
    uint32_t signalCode = 0;
    tVector<tGUID> devices; // modules whose removal ends the routes
    void fields(tFields& f)
    {
        f(sourceDriverID, destinationDriverID, routes, sourceNameKind, destinationNameKind, lineIndex, signalCode,
          devices);
    }
};

}
