/*
 * Builds a simulated chassis with modules, takes its driver through a whole life and prints what
 * each stage shows. The driver is started, questioned through a table of functions, reset and
 * stopped, all against one simulation and one client. Each stage runs as a step that can print the
 * logged operations before its outcome. An error skips the later steps, except for the shutdown,
 * which has a status of its own and also checks for leftovers.
 */
#include "chassisTour.h"

#include "kvaqxfu/deviceQuestions.h"
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "kvfwku/tDriverBroker.h"
#include "numbers/attributes.h"
#include "os/tSSVersion.h"
#include "simulatedProducts.h"
#include "texts.h"

#include <cstdio>

using namespace nSimulation;
using nKVMRX100::tProductDescriptor;
using nKVRTL120::iDriverClient;
using nKVRTL120::interfaceOf;
namespace tDriverBroker = nKVRTL120::tDriverBroker;

namespace
{

struct tModule
{
    const char* name;
    uint32_t productID;
};

// The position in this table is the slot, counted from 0: mod1 goes into slot 0, which is printed
// as "slot 1".
constexpr tModule modules[] = {{"mod1", 0x72C5}, {"mod2", 0x71B1}};

struct tShownAttribute
{
    const char* label;
    uint32_t id;
    // Appended directly to the value, so it brings its own leading space, or is empty for plain
    // counts.
    const char* unit;
};

constexpr tShownAttribute shownAttributes[] = {
    {"analog inputs, at most", attributes::deviceAIMaximumChannelCount, ""},
    {"fastest analog input", attributes::deviceAIMaximumRate, " samples/s"},
    {"analog outputs, at most", attributes::deviceAOChannelCount, ""},
    {"fastest analog output", attributes::deviceAOMaximumRate, " samples/s"},
    {"analog output engines", attributes::deviceAOTimingEngineCount, ""},
    {"digital input engines", attributes::deviceDITimingEngineCount, ""},
    {"digital output engines", attributes::deviceDOTimingEngineCount, ""},
};

void print(const std::string& text)
{
    std::fputs(text.c_str(), stdout);
}

// Turns the value into text at once. The text stays empty when no value is delivered, which
// askAttributes uses to leave out the row.
struct tTextReceiver final : nKVVLU100::iValueReceiver
{
    void setValue(const nKVVLU100::iValue& value, tStatus2&) override { text = textOf(value); }

    std::string text;
};

// The answer to a question whose interface the client doesn't have. It is a normal outcome, not
// printed as a failure unless the status holds an error.
constexpr char notOffered[] = "  not offered for this product\n";

std::string askVersion(iDriverClient& client, tStatus2& status)
{
    auto* driver = interfaceOf<nKVQRPCServer100::iNetworkVersion>(client, status);
    if (!driver) return notOffered;
    tNarrowString name;
    tSSVersion version;
    driver->getProductName(name, status);
    driver->getVersion(version.word, status);
    char text[tSSVersion::textSize];
    version.toString(text, sizeof text);
    return row(name.c_str(), text);
}

std::string askAttributes(iDriverClient& client, tStatus2& status)
{
    auto* device = interfaceOf<nKVTDM100::iDeviceAttributes>(client, status);
    if (!device) return notOffered;
    std::string rows;
    for (const auto& [label, id, unit] : shownAttributes)
    {
        tTextReceiver value;
        // A fresh status for each attribute keeps one unanswered question from spoiling those that
        // follow.
        tStatus2 answer;
        device->getAttribute(id, {}, value, answer);
        // A product answers only for what it can do.
        if (answer.code() != statuses::deviceAttributeNotAnswered) status.merge(answer);
        if (!answer.isError() && !value.text.empty()) rows += row(label, value.text + unit);
    }
    return rows;
}

std::string askTransferSizes(iDriverClient& client, tStatus2& status)
{
    auto* accessor = interfaceOf<nKVCHC100::iDMAEndpointBufferSizeAccessor>(client, status);
    if (!accessor) return notOffered;
    tVector<uint32_t> sizes;
    accessor->getDMAEndpointBufferSizes(sizes, status);
    return row("of the DMA endpoints", textOf(sizes) + " bytes");
}

std::string askTemperatures(iDriverClient& client, tStatus2& status)
{
    auto* thermometer = interfaceOf<nKVTDM100::iDeviceTempSensor>(client, status);
    if (!thermometer) return notOffered;
    tVector<nKVTDM100::tTempSensor> sensors;
    tVector<double> degrees;
    // The two lists are matched by position: degrees[i] is taken as the reading of sensors[i], so
    // both have to come in the same order and length.
    thermometer->getSensors(sensors, status);
    thermometer->readTemperatures(degrees, status);
    std::string rows;
    for (size_t i = 0; i < sensors.size() && !status.isError(); ++i)
        rows += row("sensor " + textOf(sensors[i].index), rounded(degrees[i]) + " °C");
    return rows;
}

// The order here is the order in which the steps run. Each function returns finished rows and
// leaves the printing to the step.
constexpr std::pair<const char*, std::string (*)(iDriverClient&, tStatus2&)> questions[] = {
    {"Driver version", askVersion},
    {"Attributes", askAttributes},
    {"Transfer sizes", askTransferSizes},
    {"Temperatures", askTemperatures},
};

// The product must have chassisCaps. The reference returned is to the device that addChassis
// answered, and the caller copies its guid.
const tDevice& assemble(tSimulation& simulation, const tProductDescriptor& product, tStatus2& status)
{
    const tDevice& chassis = addChassis(simulation, product, "rack");
    const uint32_t slots = product.chassisCaps->moduleSlots;
    std::printf("%s: %s, a simulated %s with %u slot%s\n", chassis.name.c_str(), textOf(product).c_str(),
                kindOfChassis(product), slots, slots == 1 ? "" : "s");
    // Stops at the smaller of the two counts: a chassis with 1 slot gets only mod1, and one with 4
    // slots leaves the last two empty.
    for (uint32_t slot = 0; slot < slots && slot < std::size(modules); ++slot)
    {
        const tProductDescriptor* module = nKVMRX100::getProductDescriptorByID(modules[slot].productID, status);
        if (!module) break;
        addModule(simulation, chassis, slot, *module, modules[slot].name);
        print(row("slot " + textOf(slot + 1), std::string(modules[slot].name) + ": " + textOf(*module)));
    }
    return chassis;
}

void printControlOperations(const std::vector<tLogEntry>& log)
{
    for (const tLogEntry& entry : log)
    {
        // Store look-ups and entries with code 0 are left out, so the list shows only coded
        // requests.
        if (entry.request == tRequest::storeLookUp || entry.code == 0) continue;
        std::printf("    > %-6s %2u %s", entry.target.c_str(), entry.code, entry.name.c_str());
        if (!entry.out.empty()) std::printf(":");
        // Bytes are printed as two hexadecimal digits, so 10 appears as 0A.
        for (const uint8_t byte : entry.out) std::printf(" %02X", byte);
        if (entry.status != 0) std::printf(" (status %d)", entry.status);
        std::printf("\n");
    }
}

}

// A kind outside the three cases gets the general word.
const char* kindOfChassis(const tProductDescriptor& product)
{
    switch (product.busCaps ? product.busCaps->kind : 0)
    {
    case busKind::usb: return "USB chassis";
    case busKind::network: return "network chassis";
    case busKind::controller: return "controller";
    }
    return "chassis";
}

void tourChassis(const tProductDescriptor& product, bool withLog, tStatus2& status)
{
    // Declared before the client, so that it is destroyed after it on every way out of this
    // function.
    tSimulation simulation;
    const tGUID chassis = assemble(simulation, product, status).guid;
    // The work answers what it has to show, so that this comes after the operations that led to it.
    const auto step = [&](const char* title, tStatus2& itsStatus, auto work) {
        if (itsStatus.isError()) return;
        std::printf("\n%s\n", title);
        // Clearing the log first means that only the operations of this step are printed below.
        simulation.clearLog();
        const std::string outcome = work();
        if (withLog) printControlOperations(simulation.log());
        print(itsStatus.isError() ? "  failed\n" : outcome);
    };

    // Lives outside the steps because the questions and the reset use it after "Starting" has
    // ended. They dereference it untested, and so rely on a failed start leaving an error in the
    // status, which skips them.
    std::unique_ptr<iDriverClient> client;
    step("Starting", status, [&] {
        tDriverBroker::startDriver(chassis, status);
        client = nKVOBX100::castOwned<iDriverClient>(tDriverBroker::createDriverClient(chassis, {}, status), status);
        if (!client) return std::string();
        client->start(status);
        return row("started by", std::string(client->getClass(status).getName()));
    });
    for (const auto& question : questions)
        step(question.first, status, [&] { return question.second(*client, status); });
    step("Resetting", status, [&] {
        client->reset(status);
        return "  done\n";
    });

    // The shutdown has to run even when an earlier step has failed, and with the shared status it
    // would be skipped.
    tStatus2 ending;
    std::vector<std::string> leftovers;
    step("Shutting down", ending, [&] {
        // The client is let go before its driver is stopped, and leftovers are gathered only after
        // both, when nothing should be in use.
        client = nullptr;
        tDriverBroker::stopDriver(chassis, ending);
        leftovers = simulation.leftovers();
        if (!leftovers.empty()) report(ending, statuses::internalFault);
        return "  done, and nothing is left behind\n";
    });
    // Printed outside the step, because a step that ends with an error shows "failed" in place of
    // its outcome.
    for (const std::string& leftover : leftovers) print(row("left behind", leftover));
    status.merge(ending);
}
