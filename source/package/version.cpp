/*
 * Compares the versions that a caller can use with the range from `oldestCompatible` to `current`.
 * The result goes into the caller's status code, and an error already there skips the comparison.
 * A mismatch that ends in an error is also reported through the diagnostics, with both ranges
 * written out.
 */
#include "package/version.h"

#include "kvdiagu/checks.h"
#include "kvdiagu/tStatus2.h"
#include "numbers/others.h"
#include "numbers/statuses.h"

#include <array>

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "objects/codegen/kvmrx/version";
constexpr tSSVersion current{versionWord::currentVersion};
constexpr tSSVersion oldestCompatible{versionWord::oldestCompatibleVersion};

// 0 when the two ranges overlap.
int32_t overlapCode(tSSVersion newest, tSSVersion oldest)
{
    // An inverted range has to be caught first, since the other tests look at one end each. Say
    // the installed range is 5 to 8: a caller's 2 to 4 finds it too new, 9 to 10 too old, and 3 to
    // 5 gives 0.
    if (newest < oldest) return statuses::versionRangeInverted;
    if (newest < oldestCompatible) return statuses::installedVersionTooNew;
    if (oldest > current) return statuses::installedVersionTooOld;
    return 0;
}

std::array<char, tSSVersion::textSize> textOf(tSSVersion version)
{
    std::array<char, tSSVersion::textSize> text;
    version.toString(text.data(), text.size());
    return text;
}

// The framework's checks decide whether a mismatch is logged.
void logMismatch(tSSVersion newest, tSSVersion oldest, int32_t code, const char* component)
{
    using namespace nKVDIAG100;
    constexpr char level[] = "warning";
    const tCheckSite site{KV_COMPONENT, {}, component ? 117u : 105u, sourceFile};
    if (!evalCheck(level, site)) return;
    notificationAction(level, site, "CHECK(pltStatusIsNonfatal(status))");
    continuationAction(level, site);

    tTrace& trace = tTrace::getInstance();
    trace.putPrefix(site, 105, 0);
    trace.putf("version check failed with status = %d. ", code);
    if (component)
        trace.putf("Component '%s'", component);
    else
        trace.putf("The calling component");
    // The temporary arrays from textOf last until this whole statement ends, so their pointers
    // hold during the call.
    trace.putf(" desires the range %s - %s however the installed range is %s - %s", textOf(oldest).data(),
               textOf(newest).data(), textOf(oldestCompatible).data(), textOf(current).data());
    trace.endl();
}

}

tSSVersion getCurrentVersion(int32_t&)
{
    return current;
}

tSSVersion getOldestCompatibleVersion(int32_t&)
{
    return oldestCompatible;
}

void compareVersion(const tSSVersion& newest, const tSSVersion& oldest, int32_t& code, const char* component)
{
    if (code < 0) return;
    if (const int32_t overlap = overlapCode(newest, oldest); statusReplaces(code, overlap)) code = overlap;
    // The code was not negative on entry, so an error here comes from this comparison.
    if (code < 0) logMismatch(newest, oldest, code, component);
}

}
