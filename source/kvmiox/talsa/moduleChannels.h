// The channels of a module by name, and how they and the chassis's own stand to each other. A name that belongs to no
// channel is physicalChannelNotFound.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// Those that the module offers in this chassis: its own, or those that it borrows.
nKVMRX100::tChannelList countersOf(const nKVMRX100::tProductDescriptor& module,
                                   const nKVMRX100::tProductDescriptor& chassis);
nKVMRX100::tChannelList linesOfPort(const nKVMRX100::tChannelCapsBlock&, const nKVMRX100::tChannelCaps& port);

const nKVMRX100::tChannelCaps* findChannelRecord(const nKVMRX100::tProductDescriptor& module,
                                                 const nKVMRX100::tProductDescriptor& chassis, tWideView name,
                                                 tStatus2&);
// Also "line3" and "PFI3", for the fourth of all lines.
const nKVMRX100::tChannelCaps* findDigitalChannelRecord(const nKVMRX100::tProductDescriptor&, tWideView name,
                                                        tStatus2&);

// "_slot3/port0/line5" is "port0/line5" in the physical slot 2.
void mapChassisLineToModuleLine(const nKVMRX100::tProductDescriptor& chassis, tWideView chassisLine,
                                tCaseInsensitiveWString& moduleLine, uint32_t& slotIndex, tStatus2&);

inline constexpr char mapperSourceFile[] = "source\\kvmiox\\talsa\\tKMODCartridgePhysicalChannelMapper";

}
