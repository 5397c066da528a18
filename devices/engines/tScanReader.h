// The host's end of an input task of any kind: a stream with a scan for each tick of an engine. It stores none. A scan
// is taken when it is read, as of the time of its tick, and the buffer is only a limit to how far the reader may fall
// behind.
#pragma once

#include "engines/tTimingEngine.h"
#include "kvaqxfu/streams.h"

#include <functional>

namespace nSimulation
{

struct tBufferRules
{
    uint32_t scanBytes = 0;
    // How many scans may be unread.
    uint64_t capacity = 1;
    // Whether new scans take the place of the oldest when there is no more room. Otherwise all reads fail from then on.
    bool overwrites = true;
    // What tells a reader that scans were lost.
    int32_t overflowError = 0;
};

// Fills a scan with the samples of a time. The scan is all zeros before.
using tScanTaker = std::function<void(tTime, std::span<uint8_t>)>;

class tScanReader final : public nKVSCL100::iBufferedInputStream
{
public:
    // Reads the scans of a run from now on. Without a taker the ticks bring no scans. What was taken before the run
    // stopped can still be read after it.
    void follow(std::shared_ptr<const tEngineRun>, tScanTaker, const tBufferRules&);
    void forget() { follow(nullptr, nullptr, {}); }

    uint32_t read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer, nKVSCL100::iReadCompletion*,
                  tStatus2&) override;
    uint32_t getAvailableScans(tStatus2&) override;
    uint64_t beginRead(uint64_t scan, tStatus2&) override;
    int32_t overflowError() const override { return _rules.overflowError; }
    bool hasOverflowed();
    // Answers false when the time has run out first.
    bool waitForTick(uint32_t timeoutMs);

private:
    struct tTaken
    {
        uint32_t count = 0;
        tTime first{};
        tTime last{};
    };

    void _goTo(uint64_t scan);
    uint64_t _countUnread();
    void _checkOverflow(tStatus2&);
    std::optional<tTime> _awaitScan(tTime deadline);
    tTaken _take(uint32_t scans, tTime deadline, std::span<uint8_t> buffer, tStatus2&);

    std::shared_ptr<const tEngineRun> _run;
    tScanTaker _takeScan;
    tBufferRules _rules;
    // The time from which on scans are unread. It is unknown until the reference trigger has come.
    std::optional<tTime> _unreadFrom;
    // The number of the first unread scan.
    uint64_t _nextScan = 0;
    // Whether a read has begun, which takes scans as they come.
    bool _isReading = false;
};

// Writes to the debug output why an engine has ticked less than was hoped for by now.
void tellWhatIsMissing(const tEngineRun&);
// Converts a time-out as streams take it, which may be endless.
tTime deadlineAfter(uint32_t milliseconds);
// Lets a wait run out. A wait without limit for what will never come ends at once, since simulated time would never get
// there.
void runOut(tTime deadline);

}
