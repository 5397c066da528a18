/*
 * Holds the chassis's side of a digital channel whose lines belong to a module. The first expert
 * adds three attributes to those of its base class and looks them up before it asks the base. The
 * second can move a line to another node of the line tree: the channel's line, its tristate
 * committal and the tree all refer to the node, so replaceLineNode changes them together.
 */
#include "kvmiox/talsa/dio/chassisDIOChannels.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

// Applies the tristate attribute of a line that may move to another port.
class tVardoChassisTristateCommittal final : public tTristateCommittal
{
public:
    static inline tClassKey<tVardoChassisTristateCommittal> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTristateCommittal>(this, key); }

    using tTristateCommittal::tTristateCommittal;

    void relocateLine(tLineNode& newNode, bool tristated)
    {
        // From here on the committal works on the new node. The flag is only copied, so that the
        // node starts with the state the line already had.
        _line = &newNode;
        newNode.tristated = tristated;
    }
};

const tRegistration<tKMODChassisDIOChannelExpert> chassisChannel{"nKVMEX100::tKMODChassisDIOChannelExpert"};
const tRegistration<tVardoChassisDIOChannelExpert> vardoChannel{"nKVMEX100::tVardoChassisDIOChannelExpert"};

}

void tKMODChassisDIOChannelExpert::initialize(const tDigDeviceParts& parts, const tCaseInsensitiveWString& name,
                                              tLineNames names, tStatus2& status)
{
    tCDIOChannelExpert::initialize(parts, name, names, status);
    if (status.isError()) return;
    spiID.owner = slotIndex.owner = syncUnlockBehavior.owner = parts.task;
    // Placeholders until the module's channel writes the real SPI primitive and slot with
    // setByExpert.
    spiID.setAllValues(noRuntimePrimitiveID, status);
    slotIndex.setAllValues(0, status);
    syncUnlockBehavior.setAllValues(values::syncUnlockBehavior::monitor, status);
    if (_correlated.context().remote) syncUnlockBehavior.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

iAttribute* tKMODChassisDIOChannelExpert::getAttributePtr(uint32_t id, tStatus2& status)
{
    // The three attributes of this class win over the base, which is asked only when none of them
    // has the ID.
    iAttribute* own = attributeWithID(ownAttributes(), id, status);
    return own ? own : tCDIOChannelExpert::getAttributePtr(id, status);
}

iAttribute* tKMODChassisDIOChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* own = attributeWithID(ownAttributes(), id, status);
    return own ? own : tCDIOChannelExpert::queryChannelAttributePtr(id, status);
}

void tKMODChassisDIOChannelExpert::beginAttributeTransaction(uint32_t id, tStatus2& status)
{
    if (id != attributes::doLinePeriod) tCDIOChannelExpert::beginAttributeTransaction(id, status);
}

void tKMODChassisDIOChannelExpert::endAttributeTransaction(uint32_t id, tStatus2& status)
{
    if (id != attributes::doLinePeriod) tCDIOChannelExpert::endAttributeTransaction(id, status);
}

std::unique_ptr<tTristateCommittal> tVardoChassisDIOChannelExpert::_createTristateCommittal(tLineNode& line,
                                                                                            tStatus2& status)
{
    // replaceLineNode casts the committal back to this type, so every line has to get this one.
    return takeNew(new tVardoChassisTristateCommittal(*_parts->tristateHelper, line), status);
}

bool tVardoChassisDIOChannelExpert::replaceLineNode(const tLineNode& oldNode, tLineNode& newNode, tStatus2& status)
{
    const auto* found = std::ranges::find_if(_lines, [&](const auto& line) { return line->node == &oldNode; });
    if (status.isError() || found == _lines.end() || &oldNode == &newNode) return false;

    tDigLineInfo& line = **found;
    const bool tristated = line.tristate.getValue(status) != 0;
    // The cast comes before the first change, so a failure here leaves the line with its old node
    // and name.
    auto* committal = castTo<tVardoChassisTristateCommittal>(line.committal.get(), status);
    if (!committal) return false;
    newNode.name = std::move(line.node->name);
    line.node = &newNode;
    committal->relocateLine(newNode, tristated);
    // Has to be last: this destroys the old node, which the line and its committal used until now,
    // and from which the name was taken. After it, oldNode must not be read.
    _parts->lineTree->removeLine(oldNode);
    return true;
}

}
