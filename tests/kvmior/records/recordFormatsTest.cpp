// The streams of the records are a contract with the driver's side. This table states it a second time, apart from the
// records' own lists of fields. A new record needs a row here.
#include "fixtures/refusedAllocations.h"
#include "fixtures/registeredRecords.h"
#include "fixtures/typedStreams.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvobxu/byteStreams.h"

#include <algorithm>
#include <map>
#include <sstream>

namespace
{

using nKVOBX100::iCloneableExternalizable;
using std::string;

// A format is a row of words:
//   u32 0 1 ~     a type, then the default of each field of that type; ~ is 0xFFFFFFFF
//   flag 0        a u8 that is 0 or 1
//   str8, str16   an empty text
//   guid, id      a null GUID, an empty identifier
//   [ ... ]       an empty list, and the format of its elements
const string base = " u32 ~ ";
// A fragment keeps a space at both ends, because the parser splits at white space and a fragment
// may stand right beside a bracket or another word. It also names its first type itself, so it
// doesn't depend on what precedes it.
const string tandemData = " id u32 ~ ";
// Two rows use this, those of tInputHWTSPControllerSettings and tCDIImmediateTransferSettings. The
// order test below names the same two, so a third user may need an entry there.
const string word128 = " u32 0 0 0 0 ";
const string wordAndBytes = " u32 0 u8 3 0 0 0 0 0 ";
const string wordsAndFlag = " u32 1 0 0 ~ ~ u8 0 u32 0 i32 -200361 ";
const string triggerEntry = " u32 0 0 0 i32 10280 0 ";
// Part of three rows: both Talsa subsystems and tInputTimingControllerSettings. A change here
// changes what is expected of all three.
const string timingEngineBlock = " u64 0 [" + triggerEntry +
                                 "] u32 1 0 i32 0 0 u32 0 0 0 1 0 0 0 0 0 0 i32 0 u32 1 0 0 0 i32 1 u32 0 0 0 0"
                                 " u32 0 u16 0 u8 0 u32 0 i32 0 u32 0 0 i64 -1 -1 u32 0 i64 -1"
                                 " u32 0 i32 0 -1 0 0 -1 -1 -1 0 -1 -1 -1 0 -1 0 -1 1 0 -1 -1 -1 0 -1 -1 -1 ";
// One element of counterList. It stands apart because the test of new list elements compares it
// with a lone tCounterConfiguration; the lists of new records are empty and wouldn't show these
// defaults.
const string counter = " u32 0 0 0 0 i32 0 0 1 0 0 2 u32 0 i32 0 u32 0 i32 0"
                       " i32 1 0 0 2 u32 0 i32 0 u32 0 i32 0 i32 1 0 0 2 u32 0 i32 0 u32 0 i32 0"
                       " i32 0 u32 0 0 i32 0 1 8 2 u32 0 i32 0 u32 0 i32 0"
                       " u32 0 0 0 0 i32 2 3 u32 0 0 0 u8 0 0 u32 1 flag 1 ";
const string counterList = " [" + counter + "] u32 0 0 0 i32 2 u32 0 ";
// Has a list of its own at the end. In a filled stream, two channels with two inner elements each
// give four inner values.
const string frontEndChannel = " i32 -10 i16 0 1 i32 10 i16 0 1 i32 0 257 0 u8 0 0 u32 1 flag 0 u32 0 i32 4"
                               " u32 0 0 0 0 0 0 0 0 i32 0 i32 0 i16 0 1 i32 45 0 12528 u32 0 [ u32 0 ] ";
const string dacChannel = " u32 0 i32 0 1 0 0 7 0 id ";
const string subsystemData = " id id u32 0 id u32 0 id u32 0 id u32 ~ ~ 0 ~ [ u32 0 ] [ u32 0 ] u32 ~ 0 0 0 ~ 0 ";
// One type word serves the values after it until the next type, so "flag 0 0" is two flags.
const string route = " [ str16 flag 0 ] guid flag 0 str16 flag 0 u32 0 flag 0 str8 flag 0 flag 0 0"
                     " i32 0 flag 0 i32 0 flag 0 i32 0 flag 0 str8 flag 0 flag 0 0 ";
// Already ends with base. The row of tKMODChassisImmedDigSettings puts its own fields after this
// and adds no second base, so there the u32 of base travels in the middle of the stream.
const string immediateDigital = " u32 0 0 0 0 0 0 id" + base;

// The key is the name by which create() makes the record. The fragments have to stay above the
// table: globals of one file are initialised in the order of their definition, and this
// initialiser reads them.
const std::map<string, string> formats = {
    // Identifiers
    {"nKVRTL100::tGUIDIdentifier", "guid"},
    {"nKVRTL100::tStringIdentifier", "str8"},
    {"nKVRTL100::tNumberIdentifier", "u32 ~"},
    {"nKVRTL100::tGeneralIdentifier", "id"},
    {"nKVMRX100::tKMODCartridgeLineFilterIdentifier", "u32 0"},
    {"nKVMRX100::tChangeDetectionResourceIdentifier", "u32 0"},

    // The framework's records
    {"nKVDGR110::tImmedDigSettings", immediateDigital},
    {"nKVDGR100::tImmedDigStreamSettings", "u32 0 ~ 0 4" + base},
    {"nKVDGR100::tDigStreamSettings", "u32 ~ 0 4 1" + base},
    {"nKVDGR100::tSplittingCombiningSettings", "[ u32 ~ 0 ] u32 4" + base},
    {"nKVCHC100::tChassisDeviceResetSentinelSettings", "guid" + base},
    {"nKVCHC100::tKMODChassisWatchdogManagerSettings", "u32 0 guid" + base},
    {"nKVCNR100::tConnectionReestablishingSettings", "guid" + base},
    {"nKVRTE220::tRoutingSettings", "guid str8 [ guid str8 ] u32 0 str8 str8 flag 0" + base},
    {"nKVTMX5R100::tFilterLineSettings", "guid u32 0 [ u32 ~ str16 guid u32 ~ guid u32 ~ guid u32 ~ 0 f64 0 ]" + base},
    {"nKVTMX5R100::tCounterSettings", "u32 0 0 u64 0 u32 0 0 0 i32 1 u32 0 0 0 1 0 0 0 0 0 0 id" + base},
    {"nKVRTE230::tTerminalOperationSettings", "u32 0 [ guid str8 ]" + base},
    {"nKVUKPRL100::tUserKernelProxyPrimitiveSettings", "u32 ~ str8" + base},
    {"nKVSCL100::tNetworkProxyPrimitiveSettings", "u32 ~ str8 u32 0 str8" + base},
    {"nKVUKPRL100::tDMAStreamSettings", "guid str8 [ u32 0 u64 0 ]" + base},

    // Supervisors of this process
    {"nKVMRX100::tDeferredRoutingSettings", "u32 0 0 [" + route + "] u32 0 0 ~ 0 [ guid ]" + base},
    {"nKVMRX100::tSyncPulseAndTriggerRoutingSettings", "guid u32 ~ ~ ~ str16 str16 str16 u32 1" + base},
    {"nKVMRX100::tKMODChassisSyncMonitorSettings", "u32 ~ str16 u32 1" + base},
    {"nKVMRX100::tHWTSPUserControllerSettings", "u32 1 str8 str8 str8" + base},
    {"nKVMRX100::tTimestampCorrelationSettings", "u32 ~ str16 str16 u32 16127 0 0 u64 0 0" + base},

    // Blocks of a module
    {"nKVMRX100::tTandemBatchSettings", "u32 0" + base},
    {"nKVMRX100::tKMODCartridgeFIFOSettings", "i32 0 1 u16 0 u8 16 u32 0" + tandemData + base},
    {"nKVMRX100::tKMODCartridgeMiscSettings", "u32 0 i32 0 0 0 u32 10 i32 0" + tandemData + base},
    {"nKVMRX100::tKMODCartridgeTimerSettings", tandemData + base},
    {"nKVMRX100::tKMODCartridgeProcessorSettings", "[ u32 0 ] u32 262143 0 0 0" + tandemData + "u32 0" + base},
    {"nKVMRX100::tKMODCartridgeSPISettings",
     "i32 -1 u32 0 i32 -1 u32 0 i32 0 u32 0 0 0 id u32 0 i32 0 str16 u32 1 ~" + base},
    {"nKVMRX100::tKMODCartridgeHSISettings",
     "u32 0 0 u32 0 i32 0 3 u32 7 1 0 i32 0 u32 1 i32 3 0 3 u32 0 0 i32 0 u32 7 3 0 16 7 u32 0 0 0 0"
     " id i32 0 str16 u32 ~" +
         base},
    {"nKVMRX100::tKMODCartridgeActionBitSettings", "id u32 ~ 0" + base},
    {"nKVMRX100::tKMODCartridgeDataMemorySettings", "id u32 ~ 0" + base},
    {"nKVMRX100::tKMODCartridgeDetectionSettings", "id" + base},
    {"nKVMRX100::tKMODCartridgeRemovalSettings", "id" + base},
    {"nKVMRX100::tKMODCartridgeBaseEEPROMSettings", "u32 0 ~ ~ ~" + base},
    {"nKVMRX100::tEEPROMSettings", "id i32 -1" + base},
    {"nKVMRX100::tTEDSSettings", "u32 ~ ~ ~ ~ id" + base},

    // Analog and counter input
    {"nKVMRX100::tAIScanningFrontEndSettings",
     "[" + frontEndChannel + "] i32 0 u32 0 0 8 0 u16 0 u32 0 0 1 12528 16095 0 0 0 id u32 0 1 ~ ~ ~" + base},
    {"nKVMRX100::tAnalogTriggerSettings", "i32 0 0 u32 0 0 i32 0 u32 0 ~ ~ ~ id" + base},
    {"nKVMRX100::tAISubsystemSettings", "i32 -1 u32 0 1 1 id id" + base},
    {"nKVMRX100::tCISubsystemSettings", "i32 -1 u32 0 1 id id" + base},
    {"nKVMRX100::tKMODCartridgeCICounterSettings", counterList + "id u32 0 1 ~ ~ ~" + base},
    {"nKVMRX100::tTalsaAISubsystemSettings", "i32 -1 u32 0 1 1" + wordsAndFlag + timingEngineBlock + "u32 0" +
                                                 wordAndBytes + wordAndBytes + "u32 0 32 0" + subsystemData + base},
    {"nKVMRX100::tTalsaCISubsystemSettings", "i32 -1 u32 0 1" + wordsAndFlag + counterList + timingEngineBlock +
                                                 "u32 0" + wordAndBytes + "u64 0 u32 0 100 0 0 i32 1 u32 ~ 4 0" +
                                                 wordAndBytes + "u32 0 32" + subsystemData + base},
    {"nKVMRX100::tInputRoutableResourceSettings", "id u32 ~" + base},

    // Analog output
    {"nKVMRX100::tAORefactorDACSettings", "[" + dacChannel + "] u32 ~ ~ ~ 1" + base},
    {"nKVMRX100::tMultiAO_DACSettings", "[ u32 0 ] [ u32 0 ]" + base},
    {"nKVMRX100::tAOImmedTransferSettings", "u32 0 0 0 ~ ~ str8 u32 0" + base},
    {"nKVMRX100::tKMODCartridgeAOScanlistSettings", "[ u32 0 ] id u32 0 1" + base},

    // Timing
    {"nKVMRX100::tInputTimingControllerSettings", timingEngineBlock + "id u32 ~ ~ ~ ~ 1" + base},
    {"nKVMRX100::tOutputTimingControllerSettings",
     "u32 0 0 0 0 i32 0 1 1 0 1 0 u32 2 i32 0 0 0 u32 1 i32 0 u32 0 [ u32 0 ] u32 1 i32 0 u32 0 0 0 0 u16 0 u64 0"
     " i32 0 u32 0 id u32 ~ 0 ~ 0 0 ~ ~ 0 0 1" +
         base},
    {"nKVMRX100::tTMX5InputTimingControllerSettings",
     "i32 0 0 u32 0 0 0 1 i32 0 u32 0 i32 0 u32 0 0 0 0 1 i32 0 u32 0 0 0 i32 0 u32 4 0 0 0 0 0 u64 0 u32 0 ~"
     " u32 0 0 i32 0 u32 0 id u32 0 ~ 0 0 0 0 0 ~ ~ 0 0" +
         base},
    {"nKVMRX100::tKMODCartridgeDSA_AOTimingControllerSettings",
     "u32 0 3 [ i32 0 ] [ u32 0 ] [ u32 0 ] u32 0 0 id u32 ~" + base},

    // Transfers
    {"nKVMRX100::tKMOD_DMAAdaptorSettings", wordAndBytes + "id u32 ~ 0 ~ 0" + base},
    {"nKVMRX100::tStreamFpgaSettings", "u32 0 0 u8 1 0 0 u32 0 0 guid" + base},
    {"nKVMRX100::tOutputDMATransferSettings", "i32 0 u32 0 i32 1 u32 0 0 u32 ~ ~ ~ id u32 ~ 0 ~" + base},
    {"nKVMRX100::tTMX5InputDMATransferSettings", "i32 2 u32 0 u32 ~ ~ id u32 ~ 0 ~" + base},
    {"nKVMRX100::tInputHWTSPControllerSettings",
     "u32 4 0 0 0 i32 1 1" + word128 + "u32 0 1 id u32 ~ ~ 0 ~ str8 str8" + base},
    {"nKVMRX100::tOutputHWTSPControllerSettings", "u32 4 100 0 i32 1 1 id u32 ~ ~ ~ 0 ~ str8 str8" + base},
    {"nKVMRX100::tBufferCoordinatorSettings", "u32 0 0 0 0" + base},
    {"nKVMRX100::tQernoSettings", "id u32 4091 127" + base},
    {"nKVMRX100::tCDI_DMATransferSettings", "id u32 ~ ~ i32 0 id" + base},
    {"nKVMRX100::tCDO_DMATransferSettings", "id u32 ~ ~ i32 0 0 0 id" + base},
    {"nKVMRX100::tCDI_FIFOSettings", "i32 0 u32 1 id" + base},
    {"nKVMRX100::tCDO_FIFOSettings", "i32 0 u32 1 id" + base},
    {"nKVMRX100::tCDIImmediateTransferSettings", "u32 ~ 0 i32 3 u32 0 0 0" + word128 + "id" + base},
    {"nKVMRX100::tCDOImmediateTransferSettings", "u32 ~ 0 i32 3 u32 0 0 0 id" + base},

    // Digital lines
    {"nKVMRX100::tKMODCartridgeLineFilterSettings", "u32 0 id" + base},
    {"nKVMRX100::tKMODCartridgeDIODirectionSettings", "u32 0 ~ ~ id u32 0 0 0 0 0 i32 0 str16 u32 0 guid u32 0" + base},
    {"nKVMRX100::tKMODChassisImmedDigSettings",
     immediateDigital + "[ u32 0 0 ] str16 i32 0 u32 0 0 [ u32 0 ] u32 0 id u32 1 0 0 0 0 ~"},
    {"nKVMRX100::tVardoChassisDOPrimingSettings", "u32 ~ ~ 0 0 0 0 [ u32 0 ] id" + base},
    {"nKVMRX100::tChangeDetectionSettings", "u32 ~ ~ ~ id u32 0 0 0 0 0 u64 0" + base},
    {"nKVMRX100::tTMX5ChangeDetectionSettings", "u32 0 i32 0 u32 0 0 0 u16 0 0 u32 0 0 u64 0 id u32 ~ ~ ~" + base},
    {"nKVMRX100::tKMODMultiCartridgeChangeDetectionSettings",
     "u32 0 0 0 u64 0 u32 0 0 id u32 ~ [ u32 0 ] u32 ~ 1" + base},

    // Synchronisation and routes
    {"nKVMRX100::tKMODSyncConnectionSettings", "[ guid ] [ u32 0 ] [ u32 0 ]" + base},
    {"nKVMRX100::tKMODCartridgeSyncPulseSettings", "u32 0 0 id" + base},
    {"nKVMRX100::tKMODChassisSyncPulseGeneratorSettings", "u32 0 0 id u32 1 0" + base},
    {"nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSettings", "u32 0 id u32 ~" + base},
    {"nKVMRX100::tChassisPeltoTimeTriggerSettings", "u64 0 id guid u32 ~ 0 0" + base},
    {"nKVMRX100::tChassisPeltoTimestampSettings", "u32 1 id" + base},
    {"nKVMRX100::tKMODDeferredFilterRouteSettings", "u32 ~ ~ [ str16 ] [ u32 0 ] guid u32 1" + base},
    {"nKVMRX100::tUserModeTimeTriggerCoordinatorSettings", "u32 ~ str16 u64 0 u32 0 [ u32 0 ] [ u32 0 ]" + base},
    {"nKVMRX100::tUserModeTimeSyncPulseCoordinatorSettings",
     "u32 ~ str16 u64 0 u32 0 [ u32 0 ] [ u32 0 ] u32 ~" + base},
    {"nKVMRX100::tEmptySettings", base},

    // Watchdog
    {"nKVMRX100::tKMODChassisWatchdogSettings", "u32 0 0 [ u8 0 ] id" + base},
    {"nKVMRX100::tKMODChassisWatchdogTaskCreationSettings",
     "[ str16 ] [ f64 0 ] [ str16 ] [ f64 0 ] [ str16 ] [ str16 ] [ u32 0 ] u32 ~ 0" + base},
    {"nKVMRX100::tKMODCartridgeAO_DSAWatchdogSettings", "[ i32 0 ] [ u32 0 ] id id u32 ~ ~ ~ ~" + base},
    {"nKVMRX100::tTandemMessagePersistenceSettings", "guid" + base},
};

// Makes a stream of a format: that of a new record, or one whose lists have two elements and whose values all differ.
class tStreamMaker
{
public:
    // The same format gives the same values each time, so a test can fill a record with one call
    // and compare it with the result of another.
    static tTypedValues defaults(const string& format) { return tStreamMaker(format, false)._values; }
    static tTypedValues filled(const string& format) { return tStreamMaker(format, true)._values; }

private:
    tStreamMaker(const string& format, bool filled) : _filled(filled)
    {
        std::istringstream words(format);
        addAll(words);
    }

    // Reads up to the bracket that closes the current list, or to the end of the text. The type is
    // local to the call: a list's elements have to begin with a type of their own, and after the
    // list the outer type still holds. "u32 0 ~" gives u32=0 and u32=4294967295.
    void addAll(std::istream& words)
    {
        for (string word, type; words >> word && word != "]";)
        {
            // The order of the tests matters. Identities and texts carry no default in the format,
            // so they have to be caught before the general case for letters, which would take them
            // for a type that waits for values. Numbers, a minus sign and ~ fall through to the
            // last branch.
            if (word == "[")
                addList(words);
            else if (word == "guid" || word == "id")
                addIdentity(word == "id");
            else if (word.starts_with("str"))
                add(word, "");
            else if (std::isalpha(word[0]))
                type = word;
            else
                add(type, word == "~" ? "4294967295" : word);
        }
    }

    void addList(std::istream& words)
    {
        // The stream of a list starts with the number of its elements.
        _values.push_back(_filled ? "u32=2" : "u32=0");
        const size_t withoutElements = _values.size();
        const auto element = words.tellg();
        // The element is read twice from the same place. As another() counts the values made so
        // far, the second element differs from the first: a filled "[ u32 0 ]" alone becomes
        // u32=2, u32=16908289, u32=16908290.
        addAll(words);
        addAll(words.seekg(element));
        // An empty list still has to be parsed to get past its closing bracket; what that added is
        // then cut off, and the count of 0 stays.
        if (!_filled) _values.resize(withoutElements);
    }

    void addIdentity(bool withNameAndIndex)
    {
        // A GUID streams as sixteen single bytes. An identifier adds a name and a number to it,
        // which makes eighteen values in all.
        for (int i = 0; i < 16; ++i) add("u8", "0");
        if (!withNameAndIndex) return;
        add("str8", "");
        add("u32", "4294967295");
    }

    void add(const string& type, const string& byDefault)
    {
        // A flag travels as a u8 and is told apart only in the format, where it limits the filled
        // value to 0 or 1.
        _values.push_back((type == "flag" ? "u8" : type) + "=" + (_filled ? another(type, byDefault) : byDefault));
    }

    string another(const string& type, const string& byDefault)
    {
        // The position in the stream goes into the numbers and texts, so two fields of one type
        // that change places are noticed.
        const int n = static_cast<int>(_values.size());
        // Only the opposite of the default shows that a flag was carried; another byte value would
        // not survive in a bool.
        if (type == "flag") return byDefault == "0" ? "1" : "0";
        // The length forces an allocation of its own for each text, which gives the test of
        // refused allocations something to refuse.
        if (type.starts_with("str")) return "too long to be stored in place " + std::to_string(n);
        if (type == "f64") return std::to_string(n + 0.5);
        // Gives 20 to 255, clear of the defaults of the u8 fields in the table, which go up to 16.
        // The values repeat after 236 positions, as 0 and 236 both give 20.
        if (type == "u8") return std::to_string(20 + n % 236);
        // Every byte of the wider numbers is in use.
        const int64_t high = type.ends_with("64") ? 0x0102030405060000 : type.ends_with("32") ? 0x01020000 : 0x1000;
        // Signed types get negative numbers, so a lost sign shows: at position 5 an i32 is
        // -16908293 and a u32 is 16908293.
        return std::to_string(type[0] == 'i' ? -high - n : high + n);
    }

    bool _filled;
    tTypedValues _values;
};

using tRecord = std::unique_ptr<iCloneableExternalizable>;

tRecord create(const string& name, tStatus2& status)
{
    return newInstanceOf<iCloneableExternalizable>(name, status);
}

tRecord createFilled(const string& name, tStatus2& status)
{
    // The record may be null, with the reason in status; callers have to check before they use it.
    // A name without a row makes at() throw.
    tRecord record = create(name, status);
    tTypedReader reader(tStreamMaker::filled(formats.at(name)));
    if (record) record->readExternal(reader, status);
    return record;
}

tVector<uint8_t> bytesOf(const iCloneableExternalizable& record, tStatus2& status)
{
    tVector<uint8_t> bytes;
    // Writes the plain bytes that would travel, without the type names which the typed streams
    // keep beside each value.
    nKVOBX100::tByteWriter writer(bytes);
    record.writeExternal(writer, status);
    return bytes;
}

tRecord receive(const string& name, std::span<const uint8_t> bytes, tStatus2& status)
{
    tRecord record = create(name, status);
    nKVOBX100::tByteReader reader(bytes);
    // A record whose reading failed is returned all the same, perhaps half filled, so the status
    // decides whether it may be used.
    if (record) record->readExternal(reader, status);
    return record;
}

template <class Check> void forEachRecord(Check check)
{
    // Each record gets a fresh status, which has to be free of errors and warnings at the end. A
    // failed ASSERT inside check leaves just that call, so the remaining records are still tested.
    for (const auto& [name, format] : formats)
    {
        SCOPED_TRACE(name);
        tStatus2 status;
        check(name, format, status);
        EXPECT_EQ(status.code(), 0);
    }
}

// Finds the fields that stream after one which lies behind them in their struct.
class tOrderCheck final : public tFields
{
public:
    static int stepsBackIn(nKVRTL100::tSettingsRecordBase& record)
    {
        // Makes two members of the base nameable here. The pointers formed through tAccess are
        // still pointers to members of the base, so they can be applied to a record that is no
        // tAccess.
        struct tAccess : nKVRTL100::tSettingsRecordBase
        {
            using tSettingsRecordBase::_allFields;
            using tSettingsRecordBase::_runtimePrimitiveID;
        };
        tOrderCheck check;
        // Has to be set before the fields are visited, since meet() compares each address with it.
        check._inherited = &(record.*&tAccess::_runtimePrimitiveID);
        (record.*&tAccess::_allFields)(check);
        return check._stepsBack;
    }

private:
    void meet(const void* field)
    {
        // This field belongs to the base and so lies before a record's own fields, yet it streams
        // after them. Counted, it would be a step back in nearly every record.
        if (field == _inherited) return;
        // std::less orders unrelated pointers too, which the plain operator doesn't promise. Each
        // field is compared with the one just before it: offsets 12, 8, 4, 0 make three steps
        // back.
        _stepsBack += std::less()(field, _last);
        _last = field;
    }

    void visit(bool& field) override { meet(&field); }
    void visit(int8_t& field) override { meet(&field); }
    void visit(uint8_t& field) override { meet(&field); }
    void visit(int16_t& field) override { meet(&field); }
    void visit(uint16_t& field) override { meet(&field); }
    void visit(int32_t& field) override { meet(&field); }
    void visit(uint32_t& field) override { meet(&field); }
    void visit(int64_t& field) override { meet(&field); }
    void visit(uint64_t& field) override { meet(&field); }
    void visit(float& field) override { meet(&field); }
    void visit(double& field) override { meet(&field); }
    // The address of the member counts, as the wrapper around it has no place in the record.
    void visit(nKVRTL100::tLowByte& field) override { meet(&field.member); }
    void visit(tNarrowString& field) override { meet(&field); }
    void visit(tCaseInsensitiveWString& field) override { meet(&field); }
    void visit(tGUID& field) override { meet(&field); }
    void visit(tGeneralIdentifier& field) override { meet(&field); }
    void visitList(iList& list) override
    {
        // The list object lies in the record, while its elements live elsewhere. They are
        // therefore checked apart, on a new element with a tOrderCheck that starts from nothing,
        // and only their count of steps is added. This also covers lists that are empty in a new
        // record.
        meet(list.address());
        tOrderCheck element;
        list.visitNewElement(element);
        _stepsBack += element._stepsBack;
    }
    bool entersGroups() const override { return true; }

    const void* _inherited = nullptr;
    const void* _last = nullptr;
    int _stepsBack = 0;
};

// The formats can't tell two fields of the same type and default apart, but their declarations can.
TEST(RecordFormats, fieldsStreamInTheOrderOfTheirDeclaration)
{
    // These two send the four words of a 128-bit value with the last one first, which makes three
    // steps back. The exact count is expected, so one more misplaced field still fails.
    const string withWord128[] = {"nKVMRX100::tInputHWTSPControllerSettings",
                                  "nKVMRX100::tCDIImmediateTransferSettings"};
    for (const string& name : registeredRecordNames())
    {
        tStatus2 status;
        const tRecord object = create(name, status);
        // Gives null for objects that are no settings records, such as the identifiers; they have
        // no _allFields to visit and are passed over. object keeps the ownership.
        auto* record = castTo<nKVRTL100::tSettingsRecordBase>(object.get());
        if (!record) continue;
        const int wordsThatTravelBackwards = std::ranges::count(withWord128, name) ? 3 : 0;
        EXPECT_EQ(tOrderCheck::stepsBackIn(*record), wordsThatTravelBackwards) << name;
    }
}

TEST(RecordFormats, coverEveryRegisteredRecord)
{
    const std::vector<string> registered = registeredRecordNames();
    for (const string& name : registered) EXPECT_TRUE(formats.contains(name)) << name << " needs a row in the table";
    // The loop finds records without a row. Equal sizes then rule out the reverse, a row whose
    // record is no longer registered.
    EXPECT_EQ(registered.size(), formats.size());
}

TEST(RecordFormats, aNewRecordStreamsItsDefaults)
{
    forEachRecord([](const string& name, const string& format, tStatus2& status) {
        const tRecord record = create(name, status);
        ASSERT_TRUE(record);
        // Compares types as well as values, so a field that changed its width is noticed even if
        // its default is still 0.
        EXPECT_EQ(typedStreamOf(*record, status), tStreamMaker::defaults(format));
    });
}

TEST(RecordFormats, aNewListElementHasItsDefaults)
{
    const auto expectDefaults = [](const auto& element, const string& format) {
        tStatus2 status;
        tTypedWriter writer;
        nKVRTL100::writeRecord(element, writer, status);
        EXPECT_EQ(writer.values, tStreamMaker::defaults(format));
    };
    // The lists of new records are empty, so the test before this one can't see the defaults of
    // their elements. The fragments fit as they are, because an element has no base at its end.
    expectDefaults(nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel(), frontEndChannel);
    expectDefaults(nKVMRX100::tAORefactorDACSettings::tChannelRecord(), dacChannel);
    expectDefaults(nKVMRX100::tCounterConfiguration(), counter);
    expectDefaults(nKVMRX100::tTriggerChannelEntry(), triggerEntry);
}

TEST(RecordFormats, everyValueSurvivesTheStreamAndAClone)
{
    forEachRecord([](const string& name, const string& format, tStatus2& status) {
        tRecord sent = createFilled(name, status);
        ASSERT_TRUE(sent);
        // One copy goes through the bytes and one through cloning, so an error in either way shows
        // by itself.
        const tRecord received = receive(name, bytesOf(*sent, status), status);
        const tRecord clone = cloneOf(*sent, status);
        // Destroyed before the comparison, so a copy that still pointed into the original would
        // not go unnoticed so easily.
        sent.reset();

        // Stops here on an error, as received or clone may then be null.
        ASSERT_EQ(status.code(), 0);
        EXPECT_EQ(typedStreamOf(*received, status), tStreamMaker::filled(format));
        EXPECT_EQ(typedStreamOf(*clone, status), tStreamMaker::filled(format));
        // Equal values aren't enough: the clone has to be of the same class too.
        EXPECT_EQ(clone->getClass(status).getName(), name);
    });
}

TEST(RecordFormats, readingLeavesNothingOfTheOldValue)
{
    forEachRecord([](const string& name, const string& format, tStatus2& status) {
        const tRecord record = createFilled(name, status);
        ASSERT_TRUE(record);
        // The record holds two elements in each list and long texts when the defaults are read
        // over them. Reading that appended to a list, or skipped an empty text, would leave
        // something of the old value.
        tTypedReader reader(tStreamMaker::defaults(format));
        record->readExternal(reader, status);
        EXPECT_EQ(typedStreamOf(*record, status), tStreamMaker::defaults(format));
    });
}

TEST(RecordFormats, aStreamThatIsCutAnywhereGivesAStatus)
{
    forEachRecord([](const string& name, const string&, tStatus2& status) {
        const tRecord sent = createFilled(name, status);
        ASSERT_TRUE(sent);
        const tVector<uint8_t> bytes = bytesOf(*sent, status);
        // Runs over each proper beginning of the stream, from no byte at all to one byte short.
        // The full length is left out because it has to succeed.
        for (size_t size = 0; size < bytes.size(); ++size)
        {
            // A status for each cut, as the outer one has to remain 0 for forEachRecord.
            tStatus2 cut;
            receive(name, {bytes.data(), size}, cut);
            ASSERT_TRUE(cut.code() == statuses::endOfBlock || cut.code() == statuses::outOfMemory)
                << "code " << cut.code() << " after " << size << " bytes";
        }
    });
}

TEST(RecordFormats, everyFailedAllocationIsReportedAndLeaksNothing)
{
    forEachRecord([](const string& name, const string&, tStatus2& status) {
        // Filled before allocations are refused, so the refusals fall on writing, receiving and
        // cloning.
        const tRecord sent = createFilled(name, status);
        ASSERT_TRUE(sent);
        expectEveryRefusedAllocationReported([&] {
            tStatus2 own;
            const tRecord received = receive(name, bytesOf(*sent, own), own);
            // Without a received record there is nothing to clone; own has to hold the error
            // already, which the next line checks.
            const tRecord clone = received ? cloneOf(*received, own) : nullptr;
            // Demands both directions: no clone without an error, and no error together with a
            // clone.
            EXPECT_EQ(clone == nullptr, own.isError());
            return own.code();
        });
    });
}

}
