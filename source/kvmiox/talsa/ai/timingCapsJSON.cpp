/*
 * Writes one list of timebases as a JSON document, together with a version and the name of the
 * timing model. The public functions differ only in the names and the timebase type they hand to
 * write, which picks the overload of addNumbers that suits the type. All text goes in at the one
 * position that tDocument keeps, so the order of the calls is the order of the output.
 */
#include "kvmiox/talsa/ai/timingCapsJSON.h"

#include "kvkiwano/jsonWriter.h"
#include "kvkiwano/textConversions.h"

namespace nKVMEX100
{
namespace
{

using namespace nKVKIWANO_1_0;

// Writes from front to back. Once memory has run out it does nothing.
class tDocument
{
public:
    void add(const char* name, std::string_view text) { _end = jsonAddString(_end, name, text, _buffer.grower()); }
    void add(const char* name, uint32_t number) { _end = jsonAddUnsigned(_end, name, number, _buffer.grower()); }
    void openObject(const char* name) { enter(jsonAddObject(_end, name, _buffer.grower())); }
    void openArray(const char* name) { enter(jsonAddArray(_end, name, _buffer.grower())); }
    void close() { _end = _end ? _end + 1 : nullptr; }

    bool allocationFailed() const { return !_end; }
    std::string_view text() const { return _buffer.text(); }

private:
    // A new container already has its closing bracket, and one character back from its end is that
    // bracket. close steps over it again, onto the bracket of the container around it. So the text
    // is complete JSON after each successful step.
    void enter(char* behindContainer) { _end = behindContainer ? behindContainer - 1 : nullptr; }

    // Must stay ahead of _end, which is initialised from it.
    tJsonBuffer _buffer;
    char* _end = _buffer.end(); // the closing bracket of the innermost open container
};

// Takes the base type, so it serves timebases with a single reference clock too. An empty range
// comes out as 0 and 0.
void addRanges(tDocument& document, const tRangeDivisorTimebase& timebase)
{
    document.add("divisorRangeMin", timebase.divisors.least);
    document.add("divisorRangeMax", timebase.divisors.most);
    document.add("replicationDivisorRangeMin", timebase.replicationDivisors.least);
    document.add("replicationDivisorRangeMax", timebase.replicationDivisors.most);
}

void addList(tDocument& document, const char* name, const tVector<uint32_t>& numbers)
{
    document.openArray(name);
    // Elements of an array have no name, hence the null.
    for (const uint32_t number : numbers) document.add(nullptr, number);
    document.close();
}

void addNumbers(tDocument& document, const tRangeDivisorTimebase& timebase)
{
    document.add("rate", timebase.rate);
    addRanges(document, timebase);
}

// Needs its own overload: without it these timebases would go to the one for their base type, and
// refClkRate would be lost.
void addNumbers(tDocument& document, const tRangeDivisorSingleRefClkTimebase& timebase)
{
    document.add("refClkRate", timebase.refClkRate);
    document.add("timebaseRate", timebase.rate);
    addRanges(document, timebase);
}

void addNumbers(tDocument& document, const tDiscreteDivisorTimebase& timebase)
{
    document.add("rate", timebase.rate);
    addList(document, "discreteDivisors", timebase.divisors);
    addList(document, "replicationDiscreteDivisors", timebase.replicationDivisors);
}

template <class tTimebase>
void write(const char* model, const char* listName, std::span<const tTimebase> timebases, tCaseInsensitiveWString& json,
           tPlainStatus& status)
{
    // After an earlier error json is left as it was.
    if (status.isError()) return;
    tDocument document;
    document.add("version", "1.0");
    document.openObject("task");
    document.add("timingModel", model);
    document.openArray(listName);
    for (const tTimebase& timebase : timebases)
    {
        tNarrowString name;
        wideToUtf8(timebase.name, name, status);
        document.openObject(nullptr);
        document.add("name", name.units());
        addNumbers(document, timebase);
        document.close();
    }
    // The list and the task need no close, since their closing brackets are in the text from the
    // start.
    if (document.allocationFailed()) report(status, statuses::outOfMemory);
    utf8ToWide(document.text(), json, status);
}

}

void writeRangeDivisorCapsJSON(std::span<const tRangeDivisorTimebase> timebases, tCaseInsensitiveWString& json,
                               tPlainStatus& status)
{
    write("integerDivisorRange", "rangeDivisorTimebases", timebases, json, status);
}

void writeDiscreteDivisorCapsJSON(std::span<const tDiscreteDivisorTimebase> timebases, tCaseInsensitiveWString& json,
                                  tPlainStatus& status)
{
    write("integerDivisorDiscrete", "discreteDivisorTimebases", timebases, json, status);
}

void writeSingleRefClkCapsJSON(std::span<const tRangeDivisorSingleRefClkTimebase> timebases,
                               tCaseInsensitiveWString& json, tPlainStatus& status)
{
    write("integerDivisorRangeSingleRefClk", "rangeDivisorSingleRefClkTimebases", timebases, json, status);
}

}
