// Takes a converter's offset out of a channel's readings: a hidden companion channel measures the module's own ground,
// and its reading is subtracted. All channels of a module share one companion, which goes with the last of them.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/inputExpressions.h"
#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMEX100
{

namespace autoZeroCode
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t once = 1;
inline constexpr uint32_t everyScan = 2;
}

class tAIAutoZeroSubExpert final : nKVEXL200::iAttributeObserver
{
public:
    ~tAIAutoZeroSubExpert() override;

    // The owner is the channel's name. It and the terminal have to outlive this.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const tCaseInsensitiveWString& owner,
                    const tAITerminalSubExpert&, tStatus2&);

    uint32_t computeAutoZeroModeCode(tStatus2&);
    // Channels without auto-zeroing go with any mode.
    void verifyModuleAutoZeroMode(bool isFirst, int32_t& common, tStatus2&);

    void insertSubtraction(const nKVEXS200::iInputExpression*& expression, tStatus2&);
    // The companion may be compiled after its owners, so its expression is fetched only when theirs is.
    void attachCompanionReading(bool& changed, tStatus2&);

    nKVEXL200::tAttributeObservable<int32_t> mode{attributes::autoZeroMode};
    tTextAttribute companionName{attributes::companionChannelName};

private:
    void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2&) override;
    void addCompanionChannel(tStatus2&);
    void removeCompanionChannel(tStatus2&);
    // An unknown mode gives the code, at the line.
    bool isOn(int32_t code, uint32_t line, tStatus2&);
    bool canBeZeroed() const { return !_terminal->measuresGround() && !_terminal->measuresColdJunction(); }

    const tExpertContext* _context = nullptr;
    nKVEXL200::iChannelTaskFacade* _task = nullptr;
    const tCaseInsensitiveWString* _owner = nullptr;
    const tAITerminalSubExpert* _terminal = nullptr;
    nKVEXL200::iChannelExpert* _companion = nullptr;
    nKVEXS200::tInputSubtractExpression _subtraction;
};

}
