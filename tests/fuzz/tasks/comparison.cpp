/*
 * Tells whether two tasks have come to the same result, and returns the differences as text, empty
 * when there are none. It compares the records byte by byte, then the control lists, then the
 * attributes that can be read. Two things may differ between equal tasks and are evened out on the
 * way: GUIDs are replaced before comparing, and IDs count as the same when they have the same
 * place in their own task. For a check against a new task, the given one is verified first, then
 * its channels and wishes are repeated on the new one, and the details are compared if both
 * verifications succeed.
 */
#include "fuzz/tasks/comparison.h"

#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/tmx5/cdio/attributeHashes.h"
#include "kvobxu/byteStreams.h"
#include "numberNames.h"

#include <cstring>
#include <regex>
#include <sstream>

using namespace nKVEXL200;
using nKVVLU100::iValue;

namespace
{

using tControlList = tVector<nKVRTL100::tControlOperation>;

// Some names are made of a GUID that is new each time. In a record they may be wide, with a 0 behind each letter.
std::string withoutNewNames(const std::string& text)
{
    // The second pattern is the first with a zero byte after each character. Either one matches
    // groups of 8, 4, 4, 4 and 12 digits, capitals only, so 36 narrow or 72 wide bytes shrink to
    // "(new)", equally on both sides.
    static const std::regex guid("[0-9A-F]{8}-([0-9A-F]{4}-){3}[0-9A-F]{12}|"
                                 "([0-9A-F]\\x00){8}-\\x00(([0-9A-F]\\x00){4}-\\x00){3}([0-9A-F]\\x00){12}");
    return std::regex_replace(text, guid, "(new)");
}

std::string bytesOf(const nKVRTL100::tPrimitiveSpecification& record)
{
    tStatus2 status;
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter writer(bytes);
    record.settings->writeExternal(writer, status);
    return withoutNewNames({bytes.begin(), bytes.end()});
}

// Cuts each unit to a char, so it is exact for ASCII only.
std::string ascii(tWideView text)
{
    return {text.begin(), text.end()};
}

// Holds references, so both sides must outlive it. The differences pile up in the stream, which
// makes an object good for one run.
class tRecordComparison
{
public:
    tRecordComparison(const tTaskRecords& before, const tTaskRecords& after) : _old(before), _new(after) {}

    std::string run()
    {
        compareRecords();
        return differences();
    }

protected:
    // Puts a blank behind each part and ends the line, as in "start list 3 4 ".
    void differ(const auto&... what) { ((_differences << what << ' '), ...) << '\n'; }

    // IDs are numbered afresh in each task, so their places are compared, not their values: 17 and
    // 42 are the same if each is the third of its task. placeOf is asked only for IDs that are
    // there.
    bool areSameIDs(uint32_t ofOld, uint32_t ofNew) const
    {
        const nKVRTL100::tPrimitiveIDs &old = _old.primitiveIDs(), &fresh = _new.primitiveIDs();
        return old.has(ofOld) && fresh.has(ofNew) && old.placeOf(ofOld) == fresh.placeOf(ofNew);
    }

    void compareRecords()
    {
        const auto old = _old.records(), fresh = _new.records();
        if (old.size() != fresh.size()) differ("number of records", old.size(), fresh.size());
        // Goes on after a difference in number, up to the shorter list, to show where the records
        // part. A different class name ends it, as the records after it would be out of step.
        for (size_t i = 0; i < std::min(old.size(), fresh.size()); ++i)
        {
            const char* name = old[i].supervisorClassName.c_str();
            if (old[i].supervisorClassName != fresh[i].supervisorClassName)
                return differ("record", i, name, fresh[i].supervisorClassName.c_str());
            const std::string was = bytesOf(old[i]), is = bytesOf(fresh[i]);
            if (was.size() != is.size()) differ(name, "size", was.size(), is.size());
            // Has no increment of its own: the place moves by one after an equal byte, and behind
            // the whole ID after an equal ID. The first real difference ends the comparison of all
            // records.
            for (size_t at = 0; at < std::min(was.size(), is.size());)
                if (was[at] == is[at])
                    ++at;
                else if (const size_t end = endOfSameID(was, is, at))
                    at = end;
                else
                    return differ(name, "from byte", at, int{static_cast<uint8_t>(was[at])},
                                  int{static_cast<uint8_t>(is[at])});
        }
    }

    std::string differences() const { return _differences.str(); }

private:
    // 0 when the bytes around this one are no ID.
    size_t endOfSameID(const std::string& was, const std::string& is, size_t at) const
    {
        // The differing byte may be any of the four of an ID, so each window that covers it is
        // tried: for byte 10 those from 7 to 10, for byte 2 those from 0. The end returned lies
        // beyond the byte, so the caller moves on, and is at least 4, which leaves 0 free for
        // "none".
        for (size_t first = at < 3 ? 0 : at - 3; first <= at && first + 4 <= std::min(was.size(), is.size()); ++first)
        {
            uint32_t ofOld, ofNew;
            // Copied, since an ID may lie at any offset and an unaligned read through a pointer is
            // undefined.
            std::memcpy(&ofOld, &was[first], 4);
            std::memcpy(&ofNew, &is[first], 4);
            if (areSameIDs(ofOld, ofNew)) return first + 4;
        }
        return 0;
    }

    const tTaskRecords& _old;
    const tTaskRecords& _new;
    std::ostringstream _differences;
};

// Adds control lists and attributes to the comparison of records. It keeps its own references
// because valueOf needs the tasks as tTask, not const, while the base sees just their records.
class tComparison : tRecordComparison
{
public:
    tComparison(tTask& before, tTask& after) : tRecordComparison(before, after), _old(before), _new(after) {}

    std::string run()
    {
        compareRecords();
        compareLists("commit", _old.controlLists().commit, _new.controlLists().commit);
        compareLists("start", _old.controlLists().start, _new.controlLists().start);
        compareLists("stop", _old.controlLists().stop, _new.controlLists().stop);
        compareLists("uncommit", _old.controlLists().uncommit, _new.controlLists().uncommit);
        compareValues(onTiming());
        compareValues(onDevice());
        for (const auto* channel : _old.channels()) compareValues({tAttributeScope::oneChannel, channel->name});
        for (const tExpertTree::tNode& node : _old.experts().nodes())
        {
            // The scopes without a name were compared above; here come the named nodes that carry
            // channels.
            if (node.isRoot() || node.channels == 0) continue;
            compareValues(onTiming(node.name));
            compareValues(onDevice(node.name));
        }
        return differences();
    }

private:
    void compareLists(const char* name, const tControlList& old, const tControlList& fresh)
    {
        const bool isSame = std::ranges::equal(old, fresh, [&](const auto& was, const auto& is) {
            return was.code == is.code && areSameIDs(was.runtimePrimitiveID, is.runtimePrimitiveID);
        });
        // The lengths are all that is told, so "start list 3 3" means that the operations
        // themselves differ.
        if (!isSame) differ(name, "list", old.size(), fresh.size());
    }

    void compareValues(const tAttributeScope& scope)
    {
        for (const uint32_t id : attributeIDs())
        {
            const std::string was = valueOf(_old, scope, id), is = valueOf(_new, scope, id);
            if (was == is) continue;
            const char *wasEnd = nullptr, *isEnd = nullptr;
            const auto ofOld = static_cast<uint32_t>(std::strtoul(was.c_str(), const_cast<char**>(&wasEnd), 10));
            const auto ofNew = static_cast<uint32_t>(std::strtoul(is.c_str(), const_cast<char**>(&isEnd), 10));
            // Different texts are excused if both are numbers to their very end and IDs with the
            // same place. An error text or a list stops the parsing early and is reported.
            if (*wasEnd != 0 || *isEnd != 0 || !areSameIDs(ofOld, ofNew))
                differ("attribute", id, "of", ascii(scope.names), was, is);
        }
    }

    static std::string valueOf(tTask& task, const tAttributeScope& scope, uint32_t id)
    {
        tStatus2 status;
        const iValue value = task.getAttribute(scope, id, status);
        // A refusal becomes text too, so two tasks that refuse an attribute with the same code
        // agree.
        return status.isError() ? "error " + std::to_string(status.code()) : withoutNewNames(textOf(value));
    }

    static std::string textOf(const iValue& value)
    {
        // A lambda can't name itself, so it gets itself as an argument to descend into lists.
        const auto write = [](auto& self, const auto& part) -> std::string {
            using T = std::remove_cvref_t<decltype(part)>;
            // Must come before the test for arithmetic types: std::to_string writes six decimals,
            // which would turn 1e-7 into 0. With 17 digits, different numbers get different texts.
            if constexpr (std::is_same_v<T, double>)
            {
                char text[32];
                std::snprintf(text, sizeof text, "%.17g", part);
                return text;
            }
            else if constexpr (std::is_arithmetic_v<T>)
                return std::to_string(part);
            else if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
                return '"' + ascii(part) + '"';
            else if constexpr (std::is_same_v<T, tSSTimeAbsolute>)
                return std::to_string(part.seconds) + "s" + std::to_string(part.fraction);
            else
            {
                std::string list = "[";
                for (const auto& each : part) list += self(self, each) + " ";
                return list + "]";
            }
        };
        return std::visit([&](const auto& content) { return write(write, content); }, value.content());
    }

    tTask& _old;
    tTask& _new;
};

void copyChannels(const tTask& task, tTask& into, tStatus2& status)
{
    for (const auto* channel : task.channels())
    {
        std::u16string names;
        for (const tCaseInsensitiveWString& physical : channel->physicalChannelNames)
            names.append(names.empty() ? u"" : u",")
                .append(channel->endpointDevice.units())
                .append(u"/")
                .append(physical.units());
        // Each channel is made as one, however many physical channels it has: b and c of device A
        // become "A/b,A/c". It keeps its name, by which the attributes are looked up later.
        into.createChannels(names, {.name = channel->name, .asOneChannel = true}, status);
    }
}

}

std::vector<std::string> recordsOf(const tTask& task)
{
    std::vector<std::string> records;
    for (const nKVRTL100::tPrimitiveSpecification& record : task.records()) records.push_back(bytesOf(record));
    return records;
}

const std::vector<uint32_t>& attributeIDs()
{
    static const std::vector<uint32_t> ids = [] {
        using namespace nKVMEX100::hashes;
        const nKVMEX100::tAttributeHash lists[] = {
            tKMODCartridgeAIChannelExpertAttributeHash(), tKMODChassisAIChannelExpertAttributeHash(),
            tKMODChassisAITimingExpertAttributeHash(),    tKMODCartridgeAOChannelExpertAttributeHash(),
            tKMODChassisAOChannelExpertAttributeHash(),   tKMODChassisAODeviceExpertAttributeHash(),
            tKMODChassisCIChannelExpertAttributeHash(),   tTMX5CDIOInputTimingExpertAttributeHash(),
            tTMX5CDIOOutputTimingExpertAttributeHash()};
        std::vector<uint32_t> found;
        // Tries every number below 0x4000 and keeps those that a list serves or that have a name.
        // This is done once, at the first call.
        for (uint32_t id = 0; id < 0x4000; ++id)
            if (std::ranges::any_of(lists, [&](const auto& list) { return list.indexOf(id) != list.notServed; }) ||
                !nameOf("attributes", id).empty())
                found.push_back(id);
        return found;
    }();
    return ids;
}

std::string differenceOfRecords(const tTaskRecords& before, const tTaskRecords& after)
{
    return tRecordComparison(before, after).run();
}

std::string differenceOf(tTask& before, tTask& after)
{
    return tComparison(before, after).run();
}

std::string differenceFromNewTask(tTask& task)
{
    tStatus2 dropped, verdict, ofNew;
    task.unreserve(dropped);
    task.verify(verdict);

    tTask fresh;
    copyChannels(task, fresh, ofNew);
    for (const tTaskWish& wish : task.wishes().all())
    {
        // A wish that another one has made senseless stays with the task.
        tStatus2 refusal;
        fresh.setAttribute(wish.scope(), wish.id, wish.value, refusal);
        // Each wish has its own status, so one refusal doesn't stop the next wish. Other refusals
        // count towards the verdict on the new task.
        if (refusal.code() != statuses::attributeNotSupported) ofNew.merge(refusal);
    }
    fresh.verify(ofNew);

    if (verdict.code() != ofNew.code())
        return "verdict " + std::to_string(verdict.code()) + ", of a new task " + std::to_string(ofNew.code());
    // Two tasks that fail with the same code count as equal, and their records aren't compared.
    return verdict.isError() ? "" : differenceOf(task, fresh);
}
