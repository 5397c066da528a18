// The class keys of the interfaces between a task and its experts.
#include "kvaqxfu/iAttributeRangeInitializer.h"
#include "kvaqxfu/iBridgeNullCalibration.h"
#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/iTaskFacade.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/lineAttributes.h"
#include "kvaqxfu/streamProviders.h"
#include "kvaqxfu/streams.h"
#include "kvaqxfu/taskStateObservers.h"

// Each interface only declares its ___classID as a static member, and such a member needs exactly
// one definition in the program. A new interface in these headers therefore needs a line here, and
// no second one elsewhere.
PLATFORM_CLASS_KEY(nKVCLB100::iBridgeNullCalibration);
// The names are qualified because the interfaces come from several namespaces and these lines
// stand outside them all.
PLATFORM_CLASS_KEY(nKVEXL200::iAttributeRangeInitializer);
PLATFORM_CLASS_KEY(nKVEXL200::iChannelExpert);
PLATFORM_CLASS_KEY(nKVEXL200::iChannelExpertMultiAttributeAccessor);
PLATFORM_CLASS_KEY(nKVEXL200::iAttributeTransaction);
PLATFORM_CLASS_KEY(nKVEXL200::iChannelExpertScaler);
PLATFORM_CLASS_KEY(nKVEXL200::iChannelTaskFacade);
PLATFORM_CLASS_KEY(nKVEXL200::iDeviceExpertAccessor);
// This interface derives from iDeviceExpertAccessor and passes its casts on to that base, so an
// expert can be asked for by either key.
PLATFORM_CLASS_KEY(nKVEXL200::iDeviceExpert);
PLATFORM_CLASS_KEY(nKVEXL200::iControlProviderExpert);
PLATFORM_CLASS_KEY(nKVEXL200::iTaskFacade);
PLATFORM_CLASS_KEY(nKVEXL200::iTimingExpert);
PLATFORM_CLASS_KEY(nKVEXL200::iSupportedSyncStrategies);
PLATFORM_CLASS_KEY(nKVEXL200::iWaitForValidTimestamp);
PLATFORM_CLASS_KEY(nKVEXL200::iWaitForNextSampleClockExpert);
PLATFORM_CLASS_KEY(nKVEXS200::iTerminalProviderExpert);
PLATFORM_CLASS_KEY(nKVEXS200::iInputProviderExpert);
PLATFORM_CLASS_KEY(nKVEXS200::iInputProviderExpert2);
PLATFORM_CLASS_KEY(nKVEXS200::iOutputProviderExpert);
PLATFORM_CLASS_KEY(nKVSCL100::iInputStream);
PLATFORM_CLASS_KEY(nKVSCL100::iBufferedInputStream);
PLATFORM_CLASS_KEY(nKVSCL100::iCrossEnvCopyBuffer);
PLATFORM_CLASS_KEY(nKVSCL100::iOutputStream);
PLATFORM_CLASS_KEY(nKVSCL100::iInputStreamPrimitiveSupervisor);
PLATFORM_CLASS_KEY(nKVSCL100::iOutputStreamPrimitiveSupervisor);
PLATFORM_CLASS_KEY(nKVSYN100::iTaskStateObserverRegistrar);
