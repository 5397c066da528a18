// This file is linked last. So the package is attached after every class has registered, and detached before the
// first one goes.
#include "package/tPackageEntry.h"

namespace
{

struct tAttachment
{
    tAttachment() { entry.attachProcess(); }
    ~tAttachment() { entry.detachProcess(); }

    nKVMRX100::tPackageEntry entry{nKVMRX100::ssMain};
} attachment;

}
