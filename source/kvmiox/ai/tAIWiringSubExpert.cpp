/*
 * Works out, for one channel, the names of the connector's terminals and keeps them as text
 * attributes in a map of its own. After initialization, building picks one of four ways by the
 * connector's name and the module's capabilities, and each writes the names it can find. On
 * ordinary connectors, the channel's codes first become keys, which are then looked up among the
 * connector's terminals. A name that nothing writes stays empty. Names should be built before an
 * attribute is handed out, because handing one out doesn't check for that.
 */
#include "kvmiox/ai/tAIWiringSubExpert.h"

#include "kvkiwano/codeOf.h"
#include "kvkiwano/format.h"
#include "kvmiop/tKFPXQ158Enums.h"
#include "kvmiop/tKFPXQ159Enums.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiorlp/terminalKeys.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

// Keys are filled in by position, so the order of these fields matters to the code that makes
// them. A negative key of -1 may also come straight from the scanlist codes, where it likewise
// means that there is no terminal.
struct tAIWiringSubExpert::tKeys
{
    static constexpr int32_t none = -1;

    int32_t positive = none;
    int32_t negative = none;
    int32_t positiveExcitation = none;
    int32_t negativeExcitation = none;
    int32_t fifth = none;
};

namespace
{

namespace bridges = values::bridgeConfiguration;
namespace gages = values::strainGageBridgeType;
namespace offset = terminalOffset;

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIWiringSubExpert";
constexpr std::string_view q177Connector = "KV-Q177", dSubConnector = "37PinDSub";

// The keys of excitation terminals have room for so many channels.
constexpr int32_t channelsWithExcitation = 20;

// On the Q159, the range tells what a channel measures, and so which of its terminals are wired. Each number is the
// distance of a terminal's key from that of the channel.
struct tQ159Wiring
{
    // No index may stand in two rows, because the search stops at the first row that contains it.
    tShortList<int32_t, 6> rangeIndices;
    int32_t positive, negative, positiveExcitation, negativeExcitation;
};

// The same terminal changes its role between rows: the one at offset::negative is the negative
// input in the first two rows and the negative excitation in the others, where a negative input,
// if there is one, is on the sense terminal. An index in no row, such as 3 or 18, means that no
// terminals are named.
constexpr tQ159Wiring q159Wirings[] = {
    {{0, 1, 2, 4, 10}, offset::input, offset::negative, offset::none, offset::none},
    {{5}, offset::excitation, offset::negative, offset::none, offset::none},
    {{6, 7, 11, 12, 19, 20}, offset::input, offset::sense, offset::excitation, offset::negative},
    {{8, 9, 15, 16}, offset::none, offset::none, offset::excitation, offset::negative},
    {{13, 14}, offset::none, offset::sense, offset::excitation, offset::negative},
    {{17}, offset::input, offset::none, offset::excitation, offset::negative}};

// A configuration that is missing from this table or the next gives an empty accessory name.
constexpr std::pair<int32_t, const char16_t*> gageAccessories[] = {
    {gages::fullBridge2, u"Strain Gage Full Bridge 2 NoSC"},
    {gages::fullBridge3, u"Strain Gage Full Bridge 3 NoSC"},
    {gages::halfBridge1, u"Strain Gage Half Bridge 1 NoSC"},
    {gages::halfBridge2, u"Strain Gage Half Bridge 2 NoSC"},
    {gages::quarterBridge1, u"Strain Gage Quarter Bridge 1 NoQBC"},
    {gages::quarterBridge2, u"Strain Gage Quarter Bridge 2 NoSC"}};
constexpr std::pair<int32_t, const char16_t*> bridgeAccessories[] = {{bridges::fullBridge, u"Full Bridge NoSC"},
                                                                     {bridges::halfBridge, u"Half Bridge NoSC"},
                                                                     {bridges::quarterBridge, u"Quarter Bridge NoQBC"}};

void name(tTextAttribute& attribute, tWideView text, tStatus2& status)
{
    attribute.setValueIfChanged(tCaseInsensitiveWString(text), status);
}

template <class... Numbers> tCaseInsensitiveWString formatted(const char* format, Numbers... numbers)
{
    // The longest text made here is "CHn/n" with two numbers. Even with two 32-bit numbers of 11
    // characters each, it takes 26 with the terminating zero. A longer format needs this size
    // checked again.
    char16_t text[64];
    nKVKIWANO_1_0::formatWide(text, format, numbers...);
    return text;
}

int32_t desired(const tWiredChannel& channel, uint32_t id, tStatus2& status)
{
    return desiredValueOfAttribute<int32_t>(channel.attributes, id, status);
}

bool isExcitedExternally(const tWiredChannel& channel, tStatus2& status)
{
    return valueOfAttribute<int32_t>(channel.attributes, attributes::excitationSource, status) ==
           values::excitationSource::external;
}

bool hasExternalPins(const tModuleAICaps& ai)
{
    return ai.excitation && ai.excitation->externalPins;
}

// True for a three-wire resistance on a module that sends the excitation through the third wire.
// Both keysOf and nameInputPins ask this, and they have to get the same answer, since the first
// moves the positive key and the second makes up for it.
bool isExcitedThroughThirdWire(const tModuleAICaps& ai, const tWiredChannel& channel, tStatus2& status)
{
    return ai.resistance && ai.resistance->thirdWireIsExcitation &&
           desired(channel, attributes::resistanceConfiguration, status) == 3;
}

const tQ159Wiring* q159WiringOf(const tWiredChannel& channel, tStatus2& status)
{
    const auto wires = static_cast<uint32_t>(desired(channel, attributes::resistanceConfiguration, status));
    // An error from the search for the range goes no further than this, as the range may still be
    // null while the channel isn't verified. The caller sees only that no wiring was found. An
    // error in reading the number of wires does reach the caller's status.
    tStatus2 dropped;
    const int32_t index =
        tKFPXQ159Enums::getRangeIndex(channel.bridgeCode, channel.range, wires, channel.measurement.typeIndex, dropped);
    for (const tQ159Wiring& wiring : q159Wirings)
        if (wiring.rangeIndices.contains(index)) return &wiring;
    return nullptr;
}

const char16_t* bridgeAccessoryOf(const tWiredChannel& channel, tStatus2& status)
{
    // Strain is tested before the list of bridge types, since its configuration is kept in another
    // attribute with a table of its own.
    if (channel.measurement.typeIndex == usagePosition::strain)
        return codeOf(gageAccessories, desired(channel, attributes::strainGageBridgeType, status), u"");
    if (usageTypeLists::bridge.contains(static_cast<uint8_t>(channel.measurement.typeIndex)))
        return codeOf(bridgeAccessories, desired(channel, attributes::bridgeConfiguration, status), u"");
    return u"";
}

}

bool tAIWiringSubExpert::serves(uint32_t id)
{
    // An ID that isn't in the hash gets an index that is not below the count. This needs no
    // object, so it can be asked before one is made.
    const tAttributeHash hash = hashes::tAIWiringSubExpertAttributeHash{};
    return hash.indexOf(id) < hash.count();
}

void tAIWiringSubExpert::initialize(const tExpertContext& context, tStatus2& status)
{
    _context = &context;
    // The connector may be null. Then every wiring attribute counts as unavailable, and building
    // reports an error.
    _connector = getConnector(context.configuration, *context.product, status);

    // The map has to know its hash before attributes are added to it.
    _map.initialize(context.task, hashes::tAIWiringSubExpertAttributeHash{}, status);
    for (tTextAttribute* attribute :
         {&_bridgeAccessory, &_positiveInput, &_negativeInput, &_label, &_accessory, &_positiveVoltage,
          &_positiveExternal, &_negativeVoltage, &_negativeExternal, &_fifth, &_positiveCurrent, &_negativeCurrent})
    {
        _map.addAttribute(*attribute, status);
        // The builders write only the names that they find, so this empty text is what the user
        // reads for all other wires.
        attribute->setAllValues({}, status);
        attribute->readOnly = true;
    }
}

iAttribute* tAIWiringSubExpert::getWiringAttribute(uint32_t id, tStatus2& status)
{
    // Null also comes back when the status already holds an error, so a caller has to look at the
    // status to tell this from a terminal that the connector can't have.
    return !status.isError() && _isAvailable(id) ? _map.getAttributePtr(id, status) : nullptr;
}

bool tAIWiringSubExpert::_isAvailable(uint32_t id) const
{
    if (!_connector) return false;
    const tModuleAICaps& ai = *_context->product->aiCaps.module;
    const std::string_view connector = _connector->name;
    // The fifth wire needs a module that measures bridges and doesn't complete quarter bridges by
    // software.
    if (id == _fifth.getID()) return ai.bridge && !ai.bridge->softwareQuarterCompletion;
    // External excitation has terminals on the Q177 connector, or on a D-Sub connector if the
    // module has pins for it. The D-Sub name may be just a part of the connector's name here.
    if (id == _positiveExternal.getID() || id == _negativeExternal.getID())
        return connector == q177Connector || (hasExternalPins(ai) && connector.find(dSubConnector) != connector.npos);
    return true;
}

void tAIWiringSubExpert::buildTerminalNames(const tWiredChannel& channel, tStatus2& status)
{
    // Reporting doesn't leave the method. The check of the status below does, and it has to stay
    // ahead of the first use of the connector.
    if (!_connector) report(status, statuses::noConnectorRecord, sourceFile, 162);
    if (status.isError()) return;

    const std::string_view connector = _connector->name;
    // The order counts: the Q177 connector is recognized by name before the module is asked for
    // accessories, and what no test catches is treated as an ordinary connector with pins.
    if (connector == q177Connector)
        buildForQ177(channel, status);
    else if (_context->product->aiCaps.module->accessoryPerChannel)
        buildForAccessory(channel, status);
    else if (connector == "DoubleRingLug")
        buildForRingLugs(channel, status);
    else
        buildForPins(channel, status);
    // After an error the object remains unbuilt, so that a caller who asks isBuilt() can try
    // again.
    _isBuilt = !status.isError();
}

// On this connector each channel has a socket of its own, so the names begin with the channel: "CH2/3".
void tAIWiringSubExpert::buildForQ177(const tWiredChannel& channel, tStatus2& status)
{
    const int32_t number = channel.codes.physicalChannel;
    // A key without a terminal leaves the attribute as it was, which is empty on the first build.
    const auto namePin = [&](tTextAttribute& attribute, int32_t key) {
        if (const tConnectorTerminal* terminal = findSortedCapsEntry(_connector->terminals, key))
            name(attribute, formatted("CH%d/%d", number, terminal->pin), status);
    };

    // If the connector has no terminal for the channel, nothing but the external excitation is
    // named below.
    const tConnectorTerminal* own = findSortedCapsEntry(_connector->terminals, number);
    if (own) name(_label, own->label.view(), status);
    if (own && valueOfAttribute<int32_t>(channel.attributes, attributes::bridgeConfiguration, status) ==
                   bridges::quarterBridge)
    {
        // A quarter bridge is named by function and not by pin: channel 2 gets "CH2/IN+",
        // "CH2/QTR" and "CH2/EX+". It gets no negative input or negative excitation.
        name(_positiveInput, formatted("CH%d/IN+", number), status);
        name(_fifth, formatted("CH%d/QTR", number), status);
        name(_positiveVoltage, formatted("CH%d/EX+", number), status);
        name(_accessory, u"KV-Q177_qtr", status);
    }
    else if (own)
    {
        namePin(_positiveInput, number);
        namePin(_negativeInput, channel.codes.terminalCode);
        // From channel 20 on, no excitation key is formed, so both excitation names stay empty.
        if (number < channelsWithExcitation)
        {
            namePin(_positiveVoltage, number + offset::excitation);
            namePin(_negativeVoltage, number + offset::excitationReturn);
        }
    }

    // These two names are written in either case, with an empty text if the excitation is
    // internal.
    const bool isExternal = isExcitedExternally(channel, status);
    name(_positiveExternal, isExternal ? u"EX+" : u"", status);
    name(_negativeExternal, isExternal ? u"EX-" : u"", status);
}

// The exchangeable accessory decides which terminals there are, and what is printed on them.
void tAIWiringSubExpert::buildForAccessory(const tWiredChannel& channel, tStatus2& status)
{
    const auto excitation = valueOfAttribute<double>(channel.attributes, attributes::excitationValue, status);
    // Only the label comes from the connector's terminals. If the channel has none there, the
    // other names are still made from the accessory.
    if (const tConnectorTerminal* own = findSortedCapsEntry(_connector->terminals, channel.codes.physicalChannel))
        name(_label, own->label.view(), status);

    tKFPXQ158Enums::tTerminalLabels labels;
    // The accessory alone isn't enough: the range and the excitation are passed along too, so the
    // names belong to the settings at the time of building.
    tKFPXQ158Enums::getTerminalLabels(channel.measurement.accessory, channel.range, excitation, labels, status);
    if (const tAccessory* row =
            findAccessoryTableRow(channel.measurement.accessory, _context->product, _connector, status))
        name(_accessory, row->name, status);

    name(_positiveInput, labels.positiveInput, status);
    name(_negativeInput, labels.negativeInput, status);
    name(_positiveVoltage, labels.positiveExcitation, status);
    name(_negativeVoltage, labels.negativeExcitation, status);
    name(_fifth, labels.fifth, status);
}

void tAIWiringSubExpert::buildForRingLugs(const tWiredChannel& channel, tStatus2& status)
{
    // The lug is named by the pin in the connector's record, and not by the attribute that
    // receives it: pin 0 gives "AI+" and pin 1 gives "AI-". With another pin, the error keeps the
    // names from counting as built. A key without a terminal, as for a grounded input, leaves the
    // name empty.
    const auto nameLug = [&](tTextAttribute& attribute, int32_t key) {
        const tConnectorTerminal* terminal = findSortedCapsEntry(_connector->terminals, key);
        if (!terminal) return;
        if (terminal->pin != 0 && terminal->pin != 1) report(status, statuses::unknownValue);
        name(attribute, terminal->pin == 0 ? u"AI+" : u"AI-", status);
    };
    nameLug(_positiveInput, channel.codes.physicalChannel);
    nameLug(_negativeInput, channel.codes.terminalCode);
}

void tAIWiringSubExpert::buildForPins(const tWiredChannel& channel, tStatus2& status)
{
    // A connector may have no list of terminals. The pins for external excitation are still named
    // then, because they don't come from that list.
    if (!_connector->terminals.empty())
    {
        // On universal modules this also sets the name of the bridge accessory, so it does more
        // than answer keys.
        const tKeys keys = keysOf(channel, status);
        // The search answers null for a key that isn't there, and pinOf is given this as it is. It
        // therefore has to accept null.
        const auto pin = [&](int32_t key) { return pinOf(findSortedCapsEntry(_connector->terminals, key)); };
        const bool feedsVoltage = desired(channel, attributes::excitationVoltageOrCurrent, status) ==
                                  values::excitationVoltageOrCurrent::voltage;
        nameInputPins(keys, channel, status);
        // Only the pair that fits the kind of excitation is written; the other pair keeps its
        // empty names.
        name(feedsVoltage ? _positiveVoltage : _positiveCurrent, pin(keys.positiveExcitation), status);
        name(feedsVoltage ? _negativeVoltage : _negativeCurrent, pin(keys.negativeExcitation), status);
        name(_fifth, pin(keys.fifth), status);
    }
    if (isExcitedExternally(channel, status) && _connector->name == dSubConnector &&
        hasExternalPins(*_context->product->aiCaps.module))
    {
        name(_positiveExternal, u"10", status);
        name(_negativeExternal, u"29", status);
    }
}

// Answers which terminals a channel uses on an ordinary connector.
auto tAIWiringSubExpert::keysOf(const tWiredChannel& channel, tStatus2& status) -> tKeys
{
    const tModuleAICaps& ai = *_context->product->aiCaps.module;
    const int32_t number = channel.codes.physicalChannel;
    // A distance of "none" has to be caught before the addition. Otherwise it would be added to
    // the channel's number and give the key of some terminal.
    const auto keyAt = [&](int32_t distance) { return distance == offset::none ? tKeys::none : number + distance; };

    tKeys keys{number, channel.codes.terminalCode};
    // These two are a first guess for ordinary modules. The cases below may replace them.
    if (number < channelsWithExcitation)
    {
        keys.positiveExcitation = keyAt(offset::excitation);
        keys.negativeExcitation = keyAt(offset::excitationReturn);
    }

    if (isExcitedThroughThirdWire(ai, channel, status))
        keys.positiveExcitation = std::exchange(keys.positive, tKeys::none);
    else if (ai.universal)
    {
        // A built-in sensor has no wires, so all keys are answered as "none".
        if (channel.measurement.kind == measurementClass::coldJunction) return {};
        // This comes before the wiring is looked up, so the accessory is named even if no row fits
        // the range.
        name(_bridgeAccessory, bridgeAccessoryOf(channel, status), status);
        const tQ159Wiring* wiring = q159WiringOf(channel, status);
        if (!wiring) return {};
        // The row replaces all the keys set above, including the negative terminal from the
        // scanlist codes and the limit on channels with excitation. The fifth key falls back to
        // "none".
        keys = {keyAt(wiring->positive), keyAt(wiring->negative), keyAt(wiring->positiveExcitation),
                keyAt(wiring->negativeExcitation)};
    }
    else if (ai.bridge && ai.bridge->completionTerminal)
        keys.fifth = keyAt(offset::completion);
    return keys;
}

// A negative input that is grounded has no pin of its own. "AIGND/n" stands for the ground of channel n, and the
// connector's expert translates it (tConnectionDeviceExpert.cpp).
void tAIWiringSubExpert::nameInputPins(const tKeys& keys, const tWiredChannel& channel, tStatus2& status)
{
    // Either search may find nothing. If both do, as in the row of q159Wirings that has neither
    // input, no input or label is named, and the caller still names the excitation pins.
    const tConnectorTerminal* positive = findSortedCapsEntry(_connector->terminals, keys.positive);
    const tConnectorTerminal* negative = findSortedCapsEntry(_connector->terminals, keys.negative);
    if (positive)
    {
        // Ground is told by the key itself, since its terminal can't be relied on to be in the
        // list. Channel 3 against ground gives "AIGND/3".
        const bool isGrounded = keys.negative == int32_t{terminalCode::ground};
        name(_positiveInput, pinOf(positive), status);
        name(_negativeInput, isGrounded ? formatted("AIGND/%d", keys.positive) : pinOf(negative), status);
        name(_label, positive->label.view(), status);
    }
    else if (isExcitedThroughThirdWire(*_context->product->aiCaps.module, channel, status))
        name(_negativeInput, formatted("AIGND/%d", keys.positiveExcitation), status);
    else if (negative)
    {
        // Without a positive input, as for range indices 13 and 14, the label is taken from the
        // negative terminal, so that the channel still has one.
        name(_negativeInput, pinOf(negative), status);
        name(_label, negative->label.view(), status);
    }
}

}
