/*
 * Links one channel of a counter module to the chassis and brings its transfer settings together
 * with those of the task. setUp has to come first, as it fills the attribute map that the other
 * methods read from. mergeTransferAttributes is then called with the same task wishes for one
 * channel after another.
 */
#include "kvmiox/talsa/ctr/tKMODChassisCIChannelExpert.h"

#include "kvkiwano/statusGuards.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/reportPlaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisCIChannelExpert";

const tRegistration<tKMODChassisCIChannelExpert> registration{"nKVMEX100::tKMODChassisCIChannelExpert"};

}

tKMODChassisCIChannelExpert::tKMODChassisCIChannelExpert()
    : tChassisInputChannelExpert({attributes::ciRawSampleFormat, attributes::ciTransferMechanism,
                                  attributes::ciTransferCondition, attributes::ciUsbRequestSize,
                                  attributes::ciUsbRequestCount})
{}

void tKMODChassisCIChannelExpert::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                                        const nKVEXL200::tPhysicalChannelConfiguration& configuration,
                                        iChannelExpert* parent, tStatus2& status)
{
    _setUp(context, hashes::tKMODChassisCIChannelExpertAttributeHash{}, name, configuration, parent, status);
    // Added before the product installer runs, so that the installer finds it in the map.
    _attributes.addAttribute(_fixedFlag, status);
    runProductInstaller(tableColumn::ciChannel, *context.product, _attributes, status);
    _heedRemoteChassis(status);
}

bool tKMODChassisCIChannelExpert::isStatusChannel() const
{
    return _physicalName == internalChannelNames::counterStatus;
}

bool tKMODChassisCIChannelExpert::hasWideSamples(tStatus2& status)
{
    return _rawFormat.getValue(status) == rawSampleFormat::wide64;
}

void tKMODChassisCIChannelExpert::mergeTransferAttributes(tTransferWishes& task, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    // Leaves before the wishes are touched, so a channel that takes no part can neither set the
    // task's values nor clash with them.
    if (_takesPart.getValue(status) == 0) return _ignoreSyncLoss(status);

    const auto agree = [&](auto& attribute, auto& common, uint32_t line) {
        // While task.hasValues is false, the channel supplies the value. If the first channel has
        // a request count of 4 and the next one 8, the second ends in channelsDiffer, with the
        // line number telling which attribute it was.
        withPlaces(status, sourceFile, {{statuses::channelsDiffer, line}},
                   [&] { _agree(attribute, common, !task.hasValues, status); });
    };
    agree(mechanism, task.mechanism, 359);
    agree(condition, task.condition, 375);
    agree(usbRequestSize, task.usbRequestSize, 399);
    agree(usbRequestCount, task.usbRequestCount, 409);
    // Comes after all four comparisons, because each of them reads task.hasValues and they have to
    // see the same answer.
    _noteWishes(task);
}

}
