// Every excitation that some module offers: the voltages and currents with which it can feed a sensor. Modules point
// into this one table, and excitations are compared by their address. The order of the table decides between candidates
// that fit equally well.
#pragma once

#include "kvmiorlp/tKFPXScaledQuantity.h"
#include "numbers/others.h"

namespace nKVMRX100
{

// The entry's kind is one of `excitationKind`.
using tExcitationCapsEntry = tTaggedQuantity;

namespace excitations
{

inline constexpr tExcitationCapsEntry table[] = {
    {excitationKind::external, {0, 0, rangeUnit::volts}},
    {excitationKind::none, {0, 0, rangeUnit::volts}},
    {excitationKind::fixedValue, {12, 0, rangeUnit::volts}},
    {excitationKind::fixedValue, {3300, -3, rangeUnit::volts}},
    {excitationKind::fixedValue, {1, -3, rangeUnit::amperes}},
    {excitationKind::fixedValue, {2, 0, rangeUnit::volts}},
    {excitationKind::fixedValue, {2, -3, rangeUnit::amperes}},
    {excitationKind::fixedValue, {20, -3, rangeUnit::amperes}},
    {excitationKind::fixedValue, {500, -6, rangeUnit::amperes}},
    {excitationKind::fixedValue, {5, 0, rangeUnit::volts}},
    {excitationKind::fixedValue, {2500, -3, rangeUnit::volts}},
    {excitationKind::fixedValue, {100, -6, rangeUnit::amperes}},
    {excitationKind::fixedValue, {4, -3, rangeUnit::amperes}},
    {excitationKind::fixedValue, {10, 0, rangeUnit::volts}},
    {excitationKind::empty, {0, 0, rangeUnit::volts}},
};

inline constexpr const tExcitationCapsEntry* external = &table[0];
inline constexpr const tExcitationCapsEntry* none = &table[1];
inline constexpr const tExcitationCapsEntry* empty = &table[14];

// Finds the entry of a fixed voltage or current. A value that the table lacks doesn't compile.
consteval const tExcitationCapsEntry* fixed(tKFPXScaledQuantity wanted)
{
    const tExcitationCapsEntry* entry = table;
    while (entry->value.unit != wanted.unit || valueToDouble(entry->value) != valueToDouble(wanted)) ++entry;
    return entry;
}

consteval const tExcitationCapsEntry* volts(double value)
{
    return fixed(scaledQuantity(value, rangeUnit::volts));
}

consteval const tExcitationCapsEntry* amperes(double value)
{
    return fixed(scaledQuantity(value, rangeUnit::amperes));
}

}
}
