// What every module has, whatever its function: its identities, its interface to the backplane, its firmware and its
// connector.
#pragma once

#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/moduleFirmware.h"
#include "kvmiorlp/tShortList.h"

#include <array>
#include <optional>
#include <span>

namespace nKVMRX100
{

// The registered names of the classes that run the module's parts, and the blocks by which its slot talks to it (see
// docs/words.md).
struct tModuleSupervisors
{
    const char* actionBit;
    const char* dataMemory;
    const char* fifo;
    const char* lineFilter;
    const char* misc;
    const char* processor;
    const char* spi;
    const char* hsi;
    const char* batch;
};

// A terminal of a connector, as the user finds it: its printed label and its pin.
struct tConnectorTerminal
{
    // The number of a physical channel, the same plus a `terminalOffset`, or a `terminalCode`.
    int32_t key = 0;
    tShortText<char16_t, 5> label{};
    int32_t pin = 0;
};

// The connector at the front of a module.
struct tConnectorCaps
{
    const char* name = "";
    // Which terminal blocks fit: those of the same class. 0 fits all.
    uint32_t variantClass = 0;
    // A connector that counts as a terminal block of its own when none is plugged in.
    bool countsAsAccessory = false;
    // Non-referenced inputs are measured against the common ground terminal.
    bool nrseAgainstGround = false;
    // The terminals by ascending key, since `findSortedCapsEntry` searches them by halves.
    std::span<const tConnectorTerminal> terminals{};
};

// Finds a terminal by its key. Answers null when the connector doesn't have it.
const tConnectorTerminal* findSortedCapsEntry(std::span<const tConnectorTerminal>, int32_t key);

// The same module with another connector. Only some variants are sold as products of their own. The others have no
// product ID and an empty name.
struct tModuleVariant
{
    // The number by which the module identifies itself when it is detected.
    uint32_t moduleID = 0;
    tProductName productName{};
    std::optional<uint32_t> productID{};
    bool isDefault = false;
    const char* integratedAccessory = nullptr; // the class of a connector that the store lists as an accessory
    const tConnectorCaps* connector = nullptr; // null when it is the module's usual one
};

struct tKMODCartridgeCaps
{
    // The names of the firmware images: for timed tasks in a chassis and in a controller, then for static use in each.
    // A module that needs none has null there.
    std::array<const char*, 4> firmware{};
    // The number in the product's name: 142 for kMOD-Q142.
    uint16_t modelDesignation = 0;
    tShortList<tModuleVariant, 2> variants{};
    // One of `moduleFunction`.
    uint32_t functionType = 0;
    // What `lookupKindCode` translates for the module's interface.
    int32_t kindEnumeration = 0;
    // The parameters of the serial interface.
    std::array<uint32_t, 6> spi{};
    // The parameters of the high-speed interface, which some modules use in place of the serial one.
    std::optional<std::array<uint32_t, 4>> hsi{};
    const tDriverCaps* driver = nullptr;
    const tModuleSupervisors* supervisors = nullptr;
    // How to read the module's temperature sensor. 0 means that it has none.
    uint32_t temperatureSensorKind = 0;
    // The number of connectors for sync cables.
    uint32_t syncConnections = 0;
    // Not 0 means that the module can lend its oversample timebase to other devices.
    uint32_t timebaseExport = 0;
    std::optional<tConnectorCaps> connector{};

    // Answers the connector of a variant. Null when the module has none that is known, or the variant is null.
    const tConnectorCaps* connectorOf(const tModuleVariant*) const;
    // Answers the code by which the module's interface knows a `kindEnumeration`, or -1 for an unknown one.
    static int32_t lookupKindCode(int32_t kindEnumeration, tStatus2&);
    // Answers the firmware image for a chassis with that `engineScheme`. Null without an error when the module needs
    // none.
    const tModuleFirmware* getFirmwareRecord(uint32_t engineScheme, bool timed, tStatus2&) const;
};

}
