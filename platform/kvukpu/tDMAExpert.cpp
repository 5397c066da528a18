#include "kvukpu/tDMAExpert.h"

#include "numbers/controls.h"
#include "numbers/values.h"

namespace nKVUKPRL100
{

PLATFORM_CLASS_KEY(tDMAStreamSettings);
static const tRegistration<tDMAStreamSettings> registration{"nKVUKPRL100::tDMAStreamSettings"};

std::optional<uint64_t> tDMAStreamSettings::number(tDMASetting setting) const
{
    const tEntry* entry = std::ranges::find(told, static_cast<uint32_t>(setting), &tEntry::setting);
    return entry == told.end() ? std::nullopt : std::optional(entry->bits);
}

std::optional<double> tDMAStreamSettings::real(tDMASetting setting) const
{
    const std::optional<uint64_t> bits = number(setting);
    return bits ? std::optional(std::bit_cast<double>(*bits)) : std::nullopt;
}

uint32_t tDMAStreamSettings::scanBytes() const
{
    return static_cast<uint32_t>(number(tDMASetting::scanBytes).value_or(0));
}

uint64_t tDMAStreamSettings::bufferScans() const
{
    return number(tDMASetting::bufferScans).value_or(0);
}

// A task that starts again and again has no last scan either.
bool tDMAStreamSettings::isEndless() const
{
    return number(tDMASetting::endless).value_or(0) != 0 || number(tDMASetting::retriggerable).value_or(0) != 0 ||
           number(tDMASetting::acquisitionType) == uint64_t{values::acquisitionType::continuous};
}

bool tDMAStreamSettings::overwrites() const
{
    return number(tDMASetting::overwrites).value_or(0) != 0 ||
           number(tDMASetting::overwriteMode) == uint64_t{values::overwriteMode::overwrite};
}

bool tDMAStreamSettings::regenerates() const
{
    return number(tDMASetting::regenerates).value_or(0) != 0 ||
           number(tDMASetting::regenerationMode) == uint64_t{values::regenerationMode::allow};
}

int32_t tDMAStreamSettings::overflowError() const
{
    const std::optional<uint64_t> code = number(tDMASetting::overflowError);
    return code ? static_cast<int32_t>(*code) : statuses::inputOverflow;
}

}

namespace nKVUKPDX100
{

using nKVEXS200::tStreamFlavor;
using nKVRTE220::iPrimitiveSettingsManager;
using nKVUKPRL100::tDMAStreamSettings;

PLATFORM_CLASS_KEY(tDMAExpert);

void* tDMAExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iControlProviderExpert, iTerminalProviderExpert>(this, key);
}

std::unique_ptr<tDMAExpert> tDMAExpert::createInputExpert(iPrimitiveSettingsManager& task, const tGUID& device,
                                                          tStatus2& status)
{
    return create(tStreamFlavor::bufferInput, task, device, status);
}

std::unique_ptr<tDMAExpert> tDMAExpert::createOutputExpert(iPrimitiveSettingsManager& task, const tGUID& device,
                                                           tStatus2& status)
{
    return create(tStreamFlavor::bufferOutput, task, device, status);
}

std::unique_ptr<tDMAExpert> tDMAExpert::create(tStreamFlavor flavor, iPrimitiveSettingsManager& task,
                                               const tGUID& device, tStatus2& status)
{
    if (status.isError()) return nullptr;
    std::unique_ptr<tDMAExpert> expert = takeNew(new tDMAExpert(task), status);
    const uint32_t id = task.allocateRuntimePrimitiveID(status);
    if (status.isError()) return nullptr;

    expert->_terminal = {nKVRTL100::tEnvironmentID::kernelMode(), 0, id, flavor};
    expert->_record.device = device;
    expert->_record.setRuntimePrimitiveID(id, status);
    return expert;
}

tDMAExpert::~tDMAExpert()
{
    if (getStreamID() == noRuntimePrimitiveID) return;
    withDroppedStatus([&](tStatus2& own) { _task.freeRuntimePrimitiveID(getStreamID(), own); });
}

// A setting that is told again moves to the end of the list.
void tDMAExpert::set(std::initializer_list<tDMAValue> values, tStatus2& status)
{
    if (status.isError()) return;
    tVector<tDMAStreamSettings::tEntry>& told = _record.told;
    for (const tDMAValue& value : values)
    {
        const auto setting = static_cast<uint32_t>(value.setting);
        auto* earlier = std::ranges::find(told, setting, &tDMAStreamSettings::tEntry::setting);
        if (earlier != told.end())
            *std::rotate(earlier, earlier + 1, told.end()) = {setting, value.bits};
        else if (!told.tryAppend({setting, value.bits}))
            report(status, statuses::outOfMemory);
    }
}

void tDMAExpert::forget(std::initializer_list<tDMASetting> settings)
{
    tVector<tDMAStreamSettings::tEntry>& told = _record.told;
    for (const tDMASetting setting : settings)
        if (const auto* entry =
                std::ranges::find(told, static_cast<uint32_t>(setting), &tDMAStreamSettings::tEntry::setting);
            entry != told.end())
            told.erase(entry);
}

void tDMAExpert::setAddress(const tNarrowString& address, tStatus2& status)
{
    tNarrowString copy = address;
    if (checkAllocation(copy, status)) _record.address = std::move(copy);
}

void tDMAExpert::compile(tStatus2& status)
{
    if (_record.scanBytes() == 0 || _record.bufferScans() == 0) report(status, statuses::internalFault);
    if (status.isError()) return;

    _terminal.rawDataWidth = _record.scanBytes();
    if (_added) return _task.updatePrimitiveSettings(_record, _terminal.environment, 1, status);
    const std::string_view supervisor = _terminal.isInput() ? nKVUKPRL100::inputStreamSupervisorClassName
                                                            : nKVUKPRL100::outputStreamSupervisorClassName;
    _task.addPrimitiveSettings(_record, supervisor, _terminal.environment, status);
    _added = !status.isError();
}

void tDMAExpert::release(tStatus2& status)
{
    if (status.isError() || !std::exchange(_added, false)) return;
    _task.removePrimitiveSettings(getStreamID(), _terminal.environment, status);
}

void tDMAExpert::addTerminals(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>& terminals, bool& handled,
                              tStatus2& status)
{
    if (status.isError() || !_added) return;
    handled = true;
    terminals.add(&_terminal, status);
}

void tDMAExpert::addOperation(tOperations& operations, uint32_t code, tStatus2& status) const
{
    if (_added && !status.isError()) operations.add({getStreamID(), code}, status);
}

void tDMAExpert::addCommitControlOperations(tOperations& operations, tStatus2& status)
{
    addOperation(operations, controls::supervisor::commit, status);
}

void tDMAExpert::addStartControlOperations(tOperations& operations, tStatus2& status)
{
    addOperation(operations, controls::supervisor::start, status);
}

void tDMAExpert::addStopControlOperations(tOperations& operations, tStatus2& status)
{
    addOperation(operations, controls::supervisor::stop, status);
}

void tDMAExpert::addUncommitControlOperations(tOperations& operations, tStatus2& status)
{
    addOperation(operations, controls::supervisor::uncommit, status);
}

}
