// What every module has: its identities, its interface to the backplane, its firmware and its connector.
#pragma once

#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/moduleFirmware.h"
#include "kvmiorlp/tShortList.h"

#include <array>
#include <optional>
#include <span>

namespace nKVMRX100
{

using tProductName = tShortText<char, 23>;

// The same module with another connector. Only some variants are sold as products of their own; the others have no
// product ID and an empty name.
struct tModuleVariant
{
    uint32_t moduleID = 0; // what the module answers when it is detected
    tProductName productName{};
    std::optional<uint32_t> productID{};
    bool isDefault = false;
    const char* integratedAccessory = nullptr; // the class of a connector that the store lists as an accessory
};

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

struct tConnectorTerminal
{
    int32_t key = 0; // a physical channel, one with an offset, or a terminalCode
    tShortText<char16_t, 5> label{};
    int32_t pin = 0;
};

struct tConnectorCaps
{
    const char* name = "";
    uint32_t variantClass = 0;
    bool nameFlag = false;
    bool nrseTerminalFlag = false;
    std::span<const tConnectorTerminal> terminals{}; // by ascending key
};

// Null when the connector has no such terminal.
const tConnectorTerminal* findSortedCapsEntry(std::span<const tConnectorTerminal>, int32_t key);

struct tKMODCartridgeCaps
{
    // Names of images: for timed tasks in a chassis and in a controller, then for static use in each. May be null.
    std::array<const char*, 4> firmware{};
    uint16_t modelDesignation = 0; // the number in the product's name
    tShortList<tModuleVariant, 2> variants{};
    uint32_t functionType = 0; // moduleFunction
    int32_t kindEnumeration = 0;
    std::array<uint32_t, 6> spi{};
    std::optional<std::array<uint32_t, 4>> hsi{}; // the high-speed serial interface, used in place of SPI
    const tDriverCaps* driver = nullptr;
    const tModuleSupervisors* supervisors = nullptr;
    uint32_t temperatureSensorKind = 0; // 0: none
    uint32_t syncConnections = 0;
    uint32_t timebaseExport = 0; // not 0: exports its oversample timebase
    std::optional<tConnectorCaps> connector{};

    // The code by which the module's interface logic knows a kindEnumeration. -1 for an unknown one.
    static int32_t lookupKindCode(int32_t kindEnumeration, tStatus2&);
    // For the engineScheme of the chassis. Null without an error when the module has no such image.
    const tModuleFirmware* getFirmwareRecord(uint32_t engineScheme, bool timed, tStatus2&) const;
};

}
