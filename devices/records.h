// How a simulated primitive reads the library's records. It can't cast them, since the library has their class keys to
// itself: like a driver, it reads their bytes into a record of its own.
#pragma once

#include "sim/tSimulatedPrimitive.h"

namespace nSimulation
{

// A record of another layout gives wrongInterface.
void readRecord(const tSimulatedPrimitive&, nKVRTL100::iPrimitiveSettings& copy, tStatus2&);

// Another primitive of the same runtime. Null when there is none, and the copy stays as it is.
tSimulatedPrimitive* readRecordOf(nKVRTL100::iDriverProxyProvider&, uint32_t id, nKVRTL100::iPrimitiveSettings& copy,
                                  tStatus2&);

// Registers a primitive, whose constructor takes its class name, under one of the names that it may have.
template <class Primitive, const auto& className> class tNamedPrimitive final : public Primitive
{
public:
    static inline tClassKey<tNamedPrimitive> ___classID;

    tNamedPrimitive() : Primitive(className) {}
};

template <class Primitive, const auto& className>
struct tPrimitiveRegistration : tRegistration<tNamedPrimitive<Primitive, className>>
{
    tPrimitiveRegistration() : tRegistration<tNamedPrimitive<Primitive, className>>(className) {}
};

}
