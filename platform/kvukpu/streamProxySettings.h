// An output stream of the driver's side, as this process writes to it. It takes two records of one class: a dispatcher
// beside the primitive that has the stream, and a proxy here. They find each other by the name of the stream.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVUKPRL100
{

// The record for a device of this computer.
struct tUserKernelProxyPrimitiveSettings : tSettingsRecord<tUserKernelProxyPrimitiveSettings>
{
    static tClassKey<tUserKernelProxyPrimitiveSettings> ___classID;
    static constexpr char proxySupervisor[] = "nKVUKPRL100::tOutputStreamProxyPrimitiveSupervisor";
    static constexpr char dispatcherSupervisor[] = "nKVUKPRL100::tOutputStreamDispatcherPrimitiveSupervisor";

    // The primitive that has the stream. Only a dispatcher needs it.
    uint32_t targetID = noRuntimePrimitiveID;
    // The name by which dispatcher and proxy find each other.
    tNarrowString streamName;
    void fields(tFields& f) { f(targetID, streamName); }
};

}

namespace nKVSCL100
{

// The record for a device of another host.
struct tNetworkProxyPrimitiveSettings : tSettingsRecord<tNetworkProxyPrimitiveSettings>
{
    static tClassKey<tNetworkProxyPrimitiveSettings> ___classID;
    static constexpr char proxySupervisor[] = "nKVSCL100::tOutputStreamNetworkProxyPrimitiveSupervisor";
    static constexpr char dispatcherSupervisor[] = "nKVSCL100::tOutputStreamNetworkDispatcherPrimitiveSupervisor";

    // The primitive that has the stream. Only a dispatcher needs it.
    uint32_t targetID = noRuntimePrimitiveID;
    tNarrowString host;
    // How the samples cross the network.
    uint32_t transport = 0;
    tNarrowString streamName;
    void fields(tFields& f) { f(targetID, host, transport, streamName); }
};

}
