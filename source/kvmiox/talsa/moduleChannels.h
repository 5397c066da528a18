// The channels of a module by name, and how they and the chassis's own stand to each other. A name that belongs to no
// channel is physicalChannelNotFound.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// The counters that the module offers in this chassis: its own, or those that a digital module borrows from the
// chassis.
nKVMRX100::tChannelList countersOf(const nKVMRX100::tProductDescriptor& module,
                                   const nKVMRX100::tProductDescriptor& chassis);
// The lines of a digital port. In the block they follow their port.
nKVMRX100::tChannelList linesOfPort(const nKVMRX100::tChannelCapsBlock&, const nKVMRX100::tChannelCaps& port);

// Finds a channel of any type by the name that the module has for it.
const nKVMRX100::tChannelCaps* findChannelRecord(const nKVMRX100::tProductDescriptor& module,
                                                 const nKVMRX100::tProductDescriptor& chassis, tWideView name,
                                                 tStatus2&);
// Finds a port or line. "line3" and "PFI3" also name a line: the fourth of all.
const nKVMRX100::tChannelCaps* findDigitalChannelRecord(const nKVMRX100::tProductDescriptor&, tWideView name,
                                                        tStatus2&);

// Finds the line of a module behind a line of the chassis: "_slot3/port0/line5" is "port0/line5" in the physical slot
// 2.
void mapChassisLineToModuleLine(const nKVMRX100::tProductDescriptor& chassis, tWideView chassisLine,
                                tCaseInsensitiveWString& moduleLine, uint32_t& slotIndex, tStatus2&);

// The place that errors about the channels of modules tell.
inline constexpr char mapperSourceFile[] = "source\\kvmiox\\talsa\\tKMODCartridgePhysicalChannelMapper";

}
