// The records of a compiled route, and of an operation on terminals.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "kvrte2u/tRouteSpecifier.h"

namespace nKVRTE220
{

inline constexpr char routingSupervisorClassName[] = "nKVRTE220::tRoutingSupervisor";

// A terminal, by its device and its name there.
struct tRouteEnd
{
    tGUID device;
    tNarrowString localName;

    void fields(tFields& f) { f(device, localName); }
};

// The record of a compiled route.
struct tRoutingSettings : tSettingsRecord<tRoutingSettings>
{
    static tClassKey<tRoutingSettings> ___classID;

    tRouteEnd source;
    tVector<tRouteEnd> destinations;
    uint32_t signalModifiers = 0;
    tRoutePath path;

    void fields(tFields& f) { f(source, destinations, signalModifiers, path); }
};

}

namespace nKVRTE230
{

inline constexpr char terminalOperationSupervisorClassName[] = "nKVRTE230::tTerminalOperationSupervisor";

// The record of an operation on terminals.
struct tTerminalOperationSettings : tSettingsRecord<tTerminalOperationSettings>
{
    static tClassKey<tTerminalOperationSettings> ___classID;

    uint32_t whatToDo = 0;
    tVector<nKVRTE220::tRouteEnd> terminals;

    void fields(tFields& f) { f(whatToDo, terminals); }
};

}
