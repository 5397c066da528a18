/*
 * Compares the terminals of six exported signals with one another and reports each pair of signals
 * that meets at one terminal. Names are gathered as the attributes are walked, and each new name
 * is held against those gathered before, so a pair is looked at once.
 */
#include "kvmiox/talsa/exportedSignals.h"

#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

void refuseExportsToOneTerminal(tAttributeHolder timing, const tExpertContext& context, tStatus2& status)
{
    // Holds pointers to the names inside the attributes, which therefore mustn't change before the
    // function ends.
    tVector<std::pair<uint32_t, const tCaseInsensitiveWString*>> taken;
    for (const uint32_t id : {attributes::startTriggerExportTerminals, attributes::referenceTriggerExportTerminals,
                              attributes::pauseTriggerExportTerminals, attributes::sampleClockExportTerminals,
                              attributes::sampleClockTimebaseExportTerminals, attributes::syncPulseExportTerminals})
    {
        // An attribute that the timing doesn't have is passed over and is no error.
        const auto* exports = optionalAttribute<tVector<tCaseInsensitiveWString>>(timing, id, status);
        if (!exports) continue;
        for (const tCaseInsensitiveWString& terminal : exports->userDesiredValue)
        {
            if (terminal.empty()) continue;
            // Names of the same attribute are not compared, so one signal may list a terminal
            // twice.
            for (const auto& [otherID, other] : taken)
                // A terminal has two names, with and without its device.
                if (otherID != id && context.terminals->denoteSameTerminal(terminal, *other, context.device, status))
                    report(status, statuses::routeConflict)
                        .attribute(reportItem::firstAttributeID, id)
                        .attribute(reportItem::conflictingAttributeID, otherID)
                        .item(reportItem::terminalName, terminal);
            taken.append({id, &terminal});
        }
    }
    checkAllocation(taken, status);
}

}
