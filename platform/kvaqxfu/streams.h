// Where a task takes raw scans from, or puts them. A terminal names a primitive and the bytes of one scan; the task
// casts that primitive's supervisor to one of the two supervisors here, and asks it for its stream.
#pragma once

#include "kvobxu/tObject.h"
#include "os/tSSTimeAbsolute.h"

#include <span>

namespace nKVSCL100
{

// A timeout without a limit.
inline constexpr uint32_t waitForever = 0xFFFFFFFF;

// Hears when the scans of a read were taken.
class iReadCompletion
{
public:
    virtual void setFirstScanTime(const tSSTimeAbsolute&, tStatus2&) = 0;
    virtual void setLastScanTime(const tSSTimeAbsolute&, tStatus2&) = 0;

protected:
    ~iReadCompletion() = default;
};

// Gives the raw scans of a task.
class iInputStream : public virtual tObject
{
public:
    static tClassKey<iInputStream> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Waits for that many scans, which fill the buffer exactly. Answers how many have come: fewer when the time has run
    // out or the acquisition has ended, and that is no error here.
    virtual uint32_t read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer, iReadCompletion*,
                          tStatus2&) = 0;
    virtual uint32_t getAvailableScans(tStatus2&) = 0;
};

// An input stream whose buffer may run full, so that scans get lost.
class iBufferedInputStream : public iInputStream
{
public:
    static tClassKey<iBufferedInputStream> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iInputStream>(this, key); }

    // Has the next read begin at the scan of that number, or at the oldest that is left, and answers the number of
    // that. The first scan of a run has the number 0. No more scans get lost until that read has ended. A stream that
    // may not overwrite scans refuses when it has lost some.
    virtual uint64_t beginRead(uint64_t scan, tStatus2&) = 0;
    // The error that tells a reader of lost scans.
    virtual int32_t overflowError() const = 0;
};

// Takes the raw scans of a task.
class iOutputStream : public virtual tObject
{
public:
    static tClassKey<iOutputStream> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Waits for room. Answers how many scans were taken: fewer when the time has run out, and that is no error here.
    virtual uint32_t write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer, tStatus2&) = 0;
    virtual uint32_t getRoomInScans(tStatus2&) = 0;
};

// Offered by a stream whose scans cross into the kernel component through a buffer in between.
class iCrossEnvCopyBuffer : public virtual tObject
{
public:
    static tClassKey<iCrossEnvCopyBuffer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Tells the bytes of the largest transfer.
    virtual void setCopyBufferSize(uint32_t, tStatus2&) = 0;
};

// Offered by a supervisor that has an input stream. It owns the stream, which lasts as long as it is bound.
class iInputStreamPrimitiveSupervisor : public virtual tObject
{
public:
    static tClassKey<iInputStreamPrimitiveSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual iInputStream* getInputStream(tStatus2&) = 0;
};

// Offered by a supervisor that has an output stream. It owns the stream, which lasts as long as it is bound.
class iOutputStreamPrimitiveSupervisor : public virtual tObject
{
public:
    static tClassKey<iOutputStreamPrimitiveSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual iOutputStream* getOutputStream(tStatus2&) = 0;
};

}
