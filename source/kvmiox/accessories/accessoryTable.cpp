/*
 * Builds the table of accessories at compile time and answers lookups in it. A search goes through
 * the rows in order, by product key first and then, for some connectors, by name. A lookup for a
 * channel starts from the row that this search finds. The entries name their initializer classes
 * as text, and rangeInitializers.cpp registers classes under the same names. The answers point
 * into constant data, so callers have nothing to free.
 */
#include "kvmiox/accessories/accessoryTable.h"

#include "kvkiwano/format.h"
#include "kvkiwano/textConversions.h"
#include "kvmiop/tKFPXQ158Enums.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/accessories/sensorCurves.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

// Serves connectors whose channels all share one ground pin. The result has to be kept in a
// constant such as `commonsOf36`, because the table's span points to the array and doesn't copy
// it.
template <size_t count> constexpr std::array<int32_t, count> times(int32_t pin)
{
    std::array<int32_t, count> pins{};
    pins.fill(pin);
    return pins;
}

// These lists have the ground pin of each channel, on the connector with that many pins.
constexpr int32_t boardCommons[] = {4, 4, 10, 10, 16, 16, 22, 22, 1, 7, 7, 13, 13, 19, 19, 25};
constexpr int32_t commonsOf28[] = {3, 6, 9, 12, 17, 20, 23, 26};
constexpr auto commonsOf36 = times<32>(17);
constexpr int32_t commonsOf16[] = {2, 6, 10, 14};
constexpr auto commonsOf4 = times<4>(4);
constexpr auto commonsOf10 = times<8>(9);
constexpr int32_t commonsOf25[] = {1, 3, 4, 6, 7, 9, 10, 11};
// The grounds alternate in groups of eight channels: 0 to 7 and 16 to 23 use pin 10, the others
// pin 29. Channel 20 thus has pin 10.
constexpr int32_t commonsOf37[] = {10, 10, 10, 10, 10, 10, 10, 10, 29, 29, 29, 29, 29, 29, 29, 29,
                                   10, 10, 10, 10, 10, 10, 10, 10, 29, 29, 29, 29, 29, 29, 29, 29};

// Some pins between 10 and 47, such as 12 and 15, are left out. `labelOf` answers null for them.
constexpr tPinLabel q154Labels[] = {{10, u"CH15 +"}, {11, u"CH15 -"}, {13, u"CH13 -"}, {14, u"CH14 -"}, {16, u"CH13 +"},
                                    {17, u"CH14 +"}, {19, u"CH11 -"}, {20, u"CH12 -"}, {22, u"CH11 +"}, {23, u"CH12 +"},
                                    {25, u"CH9 -"},  {26, u"CH10 -"}, {28, u"CH9 +"},  {29, u"CH10 +"}, {30, u"CH6 -"},
                                    {31, u"CH7 -"},  {32, u"CH8 -"},  {33, u"CH6 +"},  {34, u"CH7 +"},  {35, u"CH8 +"},
                                    {36, u"CH3 -"},  {37, u"CH4 -"},  {38, u"CH5 -"},  {39, u"CH3 +"},  {40, u"CH4 +"},
                                    {41, u"CH5 +"},  {42, u"CH0 -"},  {43, u"CH1 -"},  {44, u"CH2 -"},  {45, u"CH0 +"},
                                    {46, u"CH1 +"},  {47, u"CH2 +"}};

constexpr tPinLabel q152Labels[] = {{9, u"CH3-"},  {12, u"CH3+"}, {17, u"CH2-"}, {20, u"CH2+"},
                                    {24, u"CH7-"}, {26, u"CH6-"}, {27, u"CH7+"}, {29, u"CH6+"},
                                    {33, u"CH1-"}, {35, u"CH5-"}, {36, u"CH1+"}, {38, u"CH5+"},
                                    {42, u"CH0-"}, {44, u"CH4-"}, {45, u"CH0+"}, {47, u"CH4+"}};

// The digit before "ARI" is that of the `_cjtemp` channel that compensates the input. The text
// must match a registered name exactly, and the compiler can't check that it does.
constexpr char q154At0[] = "nKVMEX100::tTB_Q154AIChanCJC0ARI";
constexpr char q154At1[] = "nKVMEX100::tTB_Q154AIChanCJC1ARI";
constexpr char q154At2[] = "nKVMEX100::tTB_Q154AIChanCJC2ARI";
constexpr char q152At0[] = "nKVMEX100::tTB_Q152AIChanCJC0ARI";
constexpr char q152At1[] = "nKVMEX100::tTB_Q152AIChanCJC1ARI";

// The second class is for the sensor itself. Its sheet has no curve coefficients, which is why the
// entry has to bring the curve as a table.
constexpr tAccessoryChannel q154Sensor(const char16_t* name)
{
    return {name, "nKVMEX100::tTB_Q154CJCChanARI", u"nKVMEX100::nKFPXQ154CJTempSensor::tSensorChannelARI",
            &sensorCurves::q154};
}

constexpr tAccessoryChannel q152Sensor(const char16_t* name)
{
    return {name, "nKVMEX100::tTB_Q152CJCChanARI", u"nKVMEX100::nKFPXQ152CJTempSensor::tSensorChannelARI",
            &sensorCurves::q152};
}

// clang-format off
constexpr tAccessoryChannel q154Channels[] = {
    {u"", "nKVMEX100::tTB_Q154AutoZeroChanARI"},
    {u"ai0", q154At2}, {u"ai1", q154At2}, {u"ai2", q154At0}, {u"ai3", q154At0}, {u"ai4", q154At0}, {u"ai5", q154At2},
    {u"ai6", q154At2}, {u"ai7", q154At0}, {u"ai8", q154At0}, {u"ai9", q154At0}, {u"ai10", q154At1}, {u"ai11", q154At1},
    {u"ai12", q154At1}, {u"ai13", q154At1}, {u"ai14", q154At1}, {u"ai15", q154At1},
    q154Sensor(u"_cjtemp0"), q154Sensor(u"_cjtemp1"), q154Sensor(u"_cjtemp2")};

// The first entry is `ai0`, so a channel that isn't listed here is treated as compensated by
// `_cjtemp0`. In the list of the Q154 the first entry is the one for auto zero, whose sheet is
// `uncompensated`.
constexpr tAccessoryChannel q152Channels[] = {
    {u"ai0", q152At0}, {u"ai1", q152At0}, {u"ai2", q152At0}, {u"ai3", q152At0},
    {u"ai4", q152At1}, {u"ai5", q152At1}, {u"ai6", q152At1}, {u"ai7", q152At1},
    q152Sensor(u"_cjtemp0"), q152Sensor(u"_cjtemp1")};

// A row that leaves out its class has class 0, which doesn't fit a connector of class 3. With such
// a connector, key 0x71B3 finds nothing by key, while 0x7184 finds its row.
constexpr tAccessory connectors[] = {
    {0, u"12PinCombicon"},
    {0, u"bdFPX Connector0", boardCommons},
    {0, u"28PinWeidmuller", commonsOf28},
    {0, u"36PinWeidmuller", commonsOf36},
    {0, u"18PinCombicon"},
    {0, u"16PinCombicon2", commonsOf16},
    {0, u"6PinWeidmuller"},
    {0, u"2PinCombicon"},
    {0, u"4PinCombicon", commonsOf4},
    {0, u"KV-Q177"},
    {0, u"24PinWeidmuller"},
    {0, u"DoubleRingLug"},
    {0x70A4, u"10PinCombicon", commonsOf10},
    {0x7184, u"TJ-37F-LP", commonsOf37, 3},
    {0x7185, u"TJ-37FH", commonsOf37, 3},
    {0x7186, u"TJ-37FV", commonsOf37, 3},
    {0x71A1, u"25PinDSub", commonsOf25},
    {0x71B3, u"37PinDSub", commonsOf37},
    {0x753E, u"TB-Q154", {}, 0, q154Labels, q154Channels},
    {0x77B7, u"TB-Q152", {}, 0, q152Labels, q152Channels},
    {0x781B, u"TB-Q152 MiniTC", {}, 0, q152Labels, q152Channels}};
// clang-format on

// The accessories of the Q158 have only a number and a name here. What else there is to know of them is in
// tKFPXQ158Enums.
constexpr auto accessories = [] {
    // The connectors are copied first, so a connector wins over a model with the same key. All
    // this runs at compile time, where writing past the end of the array would be an error.
    std::array<tAccessory, std::size(connectors) + std::size(tKFPXQ158Enums::models)> all{};
    auto next = std::ranges::copy(connectors, all.begin()).out;
    for (const auto& model : tKFPXQ158Enums::models) *next++ = {model.mode, model.name};
    return all;
}();

// The class is tested together with the condition, so a row of the wrong class doesn't end the
// search and a later row can still fit.
template <class Condition> const tAccessory* firstThatFits(uint32_t variantClass, Condition isMeant)
{
    for (const tAccessory& accessory : accessories)
        if (isMeant(accessory) && (variantClass == 0 || accessory.variantClass == variantClass)) return &accessory;
    return nullptr;
}

}

const char16_t* tAccessory::labelOf(int32_t pin) const
{
    const auto found = std::ranges::find(pinLabels, pin, &tPinLabel::pin);
    return found == pinLabels.end() ? nullptr : found->label;
}

tCaseInsensitiveWString pinOf(const tConnectorTerminal* terminal)
{
    // The zeroed buffer makes the text empty when there is no terminal. Sixteen units are enough,
    // since a 32-bit number takes at most 11 characters and the terminator.
    char16_t text[16] = {};
    if (terminal) nKVKIWANO_1_0::formatWide(text, "%d", terminal->pin);
    return text;
}

const tAccessory* findAccessoryTableRow(uint32_t productKey, const tProductDescriptor* module,
                                        const tConnectorCaps* connector, tStatus2& status)
{
    if (status.isError() || !module || !module->moduleCaps) return nullptr;
    // Such a module has no single accessory to find. The test must come before the search, because
    // key 0 would match the connectors that have key 0 in the table.
    if (productKey == 0 && hasAccessoryPerChannel(*module)) return nullptr;

    const uint32_t variantClass = connector ? connector->variantClass : 0;
    const tAccessory* byKey =
        firstThatFits(variantClass, [&](const tAccessory& row) { return row.productKey == productKey; });
    // A row found by its key wins. The name is tried only for a connector that counts as an
    // accessory.
    if (byKey || !connector || !connector->countsAsAccessory) return byKey;

    tCaseInsensitiveWString name;
    convertMultiByteToWide(connector->name, name, status);
    // A name that failed to convert must not be compared with the rows.
    if (status.isError()) return nullptr;
    return firstThatFits(variantClass, [&](const tAccessory& row) { return name == row.name; });
}

const tAccessoryChannel* findAccessoryChannelEntry(uint32_t productKey, tWideView channel,
                                                   const tProductDescriptor* module, const tConnectorCaps* connector,
                                                   tStatus2& status)
{
    // Without this test an empty name would get the first entry.
    if (!checkAllocation(channel, status) || channel.empty()) return nullptr;
    const tAccessory* accessory = findAccessoryTableRow(productKey, module, connector, status);
    // The list must have an entry from here on, since the fallback below takes its front.
    if (!accessory || accessory->channels.empty()) return nullptr;
    for (const tAccessoryChannel& entry : accessory->channels)
        if (channel == entry.name) return &entry;
    return &accessory->channels.front();
}

bool hasAccessoryPerChannel(const tProductDescriptor& module)
{
    return module.aiCaps.module && module.aiCaps.module->accessoryPerChannel;
}

std::optional<uint32_t> connectorOfChannel(tWideView name)
{
    // Only digits follow this position, so the loop need only stop at those above 1. "ai10" gives
    // 2, "ai12" stops at the 2 and gives 1, and "ai" gives 0. An empty name has no such position
    // and gives no connector.
    const size_t lastLetter = name.units().find_last_not_of(u"0123456789");
    if (lastLetter == name.npos) return std::nullopt;
    uint32_t connector = 0;
    for (size_t i = lastLetter + 1; i < name.size() && name[i] <= u'1'; ++i)
        connector = connector * 2 + (name[i] == u'1');
    return connector;
}

}
