// The record of a compiled route.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVRTE220
{

inline constexpr char routingSupervisorClassName[] = "nKVRTE220::tRoutingSupervisor";

struct tRouteEnd
{
    tGUID device;
    tNarrowString localName;

    void fields(tFields& f) { f(device, localName); }
};

struct tRoutingSettings : tSettingsRecord<tRoutingSettings>
{
    static tClassKey<tRoutingSettings> ___classID;

    tRouteEnd source;
    tVector<tRouteEnd> destinations;
    uint32_t signalModifiers = 0;

    void fields(tFields& f) { f(source, destinations, signalModifiers); }
};

}
