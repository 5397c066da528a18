// The command "show": asks each chassis what the framework would ask without a task, and resets it.
#include "kvaqxfu/deviceQuestions.h"
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "kvfwku/tDriverBroker.h"
#include "numbers/attributes.h"
#include "os/tSSVersion.h"
#include "tSession.h"
#include "texts.h"

using nKVRTL120::iDriverClient;
using nKVRTL120::interfaceOf;

namespace
{

struct tShownAttribute
{
    const char* label;
    uint32_t id;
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

struct tTextReceiver final : nKVVLU100::iValueReceiver
{
    void setValue(const nKVVLU100::iValue& value, tStatus2&) override { text = textOf(value); }

    std::string text;
};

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
    thermometer->getSensors(sensors, status);
    thermometer->readTemperatures(degrees, status);
    std::string rows;
    for (size_t i = 0; i < sensors.size() && !status.isError(); ++i)
        rows += row("sensor " + textOf(sensors[i].index), rounded(degrees[i]) + " °C");
    return rows;
}

constexpr std::pair<const char*, std::string (*)(iDriverClient&, tStatus2&)> questions[] = {
    {"Driver version", askVersion},
    {"Attributes", askAttributes},
    {"Transfer sizes", askTransferSizes},
    {"Temperatures", askTemperatures},
};

}

void show(tSession& session, tStatus2& status)
{
    for (const tSession::tChassis& chassis : session.chassis)
    {
        const std::string which = session.chassis.size() > 1 ? " " + chassis.device->name : "";
        for (const auto& question : questions)
            session.step(question.first + (which.empty() ? "" : " of" + which), status,
                         [&] { return question.second(*chassis.client, status); });
        session.step("Resetting" + which, status, [&] {
            chassis.client->reset(status);
            return "  done\n";
        });
    }
}
