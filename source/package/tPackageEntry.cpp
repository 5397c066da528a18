/*
 * Passes load, unload and thread events to one handler and logs the process stages around those
 * calls. A negative code from the handler counts as failure, and zero or more as success. Two
 * flags remember which stages were entered, so the way out sends only the events that match them.
 */
#include "package/tPackageEntry.h"

#include "kvkiwano/format.h"
#include "numbers/others.h"
#include "os/tPlugIn.h"
#include "os/tSSVersion.h"

#include <utility>

namespace nKVMRX100
{
namespace
{

constexpr char buildText[] = "22.8.0f212 " __DATE__ " " __TIME__ " source/package";
constexpr uint32_t failureLevel = 10;

}

int32_t ssMain(tPackageEvent event)
{
    if (event != tPackageEvent::initialize) return 0;
    // Only a debugger sees these texts.
    char current[tSSVersion::textSize], oldestCompatible[tSSVersion::textSize];
    tSSVersion{versionWord::currentVersion}.toString(current, sizeof current);
    tSSVersion{versionWord::oldestCompatibleVersion}.toString(oldestCompatible, sizeof oldestCompatible);
    return 0;
}

bool tPackageEntry::attachProcess()
{
    _initialized = enterStage(tPackageEvent::initialize);
    // After a failed initialize, start is not sent and both flags stay false, so a later
    // detachProcess sends nothing.
    _started = _initialized && enterStage(tPackageEvent::start);
    return _started;
}

bool tPackageEntry::attachThread()
{
    const int32_t code = _handler(tPackageEvent::attachThread);
    if (code < 0) logFailure(".\\source\\package\\windows\\tmplW32:94 - ", "DLL_THREAD_ATTACH", code);
    return code >= 0;
}

void tPackageEntry::detachThread()
{
    _handler(tPackageEvent::detachThread);
}

void tPackageEntry::detachProcess()
{
    // Stages are left in reverse order. Each flag is cleared before its event is sent, so a second
    // call does nothing. When only start had failed, finalize is sent alone.
    if (std::exchange(_started, false)) leaveStage(tPackageEvent::stop);
    if (std::exchange(_initialized, false)) leaveStage(tPackageEvent::finalize);
}

bool tPackageEntry::enterStage(tPackageEvent event)
{
    log(event);
    const int32_t code = _handler(event);
    if (code >= 0) return true;
    // The log names the file that was loaded.
    const char* file = tPlugIn::fileOf(buildText);
    nKVKIWANO_1_0::formatNarrow(_moduleName, "%s", file ? file : "Unknown");
    logFailure(".\\source\\package\\windows\\tmplW32:84 - ", "DLL_PROCESS_ATTACH", code);
    return false;
}

void tPackageEntry::leaveStage(tPackageEvent event)
{
    // The handler's answer is dropped, because leaving goes on regardless. Logging follows the
    // call here, while enterStage logs first.
    _handler(event);
    log(event);
}

void tPackageEntry::log(tPackageEvent event) const
{
    pkgModulePackageEventLog(event, KV_COMPONENT ".dll", buildText, "ssMain", _handler);
}

void tPackageEntry::logFailure(const char* location, const char* reason, int32_t code) const
{
    _pltLogEvent("ssUser", location, failureLevel, "DllMain(%s) of %s failed with status %d\n", reason, _moduleName,
                 code);
}

}
