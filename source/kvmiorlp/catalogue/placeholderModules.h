// PLACEHOLDERS (see drafts.h): identities, firmware names and connectors of modules of every kind.
#pragma once

#include "kvmiorlp/catalogue/channelTables.h"
#include "kvmiorlp/catalogue/drafts.h"
#include "kvmiorlp/terminalKeys.h"

namespace nKVMRX100::catalogue::placeholder
{

// Module identities: a leading digit, then the model number. Q143 identifies itself as 0x6143.

constexpr uint32_t identity(uint32_t leadingDigit, const tModuleDraft& m)
{
    const uint32_t model = m.module.modelDesignation;
    return leadingDigit << 12 | model / 100 << 8 | model / 10 % 10 << 4 | model % 10;
}

constexpr uint32_t moduleID(const tModuleDraft& m)
{
    const bool isSecondProductOfModel = m.product.productName.view().ends_with(')');
    return identity(isSecondProductOfModel ? 4 : 6, m);
}

// Thirty-three variants are products of their own, but only four of them are known.
constexpr void addDSubVariant(tModuleDraft& m)
{
    addVariant(m, identity(5, m));
    sellVariant(m, "DSUB", identity(3, m));
}

inline constexpr uint32_t q142DSubModuleID = 0x71A1;

// The Q142's variants are taken to come with a connector that the store lists as an accessory: their module IDs are
// also the product IDs of these two.
inline constexpr const char* q142Accessory = "10PinCombicon";
inline constexpr const char* q142DSubAccessory = "25PinDSub";

inline constexpr uint32_t q211SyncConnectors = 3;

// Every module

// What is made up for all modules alike.
constexpr tModuleDraft module()
{
    tModuleDraft m;
    m.module.spi = {8, 0, 40, 0, 1, 0};
    m.module.syncConnections = 0;
    m.module.timebaseExport = 0;
    return m;
}

inline constexpr tCalibrationCaps calibration{.managerClass = "nKVMRX100::tKMODCartridgeCalibrationManager",
                                              .calibratorClass = "nKVMRX100::tVerifyOnlyCalibrator",
                                              .supportsAdjustment = false,
                                              .selfCalibration = false,
                                              .model = 0,
                                              .blockValue = 0,
                                              .referenceRange = {1, 9},
                                              .temperatureSensorKind = 0,
                                              .retrieverClass = "nKVMEX100::tBaseKFPX_AICalibrationDataRetriever",
                                              .retrieverSetupWord = 0,
                                              .coldJunctionConstants = 0,
                                              .inputFormat = {}};

namespace kindEnumeration
{
inline constexpr int32_t input = 0;
inline constexpr int32_t output = 1;
inline constexpr int32_t serial = 2;
inline constexpr int32_t parallel = 3;
}

namespace functionType
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t multiplexedInput = 1;
inline constexpr uint32_t deltaSigmaInput = 3;
inline constexpr uint32_t output = 5;
inline constexpr uint32_t deltaSigmaOutput = 6;
}

// A module without images of its own borrows those of the nearest model of its kind.
inline constexpr tFirmware firmwareOfQ142{"kvQ142talsa2firmware", "kvQ142talsa3firmware"};
inline constexpr tFirmware firmwareOfQ145{"kvQ145talsa2firmware", "kvQ145talsa3firmware"};
inline constexpr tFirmware firmwareOfQ149{"kvQ149talsa2firmware", "kvQ149talsa3firmware"};
inline constexpr tFirmware firmwareOfQ157{"kvQ157talsa2firmware", "kvQ157talsa3firmware"};
inline constexpr tFirmware firmwareOfQ158{"kvQ158talsa2firmware", "kvQ158talsa3firmware"};
inline constexpr tFirmware firmwareOfQ159{"kvQ159talsa2firmware", "kvQ159talsa3firmware"};
inline constexpr tFirmware firmwareOfQ174{"kvQ174talsa2firmware", "kvQ174talsa3firmware"};
inline constexpr tFirmware firmwareOfQ177{"kvQ177talsa2firmware", "kvQ177talsa3firmware"};
inline constexpr tFirmware firmwareOfQ190 = sameInControllers("kvQAOxtalsa2firmware", "kvQ190stattalsafirmware");
inline constexpr tFirmware firmwareOfQ197 = sameInControllers("kvQ197talsa2firmware");
inline constexpr tFirmware firmwareOfQ199 = sameInControllers("kvQ199talsa2firmware");
inline constexpr tFirmware serialFirmware = sameInControllers("kvspidigtimedtalsa2firmware", "kvspidigtalsafirmware");

// Negative terminals that are neither an input nor the common terminal.
inline constexpr int16_t senseTerminal = 258;
inline constexpr int16_t calibrationSourceTerminal = 259;

template <const tChannelCaps& type, int16_t terminal>
constexpr tChannelCaps nonReferencedTo = [] {
    tChannelCaps caps = type;
    caps.nrseTerminalCode = terminal;
    return caps;
}();

template <const tChannelCaps& type> constexpr const tChannelCaps& withSense = nonReferencedTo<type, senseTerminal>;

template <const tChannelCaps& type, int16_t terminal>
constexpr tChannelCaps alwaysAgainst = [] {
    tChannelCaps caps = type;
    caps.fixedTerminalCode = terminal;
    return caps;
}();

// Connectors: the smallest with enough pins, numbered in the order of the channels, the common terminal last.

struct tConnectorModel
{
    std::string_view name;
    uint32_t pins;
    // There is one such connector for each channel. All have the same pins, and none has a common terminal.
    bool isSocket = false;
    // The grounds that stand among the other pins.
    tShortList<int32_t, 8> grounds{};
};

inline constexpr tConnectorModel connectorModels[] = {
    {"2PinCombicon", 2},     {"4PinCombicon", 4},      {"10PinCombicon", 10},   {"12PinCombicon", 12},
    {"16PinCombicon2", 16},  {"18PinCombicon", 18},    {"24PinWeidmuller", 24}, {"28PinWeidmuller", 28},
    {"36PinWeidmuller", 36}, {"bdFPX Connector0", 50}, {"KV-Q177", 10, true}};

// The connectors of the products that are sold as "(DSUB)".
inline constexpr tConnectorModel dSubModels[] = {
    {.name = "25PinDSub", .pins = 25, .grounds = {1, 3, 4, 6, 7, 9, 10, 11}},
    {.name = "37PinDSub", .pins = 37, .grounds = {10, 29}}};

// A connector while its terminals are gathered.
struct tPinout
{
    tConnectorCaps connector{.variantClass = 0, .countsAsAccessory = true, .nrseAgainstGround = false};
    tShortList<tConnectorTerminal, 50> terminals{};
    int32_t nextPin = 0;

    constexpr void add(uint32_t key, tShortText<char16_t, 5> label)
    {
        terminals.append({static_cast<int32_t>(key), label, nextPin++});
    }
};

// Adds the terminals of an input, which are two if it can only be measured as a pair.
constexpr void addInputTerminals(tPinout& pinout, const tChannelCaps& channel, uint32_t differentialOffset)
{
    const auto index = static_cast<uint32_t>(channel.index);
    const auto label = tShortText<char16_t, 5>(u"AI") + index;
    const tTerminalConfigList& configs = *channel.terminalConfigList;
    const bool isPair = configs.size() == 1 && configs[0] <= terminalPosition::differential2;
    pinout.add(index, isPair ? label + u"+" : label);
    if (isPair) pinout.add(index + differentialOffset, label + u"-");
}

// Adds the terminals through which a module feeds a bridge or a resistance. A module with accessories has them there.
constexpr void addSensorTerminals(tPinout& pinout, const tChannelCaps& channel, const tModuleAICaps& ai)
{
    if ((!ai.bridge && !ai.resistance) || ai.accessoryPerChannel) return;
    const auto add = [&](int32_t offset, const char16_t* name, const char16_t* sign) {
        pinout.add(static_cast<uint32_t>(channel.index + offset),
                   tShortText<char16_t, 5>(name) + static_cast<uint32_t>(channel.index) + sign);
    };
    add(terminalOffset::excitation, u"EX", u"+");
    // The connector has the channel's ground there.
    if (channel.terminalConfigList->contains(terminalPosition::referenced)) ++pinout.nextPin;
    if (ai.universal)
        add(terminalOffset::sense, u"SN", u"");
    else if (ai.bridge && ai.bridge->completionTerminal)
        add(terminalOffset::completion, u"QTR", u"");
    else
        add(terminalOffset::excitationReturn, u"EX", u"-");
}

// Answers the connector of a module with analog inputs, or with counters that have a threshold for each line. Any other
// module gets no terminals.
constexpr tPinout pinoutOf(const tModuleDraft& m)
{
    tPinout pinout;
    for (const tChannelCaps& channel : m.channels.analogInput)
    {
        addInputTerminals(pinout, channel, m.ai->differentialOffset);
        addSensorTerminals(pinout, channel, *m.ai);
    }
    for (size_t i = 0; i < m.inputPins.size(); ++i) pinout.terminals.items[i].pin = m.inputPins[i];
    if (std::ranges::count(m.channels.analogInput, senseTerminal, &tChannelCaps::nrseTerminalCode) != 0)
        pinout.add(senseTerminal, u"SENSE");
    // A line with a threshold of its own has two pins, and needs no common one.
    const bool hasPairs = m.counter && m.counter->thresholdPerInput;
    for (uint32_t i = 0; hasPairs && i < m.counter->counters; ++i)
    {
        pinout.add(i, u"");
        pinout.add(i + 8, u"");
    }
    if (pinout.terminals.empty()) return pinout;

    const tConnectorModel& model = *std::ranges::find_if(connectorModels, [&](const tConnectorModel& candidate) {
        return m.connectorName.empty() ? candidate.pins >= pinout.terminals.size() + !hasPairs
                                       : candidate.name == m.connectorName;
    });
    pinout.connector.name = model.name.data();
    if (model.isSocket)
        for (tConnectorTerminal& terminal : std::span(pinout.terminals.items, pinout.terminals.size()))
            terminal.pin %= static_cast<int32_t>(pinout.terminals.size() / m.channels.analogInput.size());
    else if (!hasPairs)
        pinout.terminals.append({terminalCode::ground, u"COM", static_cast<int32_t>(model.pins - 1)});
    std::ranges::sort(std::span(pinout.terminals.items, pinout.terminals.size()), {}, &tConnectorTerminal::key);
    return pinout;
}

// Moves the terminals to the smallest D-Sub connector that has enough pins between its grounds.
constexpr tPinout onDSub(tPinout pinout)
{
    const tConnectorModel& model = *std::ranges::find_if(dSubModels, [&](const tConnectorModel& candidate) {
        return candidate.pins >= pinout.terminals.size() + candidate.grounds.size();
    });
    pinout.connector.name = model.name.data();
    pinout.nextPin = 0;
    for (tConnectorTerminal& terminal : std::span(pinout.terminals.items, pinout.terminals.size()))
    {
        while (model.grounds.contains(pinout.nextPin)) ++pinout.nextPin;
        terminal.pin = pinout.nextPin++;
    }
    return pinout;
}

}
