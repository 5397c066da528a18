/*
 * Looks up a counter input's pins in the capability record of the module's connector, and offers
 * them as read-only texts. A call of configure first registers the texts and empties them, then
 * finds the connector by the product's ID, and last fills in what the terminal's trailing number
 * leads to. The map serves nothing before that call. The accessory's text stays empty.
 */
#include "kvmiox/ctr/tCIWiringSubExpert.h"

#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/tExpertContext.h"

using namespace attributes;
using nKVMRX100::tConnectorTerminal;

namespace nKVMEX100
{
namespace
{

using tCIWiringSubExpertAttributeHash =
    tAttributeHashOf<wiringLabel, wiringConnectorName, wiringNegativeInput, wiringPositiveInput, bridgeAccessoryName>;

// The module has so many lines, each with two pins. The connector's terminals are found by key: the first pin of a line
// has the line's number, and the second comes after those of all lines.
constexpr uint32_t lines = 8;

}

bool tCIWiringSubExpert::isOfWiring(uint32_t id)
{
    // The hash has the IDs that configure puts into the map, so a change to one needs the same
    // change to the other.
    const tAttributeHash own = tCIWiringSubExpertAttributeHash{};
    return own.indexOf(id) != tAttributeHash::notServed || id == wiringPositiveVoltageExcitation ||
           id == wiringNegativeVoltageExcitation || id == wiringPositiveExternalExcitation ||
           id == wiringNegativeExternalExcitation;
}

void tCIWiringSubExpert::configure(const tExpertContext& context, tWideView terminal, tStatus2& status)
{
    const nKVMRX100::tKMODCartridgeCaps& caps = *context.product->moduleCaps;
    const uint32_t productID = nKVMRX100::getDVHAttributeU32(context.configuration, storeProperty::productID, status);
    const nKVMRX100::tConnectorCaps* connector =
        caps.connectorOf(findCapabilityRecord(caps, static_cast<uint16_t>(productID)));
    if (!connector) report(status, statuses::noConnectorRecord, "source\\kvmiox\\ctr\\tCIWiringSubExpert", 110);
    _map.initialize(context.task, tCIWiringSubExpertAttributeHash{}, status);
    for (tTextAttribute* attribute : {&_accessory, &_input, &_pairedInput, &_label, &_connector})
    {
        _map.addAttribute(*attribute, status);
        attribute->setAllValues({}, status);
        attribute->readOnly = true;
    }
    // Without a connector record the pointer is null, so this return has to come before its first
    // use. The texts are registered by now, and stay empty.
    if (status.isError()) return;

    tCaseInsensitiveWString connectorName;
    nKVMRX100::convertMultiByteToWide(connector->name, connectorName, status);
    _connector.setValueIfChanged(connectorName, status);

    const uint32_t line = parseTrailingNumber(terminal, status);
    // A terminal beyond the eight lines is no error: it has a connector name, but no pins or
    // label.
    if (line >= lines) return;
    const tConnectorTerminal* own = findSortedCapsEntry(connector->terminals, static_cast<int32_t>(line));
    const tConnectorTerminal* paired = findSortedCapsEntry(connector->terminals, static_cast<int32_t>(line + lines));
    _input.setValueIfChanged(pinOf(own), status);
    _pairedInput.setValueIfChanged(pinOf(paired), status);
    if (own || paired) _label.setValueIfChanged(tCaseInsensitiveWString((own ? own : paired)->label.view()), status);
}

}
