// Takes a converter's offset out of a channel's readings. When the user turns auto-zero on, the task gets a hidden
// *companion channel* that measures the module's own ground, and its reading is subtracted. All channels of a module
// share one companion, which the task removes with the last of them.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/inputExpressions.h"
#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMEX100
{

// How often the ground is measured, as the front end's record says it.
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

    // The owner is the name of the channel, by which the task knows who uses the companion. It and the terminal have to
    // outlive this object.
    void initialize(const tExpertContext&, tMIOAttributeMap&, const tCaseInsensitiveWString& owner,
                    const tAITerminalSubExpert&, tStatus2&);

    // Answers an autoZeroCode. Ground and cold-junction channels aren't zeroed themselves, and refuse a user who asks
    // for it.
    uint32_t computeAutoZeroModeCode(tStatus2&);
    // Refuses a mode that differs from the one that earlier channels of the module have. A channel without auto-zero
    // goes with any mode.
    void verifyModuleAutoZeroMode(bool isFirst, int32_t& common, tStatus2&);

    // Puts the subtraction behind the channel's expression, if auto-zero is on.
    void insertSubtraction(const nKVEXS200::iInputExpression*& expression, tStatus2&);
    // Completes the subtraction with the companion's expression. The companion may be compiled after the channels that
    // use it, so this can only be done when somebody asks for theirs.
    void attachCompanionReading(bool& changed, tStatus2&);

    nKVEXL200::tAttributeObservable<int32_t> mode{attributes::autoZeroMode};
    tTextAttribute companionName{attributes::companionChannelName};

private:
    void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2&) override;
    void addCompanionChannel(tStatus2&);
    void removeCompanionChannel(tStatus2&);
    // Whether a mode is chosen that zeroes. An unknown mode is reported with the given code and line.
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
