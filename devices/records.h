// How a simulated primitive reads the records of the library. It can't cast them, since the library has their class
// keys to itself. So it does what a driver does: it has the record written as bytes, and reads those into a record of
// its own.
#pragma once

#include "sim/tSimulatedPrimitive.h"

namespace nSimulation
{

// Reads the record of a primitive. A record of another layout gives the error `wrongInterface`.
void readRecord(const tSimulatedPrimitive&, nKVRTL100::iPrimitiveSettings& copy, tStatus2&);

// Reads the record of another primitive of the same runtime, whose ID stands in the own record. Answers that primitive,
// or null when there is none, and the copy then stays as it is.
tSimulatedPrimitive* readRecordOf(nKVRTL100::iDriverProxyProvider&, uint32_t id, nKVRTL100::iPrimitiveSettings& copy,
                                  tStatus2&);

// A primitive of the simulation under one of the class names that it may have. Its constructor takes that name, by
// which logs and scripts know it.
template <class Primitive, const auto& className> class tNamedPrimitive final : public Primitive
{
public:
    static inline tClassKey<tNamedPrimitive> ___classID;

    tNamedPrimitive() : Primitive(className) {}
};

// Registers a primitive for one class name, so that a record with this supervisor gets it:
//
//     const tPrimitiveRegistration<tLineFilter, filterName> filter;
template <class Primitive, const auto& className>
struct tPrimitiveRegistration : tRegistration<tNamedPrimitive<Primitive, className>>
{
    tPrimitiveRegistration() : tRegistration<tNamedPrimitive<Primitive, className>>(className) {}
};

}
