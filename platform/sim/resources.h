// Which runtime holds which of a device's resources. A reset of the device frees them all, and those of its chassis
// that serve it alone.
#pragma once

#include "kvfwku/identifiers.h"
#include "sim/tDevice.h"

#include <optional>

namespace nSimulation
{

// Takes a resource for a runtime. deviceTaken when another runtime holds it, or for any index when none is left. The
// primitives of one runtime share what it holds, and all runtimes share the few resources that serve a whole chassis.
void takeResource(const tGeneralIdentifier&, const void* runtime, uint32_t primitiveID, tStatus2&);
// Frees all that the runtime holds.
void giveBackResources(const void* runtime);
// connectionLost50405 when a device is gone that the runtime holds something of. Whether the network has lost a chassis
// only a guard can tell (deviceGuards.h).
void checkDevicesOf(const void* runtime, tStatus2&);
// connectionLost50405 when a reset has freed something that the runtime held.
void checkResetsOf(const void* runtime, tStatus2&);
// Frees one resource before the rest. It must not be a shared one.
void giveBackResource(const tGeneralIdentifier&, uint32_t primitiveID);
// Frees a resource of the chassis because a module was reset. Whoever holds it has lost the module.
void loseResource(tDevice& chassis, std::string_view name, int32_t index, tDevice& module);
// Notes that a reset of the device has broken a route of the runtime, which may hold nothing else there.
void loseRoute(tDevice&, const void* runtime);

// The index that a primitive has got, which it needs to know when it asked for any. Empty while it doesn't hold the
// resource.
std::optional<int32_t> heldIndex(const tGeneralIdentifier&, uint32_t primitiveID);

// The index of a primitive that can use only those of a mask. If it asked for any, it gets the lowest of them that is
// free.
std::optional<int32_t> heldIndexAmong(const tGeneralIdentifier&, uint32_t primitiveID, uint32_t mask);
// The primitive that holds a resource. noRuntimePrimitiveID while nobody does.
uint32_t holderOf(tDevice&, std::string_view name, int32_t index);
// All primitives that hold a shared resource, whatever their runtime.
std::vector<uint32_t> holdersOf(tDevice&, std::string_view name, int32_t index);

// Lets several runtimes hold a resource, as those of the tasks on different lines of one module do.
void shareResource(tDevice&, std::string_view name, int32_t index);
// Tells how many resources of a kind a device has. Without this it has as many as are asked for.
void limitResources(tDevice&, const std::string& name, int32_t count);

}
