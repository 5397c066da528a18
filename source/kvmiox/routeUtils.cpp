/*
 * Classifies the terminals that a task names and rewrites timebase names for the fast paths. The
 * timebase functions split a full name into its owner and its local part, look up the owner's
 * product, and decide from the module's capabilities and its chassis whether the name has to
 * change. They edit the caller's strings in place, through one function that leaves a name with
 * the suffix as it is. tTerminalPath does a smaller job for channel names and only holds views
 * into its text.
 */
#include "kvmiox/routeUtils.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/attributes.h"

using namespace nKVMRX100;
using namespace nKVMEX100::terminalNames;

namespace nKVMEX100
{
namespace
{

// In a module that exports its oversample timebase, the terminals of the two fixed rates are on a fast path already.
bool needsFastPath(tWideView localName, const tKMODCartridgeCaps& module)
{
    // These four count whatever the module exports. The other two depend on its timebaseExport.
    if (isOneOf(localName, {aiTimebase, aiTimebaseHF, aoTimebase, aoTimebaseHF})) return true;
    return isOneOf(localName, {timebase12M8Hz, timebase13M1072Hz}) && module.timebaseExport == 0;
}

}

bool isOneOf(tWideView name, std::initializer_list<tWideView> names)
{
    return std::ranges::find(names, name) != names.end();
}

// The answer points into the caller's list, which therefore has to outlive it.
const tReferenceClock* clockNamed(std::span<const tReferenceClock> clocks, tWideView name)
{
    const auto found = std::ranges::find_if(clocks, [&](const tReferenceClock& clock) { return name == clock.name; });
    return found == clocks.end() ? nullptr : &*found;
}

const tReferenceClock* clockOfRate(std::span<const tReferenceClock> clocks, double rate)
{
    // The tolerance lets a computed rate that differs in its last digits still find its clock.
    const auto found =
        std::ranges::find_if(clocks, [&](const tReferenceClock& clock) { return tTolerantDouble{clock.rate} == rate; });
    return found == clocks.end() ? nullptr : &*found;
}

bool isMasterTimebaseName(tWideView localName)
{
    return clockNamed(masterTimebases, localName) != nullptr;
}

void takeHighFrequencyPath(tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!status.isError() && !name.endsWith(highFrequency)) name.append(highFrequency);
    checkAllocation(name, status);
}

void adjustTimebaseTerminal(tCaseInsensitiveWString& source, tCaseInsensitiveWString& destination,
                            const tExpertContext& context, bool isShared, tStatus2& status)
{
    // This is the tail of the source, so everything that depends on it is worked out before the
    // source is rewritten below.
    const tWideView local = localPartOf(source, status);
    if (status.isError()) return;
    tGUID owner;
    tNarrowString unused;
    context.terminals->splitTerminalNameForDevice(source, context.chassis, owner, unused, status);
    const uint32_t productID = context.hardware->getDeviceConfiguration().getProductNumber(owner, status);
    const tProductDescriptor* product = getProductDescriptorByID(productID, status);
    if (!product) return;

    const tKMODCartridgeCaps* module = product->moduleCaps;
    const bool isMaster = isMasterTimebaseName(local);
    // A device that is neither a module nor this chassis can only offer a master timebase.
    if (!module && owner != context.chassis && !isMaster)
        report(status, statuses::valueOutOfRange)
            .attribute(reportItem::firstAttributeID, attributes::sampleClockTimebaseSource)
            .item(reportItem::attributeValue, source.view());
    // For a source that isn't on a module this is false, and no chassis is looked up.
    const bool isElsewhere = module && context.hardware->getKMODConfiguration().getKMODChassisGUIDFromKMODModule(
                                           owner, status) != context.chassis;
    if (status.isError()) return;

    const bool movesSource = module && (isElsewhere || isShared) && needsFastPath(local, *module);
    // From another chassis, the local part gives way to a common name: "/mod1/" with any name that
    // needsFastPath accepts ends up as "/mod1/OversampleHF". A timebase that is merely shared
    // within this chassis keeps its own name and gets the suffix.
    if (movesSource && isElsewhere) source.replace(source.size() - local.size(), local.size(), u"Oversample");
    if (movesSource) takeHighFrequencyPath(source, status);
    // A master timebase moves the destination even where the source keeps its name.
    if (movesSource || isMaster) takeHighFrequencyPath(destination, status);
}

tOutputTimebaseSource::tOutputTimebaseSource(tCaseInsensitiveWString& itsName, const tExpertContext& context,
                                             tStatus2& status)
    : name(itsName)
{
    const tWideView local = localPartOf(name, status);
    tGUID owner;
    tNarrowString unused;
    context.terminals->splitTerminalName(name, owner, unused, status);
    const uint32_t productID = context.hardware->getDeviceConfiguration().getProductNumber(owner, status);
    const tProductDescriptor* product = getProductDescriptorByID(productID, status);
    // Without a product all three flags stay false.
    if (!product) return;

    const tKMODCartridgeCaps* module = product->moduleCaps;
    // The module's GUID is replaced by that of its chassis, so that the comparison below sets
    // chassis against chassis.
    if (module) owner = context.hardware->getKMODConfiguration().getKMODChassisGUIDFromKMODModule(owner, status);
    isOfModule = module != nullptr;
    isInOtherChassis = owner != context.chassis;
    // Besides names with the suffix, two kinds need no move: the fixed rates of a module that
    // exports its timebase, and the master timebases of a device that isn't a module.
    isFastAlready = local.endsWith(highFrequency) ||
                    (module ? module->timebaseExport != 0 && isOneOf(local, {timebase12M8Hz, timebase13M1072Hz})
                            : isMasterTimebaseName(local));
}

void tOutputTimebaseSource::moveToFastPath(tStatus2& status)
{
    const tWideView local = localPartOf(name, status);
    if (status.isError() || isFastAlready) return;
    // The module's timebase13M1072Hz isn't in this list, so it keeps its local name and only gets
    // the suffix.
    if (isOfModule && isOneOf(local, {aiTimebase, aoTimebase, timebase12M8Hz}))
        name.replace(name.size() - local.size(), local.size(), u"Oversample");
    takeHighFrequencyPath(name, status);
}

bool isFilterableUserTerminal(tWideView name, const tExpertContext& context, tStatus2& status)
{
    if (!checkAllocation(name, status)) return false;
    tGUID owner;
    tNarrowString local;
    context.terminals->splitTerminalNameForDevice(name, context.device, owner, local, status);
    const uint32_t line = context.terminals->getTerminalLine(owner, local, status);
    return context.terminals->isTerminalInGroup(owner, line, terminalGroups::filterableUserTerminal, status);
}

tTerminalPath::tTerminalPath(tWideView text) : name(text)
{
    // Only the first slash divides the text: "mod1/ai0" gives the device "mod1" and the name
    // "ai0". Without a slash the device stays empty, which isOnDevice takes as a match.
    const size_t slash = text.find(u"/");
    if (slash == tWideView::npos) return;
    device = text.substr(0, slash);
    name = text.substr(slash + 1);
}

bool tTerminalPath::isChannelOf(const tProductDescriptor& product, tStatus2& status) const
{
    const tChannelCapsBlock* caps = product.channelCaps;
    if (!checkAllocation(name, status) || !caps) return false;
    for (const tChannelList list :
         {caps->analogInput, caps->internalInput, caps->analogOutput, caps->digital, caps->counter})
        if (std::ranges::any_of(list, [&](const tChannelCaps& channel) { return name == channel.name; })) return true;
    return false;
}

bool tTerminalPath::isOnDevice(const tGUID& wanted, const nKVRTE220::iTerminalUtilities& terminals,
                               tStatus2& status) const
{
    if (status.isError() || !device) return !status.isError();
    // The split needs a full name, so "mod1/ai0" is first turned into "/mod1/ai0".
    const auto full = tCaseInsensitiveWString::joined({u"/", *device, u"/", name});
    tGUID owner;
    tNarrowString local;
    if (checkAllocation(full, status)) terminals.splitTerminalNameForDevice(full, wanted, owner, local, status);
    return !status.isError() && owner == wanted;
}

tCaseInsensitiveWString tTerminalPath::onDevice(const tGUID& wanted, const nKVRTE220::iTerminalUtilities& terminals,
                                                tStatus2& status) const
{
    tCaseInsensitiveWString full;
    if (checkAllocation(name, status)) terminals.qualifyTerminalName(name, wanted, full, status);
    // Qualifying puts a slash in front, which the form "mod1/ai0" doesn't have.
    full.erase(0, 1);
    return full;
}

}
