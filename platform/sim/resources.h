// Which runtime holds which of a device's resources. A reset of the device frees them all.
#pragma once

#include "kvfwku/identifiers.h"
#include "sim/tDevice.h"

#include <optional>

namespace nSimulation
{

// deviceTaken when another runtime holds it, or for any index when none is left. The primitives of one runtime share
// what it holds, and all runtimes share the few resources that serve a whole chassis.
void takeResource(const tGeneralIdentifier&, const void* runtime, uint32_t primitiveID, tStatus2&);
void giveBackResources(const void* runtime);
// connectionLost50405 when a device is gone that the runtime holds something of. Whether the network has lost a chassis
// only a guard can tell (deviceGuards.h).
void checkDevicesOf(const void* runtime, tStatus2&);
// Ahead of the rest. Only for one that isn't shared.
void giveBackResource(const tGeneralIdentifier&, uint32_t primitiveID);

// How a primitive that asked for any index learns which it got. Empty while it doesn't hold the resource.
std::optional<int32_t> heldIndex(const tGeneralIdentifier&, uint32_t primitiveID);

// For a primitive that can use only the indexes of a mask: one that asked for any gets the lowest of them that is free.
std::optional<int32_t> heldIndexAmong(const tGeneralIdentifier&, uint32_t primitiveID, uint32_t mask);
// noRuntimePrimitiveID while nobody holds it.
uint32_t holderOf(tDevice&, std::string_view name, int32_t index);
// Of one that is shared: all of them, whatever their runtime.
std::vector<uint32_t> holdersOf(tDevice&, std::string_view name, int32_t index);

// Lets several runtimes hold it, as those of the tasks on different lines of one module do.
void shareResource(tDevice&, std::string_view name, int32_t index);
// Without this a device has as many of a kind as are asked for.
void limitResources(tDevice&, const std::string& name, int32_t count);

}
