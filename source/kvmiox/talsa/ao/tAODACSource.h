// The reference of an output's converter, or its offset. Either is one of a few values that the module makes itself, or
// comes in at a terminal. Then the user has to tell its value.
#pragma once

#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tExpertContext;

class tAODACSource
{
public:
    static constexpr int32_t groundCode = 7;

    // What tells the reference from the offset: their attributes, and the codes of the values that the module makes.
    struct tRules
    {
        uint32_t terminalID, sourceID, valueID;
        std::span<const std::pair<double, int32_t>> codes;
        int32_t firstCode;
    };

    explicit tAODACSource(const tRules&);

    // Finds out whether the value comes from the module or from a terminal, and checks that terminal.
    void resolveSource(const tExpertContext&, uint32_t channelIndex, tStatus2&);
    // Answers the value that the user has asked for, if that can be had.
    double resolveValue(tStatus2&);
    // Finds the code of an internal source, by its current value.
    void chooseCode(tStatus2&);

    bool isExternal() const { return _isExternal; }
    int32_t code() const { return _code; }

    tTextAttribute terminal;
    tEnumAttribute source;
    tDoubleAttribute value;

    // The values that the module makes itself.
    std::span<const double> internalValues;
    // The terminals that it can take the value from, and the limits there. Null if it has none.
    const nKVMRX100::tExternalSourceCaps* external = nullptr;

private:
    // Answers the terminal's name as it is shown to the user, and empty for a terminal of another device.
    tCaseInsensitiveWString resolveTerminal(const tExpertContext&, tCaseInsensitiveWString& local, tStatus2&) const;
    void refuseTerminal(const tExpertContext&, uint32_t channelIndex, tStatus2&) const;
    std::span<const char* const> allowedTerminals() const;

    std::span<const std::pair<double, int32_t>> _codes;
    bool _isExternal = false;
    int32_t _code;
};

}
