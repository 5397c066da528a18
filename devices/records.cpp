/*
 * Takes a record through a byte buffer into the caller's copy. A status that already has an error
 * leaves the copy untouched.
 */
#include "records.h"

#include "kvobxu/byteStreams.h"

namespace nSimulation
{

void readRecord(const tSimulatedPrimitive& primitive, nKVRTL100::iPrimitiveSettings& copy, tStatus2& status)
{
    if (!primitive.getSettings()) report(status, statuses::missingObject);
    if (status.isError()) return;

    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter out(bytes);
    primitive.getSettings()->writeExternal(out, status);
    if (status.isError()) return;
    nKVOBX100::tByteReader in(bytes);
    // A record that ends too early or too late has another layout than this one.
    withOwnStatus(status, [&](tStatus2& own) {
        copy.readExternal(in, own);
        // If the copy takes 16 of 20 bytes, 4 remain and give the error, though the copy is filled
        // by then.
        if (own.code() == statuses::endOfBlock || in.remaining() != 0) report(own, statuses::wrongInterface);
    });
}

tSimulatedPrimitive* readRecordOf(nKVRTL100::iDriverProxyProvider& runtime, uint32_t id,
                                  nKVRTL100::iPrimitiveSettings& copy, tStatus2& status)
{
    auto* primitive = castTo<tSimulatedPrimitive>(runtime.getPrimitiveSupervisor(id, status));
    if (primitive) readRecord(*primitive, copy, status);
    // Null also when the primitive was found but its record couldn't be read.
    return status.isError() ? nullptr : primitive;
}

}
