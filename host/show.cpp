// The command "show". It asks each chassis and module what the framework would ask without a task, and resets it.
#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvaqxfu/iTEDSCommunicator.h"
#include "kvaqxfu/networkDeviceInterfaces.h"
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "kvdvcu/physicalChannels.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvfwku/tDriverBroker.h"
#include "kvobxu/tClass.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "os/tSSVersion.h"
#include "tSession.h"
#include "texts.h"

using nKVRTL120::iDriverClient;
using nKVRTL120::interfaceOf;
using nSimulation::tDevice;

namespace
{

// An attribute of a device that is worth showing.
struct tShownAttribute
{
    const char* label;
    uint32_t id;
    // Appended to the answer as it stands, so a unit brings its own leading space and a plain
    // count has none.
    const char* unit;
    // Only a chassis is asked for this, since a module answers with what its chassis can take.
    bool isOfChassis = false;
};

// The rows are printed in this order. An entry marked true is skipped when a module is asked.
constexpr tShownAttribute shownAttributes[] = {
    {"analog inputs, at most", attributes::deviceAIMaximumChannelCount, "", true},
    {"fastest analog input", attributes::deviceAIMaximumRate, " samples/s"},
    {"analog outputs, at most", attributes::deviceAOChannelCount, "", true},
    {"fastest analog output", attributes::deviceAOMaximumRate, " samples/s"},
    {"digital input lines", attributes::deviceDILineCount, ""},
    {"digital output lines", attributes::deviceDOLineCount, ""},
    {"analog output engines", attributes::deviceAOTimingEngineCount, ""},
    {"digital input engines", attributes::deviceDITimingEngineCount, ""},
    {"digital output engines", attributes::deviceDOTimingEngineCount, ""},
};

// Takes the answer to a question about a device.
struct tTextReceiver final : nKVVLU100::iValueReceiver
{
    // Makes the text during the call, so nothing of the value has to outlive it.
    void setValue(const nKVVLU100::iValue& value, tStatus2&) override { text = textOf(value); }

    // Stays empty until a value arrives. askAttributes takes an empty text for no answer and
    // leaves the row out.
    std::string text;
};

// Marks a channel name that doesn't end in digits.
constexpr uint32_t noNumber = UINT32_MAX;
// Stands for the whole answer when the client lacks the interface. It is indented and ended like a
// row, because step prints an outcome as it is.
constexpr char notOffered[] = "  not offered for this product\n";

// Puts the product's name in the place of the label and the version beside it. If a call fails,
// step prints "failed" instead of the row.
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

// Asks for the table's attributes one by one and makes a row of each that is answered. The
// isChassis flag decides whether the entries meant for a chassis are asked at all.
std::string askAttributes(iDriverClient& client, bool isChassis, tStatus2& status)
{
    auto* device = interfaceOf<nKVTDM100::iDeviceAttributes>(client, status);
    if (!device) return notOffered;
    std::string rows;
    for (const auto& [label, id, unit, isOfChassis] : shownAttributes)
    {
        if (isOfChassis && !isChassis) continue;
        tTextReceiver value;
        // A status of its own for each attribute, so that one refusal neither fails the step nor
        // disturbs the next question.
        tStatus2 answer;
        device->getAttribute(id, {}, value, answer);
        // A product answers only for what it can do.
        if (answer.code() != statuses::deviceAttributeNotAnswered) status.merge(answer);
        // An error other than a refusal has been merged into the step's status by now. The loop
        // still goes on, but step then prints "failed" for all rows.
        if (!answer.isError() && !value.text.empty()) rows += row(label, value.text + unit);
    }
    return rows.empty() ? "  none\n" : rows;
}

// Gives all sizes in one row with a single unit at the end: sizes of 512 and 1024 read "512, 1024
// bytes".
std::string askTransferSizes(iDriverClient& client, tStatus2& status)
{
    auto* accessor = interfaceOf<nKVCHC100::iDMAEndpointBufferSizeAccessor>(client, status);
    if (!accessor) return notOffered;
    tVector<uint32_t> sizes;
    accessor->getDMAEndpointBufferSizes(sizes, status);
    return row("of the DMA endpoints", textOf(sizes) + " bytes");
}

// Serves chassis and modules alike. A device with the interface but without sensors gives no rows,
// so only the title is printed.
std::string askTemperatures(iDriverClient& client, tStatus2& status)
{
    auto* thermometer = interfaceOf<nKVTDM100::iDeviceTempSensor>(client, status);
    if (!thermometer) return notOffered;
    tVector<nKVTDM100::tTempSensor> sensors;
    tVector<double> degrees;
    thermometer->getSensors(sensors, status);
    thermometer->readTemperatures(degrees, status);
    std::string rows;
    // The two lists belong together by position: degrees[i] is the reading of sensors[i], so they
    // must be equally long. After an error the degrees may be missing, hence the check of the
    // status before each access.
    for (size_t i = 0; i < sensors.size() && !status.isError(); ++i)
        rows += row("sensor " + textOf(sensors[i].index), rounded(degrees[i]) + " °C");
    return rows;
}

// Needs both interfaces. When either is missing, the answer is that nothing is offered, even if
// the other is there.
std::string askNetwork(iDriverClient& client, tStatus2& status)
{
    auto* network = interfaceOf<nKVTDM100::iNetworkDeviceController>(client, status);
    auto* firmware = interfaceOf<nKVTDM100::iDeviceFirmwareVersionProvider>(client, status);
    if (!network || !firmware) return notOffered;
    tCaseInsensitiveWString version;
    firmware->getFirmwareVersion(version, status);
    // Only a reservation by this host counts. Each other state gives "not by this host", so the
    // row doesn't tell a free chassis from one that is held elsewhere.
    const bool isOurs = network->getReservationState(defaultMilliseconds::connectionTimeout, status) ==
                        values::reservationStatus::reservedByThisHost;
    // Wrapping the version in an iValue selects the textOf that visits values, which narrows the
    // wide text.
    return row("reserved", isOurs ? "by this host" : "not by this host") +
           row("firmware", textOf(nKVVLU100::iValue(version)));
}

// Looks only whether the interfaces exist and calls nothing on them.
std::string askServices(iDriverClient& client, tStatus2& status)
{
    // Takes a pointer to void, so that one function serves interfaces of unrelated types.
    const auto told = [](const void* offered) { return offered ? "offered" : "not offered"; };
    return row("calibration", told(interfaceOf<nKVCLB100::iCalibrationManagerBroker>(client, status))) +
           row("sensors' data sheets", told(interfaceOf<nKVTDM100::iTEDSCommunicator>(client, status)));
}

// A tQuestion holds a plain function pointer with two parameters, so this function and the next
// one fix the flag for askAttributes.
std::string askChassisAttributes(iDriverClient& client, tStatus2& status)
{
    return askAttributes(client, true, status);
}

std::string askModuleAttributes(iDriverClient& client, tStatus2& status)
{
    return askAttributes(client, false, status);
}

// A title, and the function that asks and answers with rows.
using tQuestion = std::pair<const char*, std::string (*)(iDriverClient&, tStatus2&)>;

// Asked from top to bottom. After the first failure the remaining questions are passed over,
// because step does nothing under an error.
constexpr tQuestion toChassis[] = {
    {"Driver version", askVersion},
    {"Attributes", askChassisAttributes},
    {"Transfer sizes", askTransferSizes},
    {"Temperatures", askTemperatures},
    {"Network", askNetwork},
};
constexpr tQuestion toModules[] = {
    {"Attributes", askModuleAttributes}, {"Services", askServices}, {"Temperatures", askTemperatures}};

using tChannelList = tVector<nKVDVC100::tPhysicalChannelInfo>;

// What a channel is good for.
enum class tUse
{
    forTasks,
    internal,
    // listChannels has no row for these, so they don't appear at all.
    none
};

// Most channels of a chassis are its share of those of its modules, which users don't name. Only the counters are its
// own.
tUse useOf(const tDevice& device, const nKVDVC100::tPhysicalChannelInfo& channel)
{
    // For a module the flag alone decides.
    if (device.kind != nSimulation::tDeviceKind::chassis) return channel.isInternal ? tUse::internal : tUse::forTasks;
    // The name has to begin with "_ctr" and end in a digit: "_ctr0" is for tasks, "_ctr" is not.
    // Nothing here yields internal, so a chassis never gets that row. Taking the last character is
    // fine because the prefix has already shown that the name isn't empty.
    const std::string name = narrowed(channel.name);
    return name.starts_with("_ctr") && std::isdigit(name.back()) ? tUse::forTasks : tUse::none;
}

// Answers the channels of one use by the names that a task takes, such as "mod1/ai0:3" for four in a row.
std::string namesOf(const tDevice& device, const tChannelList& channels, tUse use)
{
    // The run that is being collected: its stem and its first and last number. With ai0 to ai3 and
    // then ai5 on mod1, the first run closes when 5 doesn't follow 3, and the result is
    // "mod1/ai0:3, mod1/ai5".
    std::string names, stem;
    uint32_t first = 0, last = 0;
    const auto finish = [&] {
        // The first channel closes a run before there is one, which must add nothing.
        if (stem.empty()) return;
        names += (names.empty() ? "" : ", ") + device.name + "/" + stem;
        if (first != noNumber) names += std::to_string(first) + (last != first ? ":" + std::to_string(last) : "");
    };
    for (const nKVDVC100::tPhysicalChannelInfo& channel : channels)
    {
        // Channels of another use are passed over before the comparison, so they don't break a run
        // by standing between its members.
        if (useOf(device, channel) != use) continue;
        const std::string name = narrowed(channel.name);
        // Where the trailing digits begin: for "ai12" the last other character is at 1, so this is
        // 2, the stem is "ai" and the number is 12.
        const size_t digits = name.find_last_not_of("0123456789") + 1;
        const uint32_t number =
            digits == name.size() ? noNumber : static_cast<uint32_t>(std::stoul(name.substr(digits)));
        // A run grows only by the next higher number of the same stem. A gap, a step back or
        // another stem starts a new one, so the result depends on the order in which the channels
        // are supplied.
        if (number != noNumber && name.substr(0, digits) == stem && number == last + 1)
        {
            last = number;
            continue;
        }
        finish();
        stem = name.substr(0, digits);
        first = last = number;
    }
    // The last run is still open when the loop ends.
    finish();
    return names;
}

// Gets the channels from a new instance of the supplier class that the device names, and sorts
// them into one row for each use.
std::string listChannels(const tDevice& device, tStatus2& status)
{
    tChannelList channels;
    const auto supplier =
        nKVOBX100::newInstanceOf<nKVDVC100::iPhysicalChannelSupplier>(device.channels.supplier, status);
    // The channels can only be asked for while the configuration exists, that is, within this
    // callback. Without a supplier the list stays empty.
    nKVDVC100::withConfigurationOf({}, status, [&](const nKVDVC100::tDVHConfiguration& configuration) {
        if (supplier) supplier->getPhysicalChannels(device.guid, channels, configuration, status);
    });
    std::string rows;
    for (const auto& [use, label] : {std::pair(tUse::forTasks, "for tasks"), {tUse::internal, "internal"}})
        if (const std::string names = namesOf(device, channels, use); !names.empty()) rows += row(label, names);
    return rows.empty() ? "  none\n" : rows;
}

}

// Works on the drivers that the session has started, in their order. Each device gets its
// channels, its questions and last its reset, so the answers are those from before the reset.
void show(tSession& session, tStatus2& status)
{
    const auto isChassis = [](const tSession::tDriver& driver) {
        return driver.device->kind == nSimulation::tDeviceKind::chassis;
    };
    // With a single chassis its titles need no name: "Driver version" is clear. With two they read
    // "Driver version of rack1". Modules are always named.
    const bool hasOneChassis = std::ranges::count_if(session.drivers, isChassis) == 1;
    for (const tSession::tDriver& driver : session.drivers)
    {
        const std::string which = hasOneChassis && isChassis(driver) ? "" : " " + driver.device->name;
        // Under an error the subject must stay, since it names the device whose step failed.
        if (!status.isError()) session.setSubject("device", driver.device->name);
        session.step("Channels of " + driver.device->name, status,
                     [&] { return listChannels(*driver.device, status); });
        // The two arrays differ in length and so in type. The span gives both branches a common
        // one.
        for (const tQuestion& question : isChassis(driver) ? std::span<const tQuestion>(toChassis) : toModules)
            session.step(question.first + (which.empty() ? "" : " of" + which), status,
                         [&] { return question.second(*driver.client, status); });
        session.step("Resetting" + which, status, [&] {
            driver.client->reset(status);
            return "  done\n";
        });
    }
}
