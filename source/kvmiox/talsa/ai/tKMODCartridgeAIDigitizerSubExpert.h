// The converter of an analog-input module: owns the module's channels, puts them in order, and fills the front-end
// record from them. While the task holds the hardware it tells which channels report a fault, such as an open
// thermocouple.
#pragma once

#include "kvaqxfu/physicalChannels.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/ai/tAIScanlist.h"

namespace nKVMEX100
{

class iCalibrationDataRetriever;
struct tExpertContext;
class tModuleBlocks;

class tKMODCartridgeAIDigitizerSubExpert final : private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    tKMODCartridgeAIDigitizerSubExpert();
    tKMODCartridgeAIDigitizerSubExpert(const tKMODCartridgeAIDigitizerSubExpert&) = delete;
    tKMODCartridgeAIDigitizerSubExpert& operator=(const tKMODCartridgeAIDigitizerSubExpert&) = delete;

    void initialize(const tExpertContext&, tMIOAttributeMap& deviceAttributes, tStatus2&);
    // Tells the front-end record where to find the module's blocks.
    void setModuleSettingsIDs(const tModuleBlocks&);
    void setSlowMode(bool, tStatus2&);

    tAIScanlist& scanlist() { return _scanlist; }
    const tAIScanlist& scanlist() const { return _scanlist; }
    tAIScanlist::tChannel* createChannelExpert(const tCaseInsensitiveWString& name,
                                               const nKVEXL200::tPhysicalChannelConfiguration&,
                                               iCalibrationDataRetriever*, nKVEXL200::iChannelExpert* parent,
                                               tStatus2&);
    void removeChannelExpert(const tCaseInsensitiveWString& name);

    // Settles how wide the samples are, and in which order they come.
    void arrangeChannels(tStatus2&);
    // Answers the samples per second that the module will send. `all` is the number of channels in the task; `fewest`
    // and `most` are the numbers on the modules with the fewest and the most.
    double computeDataRate(uint32_t all, uint32_t fewest, uint32_t most, tStatus2&);
    // Fills the front-end record from the settings of the channels, and hands it over.
    void commitScanningFrontEnd(bool usesCartridgeTimer, double sampleRate, tStatus2&);
    void withdrawScanningFrontEnd(tStatus2& status) { _frontEnd.uncommit(status); }

private:
    static constexpr size_t statusListCount = 12;

    void rejectDuplicatePhysicalChannel(const tCaseInsensitiveWString& name,
                                        const nKVEXL200::tPhysicalChannelConfiguration&, tStatus2&) const;
    void moveGroundReferenceFirst(tStatus2&);
    void fillChannels(double sampleRate, tStatus2&);
    void fillConverter(bool usesCartridgeTimer, tStatus2&);
    void retrieve(iAttribute&, tStatus2&) override;
    tVector<tCaseInsensitiveWString> askForChannels(uint32_t operation, bool onlyWithLeadOffsetSwitch, tStatus2&);

    const tExpertContext* _context = nullptr;
    tSettingsManager<nKVMRX100::tAIScanningFrontEndSettings> _frontEnd;
    tU32Attribute _frontEndID;
    std::array<tTextListAttribute, statusListCount> _statusLists;
    uint32_t _idleTicks = 0;
    tAIScanlist _scanlist;
};

}
