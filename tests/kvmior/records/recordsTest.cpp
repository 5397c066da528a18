// What single records do beyond their formats.
#include "fixtures/typedStreams.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "os/allocationScript.h"

using namespace nKVMRX100;

namespace
{

// Gives the code that writing the record leaves in a fresh status, so 0 means that nothing was
// reported. The written values are dropped.
int32_t codeOfWriting(const nKVRTL100::iPrimitiveSettings& record)
{
    tStatus2 status;
    typedStreamOf(record, status);
    return status.code();
}

TEST(DACRecords, holdALackOfMemoryForLifeButDoNotPassItOn)
{
    tMultiAO_DACSettings record;
    EXPECT_EQ(codeOfWriting(record), 0);
    // The next allocation is refused, which is the one that append needs. Nothing is reported at
    // that point, as append takes no status.
    nAllocationScript::refuse(1);
    record.dacIDs.append(1);

    tStatus2 status;
    EXPECT_EQ(typedStreamOf(record, status), tTypedValues());
    EXPECT_EQ(status.code(), statuses::outOfMemory);
    EXPECT_STREQ(status.component(), "kvmrxu");
    EXPECT_STREQ(status.path(), "source\\kvmior\\aoRefactor\\tMultiAO_DACSettings");

    // Assigning an empty record doesn't lift the mark, which belongs to the object and not to its
    // contents. The lines below show the other half: neither assignment nor copy construction
    // takes the mark over from the source.
    record = tMultiAO_DACSettings();
    EXPECT_EQ(codeOfWriting(record), statuses::outOfMemory);
    tMultiAO_DACSettings assigned;
    assigned = record;
    EXPECT_EQ(codeOfWriting(assigned), 0);
    EXPECT_EQ(codeOfWriting(tMultiAO_DACSettings(record)), 0);
}

TEST(DACRecords, holdALackOfMemoryWhileReading)
{
    tAORefactorDACSettings record;
    tTypedReader reader({"u32=1000"});
    tStatus2 status;
    record.readExternal(reader, status);
    EXPECT_STREQ(status.path(), "source\\kvmior\\aoRefactor\\tAORefactorDACSettings");
    // Emptying the list doesn't help either. The failure met while reading stays with the record
    // and shows when it is written.
    record.channels.clear();
    EXPECT_EQ(codeOfWriting(record), statuses::outOfMemory);
}

TEST(ImmediateDigitalRecord, reportsANameOrPairWithoutMemoryAndIsNotSentCut)
{
    tKMODChassisImmedDigSettings named, paired;
    tStatus2 naming, pairing;
    nAllocationScript::refuse(1);
    named.setName(u"a name that needs memory", naming);
    nAllocationScript::refuse(1);
    // getLinesBySlot reports before append runs, so this call leaves 0 in pairing. The failed
    // append shows at the next call that is given a status.
    paired.getLinesBySlot(pairing).append({1, 0xFF});
    EXPECT_EQ(pairing.code(), 0);
    paired.getLinesBySlot(pairing);

    for (const int32_t code : {naming.code(), pairing.code(), codeOfWriting(named), codeOfWriting(paired)})
        EXPECT_EQ(code, statuses::outOfMemory);
}

TEST(Word128, travelsMostSignificantWordFirst)
{
    tStatus2 status;
    tTypedWriter writer;
    // Element 0 is the least significant word, so it leaves last.
    nKVRTL100::writeRecord(tWord128{{0, 1, 2, 3}}, writer, status);
    EXPECT_EQ(writer.values, (tTypedValues{"u32=3", "u32=2", "u32=1", "u32=0"}));
}

TEST(ProcessorRuntimeData, castsToItselfAndItsBaseOnly)
{
    tKMODCartridgeProcessorRuntimeData data;
    tGenericTandemRuntimeData& generic = data;
    EXPECT_EQ(generic.___CPPKRLDynamicCast(&tKMODCartridgeProcessorRuntimeData::___classID), &data);
    EXPECT_EQ(generic.___CPPKRLDynamicCast(&tGenericTandemRuntimeData::___classID), &generic);
    EXPECT_EQ(generic.___CPPKRLDynamicCast(&tObject::___classID), nullptr);
}

TEST(LineIdentifiers, areEqualInClassAndValueAndAllHashToZero)
{
    tKMODCartridgeLineFilterIdentifier filter, sameFilter, otherFilter;
    tChangeDetectionResourceIdentifier detection;
    filter.value = sameFilter.value = detection.value = 5;
    otherFilter.value = 6;
    EXPECT_TRUE(filter.equalTo(&sameFilter));
    EXPECT_FALSE(filter.equalTo(&otherFilter));
    // Both hold 5, so the class alone makes them differ.
    EXPECT_FALSE(filter.equalTo(&detection));
    EXPECT_FALSE(detection.equalTo(nullptr));
    // With one hash for different values, equalTo has to tell identifiers apart.
    EXPECT_EQ(filter.getHashCode(), 0u);
    EXPECT_EQ(detection.getHashCode(), 0u);
}

}
