/*
 * Asks the attribute reflector about products of the catalogue and compares the answers as text.
 * Each question goes through tDevice, which points the reflector at a device record, a chassis
 * record and a fake timing chip, and collects in a tTranscript the values sent, followed by any
 * error. Tables of cases cover the catalogue; where its products are too alike, a test copies the
 * records, changes the copies and points the device at them. The reflector keeps pointers, so
 * those copies must live as long as the device is asked.
 */
#include "kvmior/tAttributeReflector.h"

#include "fixtures/descriptionText.h"
#include "fixtures/products.h"
#include "fixtures/refusedAllocations.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"

#include <set>

using namespace nKVMRX100;
using namespace attributes;

namespace
{

// Product IDs in the catalogue, named after the trait for which the tests pick them. Each must
// exist there, since productWithID gives a reference.
constexpr uint32_t usbChassis = 0x7739, bareChassis = 0x77DA, networkChassis = 0x755F, controller = 0x7903;
constexpr uint32_t multiplexed = 0x72C5, fourRanges = 0x7265, currentInput = 0x72C8, staggered = 0x7606;
constexpr uint32_t powerModule = 0x7ACF, singleReference = 0x78A0;
constexpr uint32_t voltageOutput = 0x71B4, currentOutput = 0x72C4, deltaSigmaOutput = 0x77D0;
constexpr uint32_t fourLines = 0x7337, parallelInput = 0x77E6, parallelOutput = 0x7160, serialInput = 0x7338;
constexpr uint32_t counterModule = 0x777F;

// The name has to be in the catalogue, because the descriptor found is dereferenced at once.
uint32_t idOf(const char* name)
{
    tStatus2 status;
    return findProductDescriptorByName(name, status)->productID;
}

// The type shows: -1 is signed, 1u unsigned, 1f a double.
std::string textOf(int32_t number)
{
    return std::to_string(number);
}

std::string textOf(uint32_t number)
{
    return std::to_string(number) + "u";
}

// No device answers with these.
std::string textOf(const tSSTimeAbsolute&)
{
    return "?";
}

std::string textOf(uint64_t)
{
    return "?";
}

std::string textOf(double number)
{
    // Nine significant digits keep rounding in the last places of a double out of the comparison:
    // 80000000 / 70 reads 1142857.14f.
    char text[32];
    std::snprintf(text, sizeof text, "%.9gf", number);
    return text;
}

std::string textOf(const tCaseInsensitiveWString& text)
{
    return asciiOf(text);
}

// Brackets let an empty list, "[]", be told from no value at all. The overloads for plain numbers
// must stand above this template, because for built-in types a call inside it finds only what was
// declared before.
template <class T> std::string textOf(const tVector<T>& list)
{
    std::string text;
    for (const T& item : list) text += (text.empty() ? "" : " ") + textOf(item);
    return "[" + text + "]";
}

struct tTranscript final : nKVVLU100::iValueReceiver
{
    void setValue(const nKVVLU100::iValue& value, tStatus2&) override
    {
        // The visitor has to compile for whatever type a value can hold, which is why even the
        // types without a readable text have an overload.
        add(std::visit([](const auto& held) { return textOf(held); }, value.content()));
    }
    // Values sent one after another are all kept. "0f, 500000f" means that 0 was sent first and
    // 500000 after it, which a receiver that keeps the last value alone would hide.
    void add(const std::string& part) { text += (text.empty() ? "" : ", ") + part; }

    std::string text;
};

// Fails for one attribute.
struct tTimingChip final : nKVTDM100::iDeviceAttributes
{
    void getAttribute(uint32_t id, tWideView, nKVVLU100::iValueReceiver& receiver, tStatus2& status) override
    {
        // Reports without sending anything. The counter test expects an empty text for this
        // attribute, so the reflector must not pass the chip's error on.
        if (id == 12255) return void(report(status, statuses::internalFault));
        receiver.setValue(nKVVLU100::tValue(tCaseInsensitiveWString(u"chip")), status);
    }
};

// The reflector points into this object and at the given record. Don't copy a tDevice, as the copy
// would still use the first one's timing chip, and don't pass a product that ends before it.
struct tDevice
{
    explicit tDevice(const tProductDescriptor& product, uint32_t chassisID = usbChassis)
    {
        reflector.deviceRecord = &product;
        reflector.chassisRecord = &productWithID(chassisID);
        reflector.timingChipReflector = &timingChip;
    }

    // Every value in the order of sending, then the error.
    std::string ask(uint32_t id, const char16_t* channel = u"")
    {
        tTranscript transcript;
        tStatus2 status;
        reflector.getAttribute(id, channel, transcript, status);
        // The position held in the status becomes part of the text, so a test can tell refusals
        // with the same code apart by where they arose.
        if (status.code() == statuses::deviceAttributeNotAnswered)
            transcript.add("refused at " + std::to_string(status.line()));
        else if (status.code() != 0)
            transcript.add("error " + std::to_string(status.code()) + " at " + std::to_string(status.line()));
        return transcript.text;
    }

    tTimingChip timingChip;
    tAttributeReflector reflector;
};

// The general refusal, given for an unknown attribute, for a reflector without a product and for
// many questions that don't suit the device. Refusals from other places, such as for an unknown
// channel, carry other positions.
constexpr char noAnswer[] = "refused at 231";

// The channel stands before the chassis, so a case that names another chassis has to give the
// channel too, if only as u"".
struct tCase
{
    uint32_t product;
    uint32_t id;
    const char* expected;
    const char16_t* channel = u"";
    uint32_t chassis = usbChassis;
};

void expectAnswers(std::initializer_list<tCase> cases)
{
    // Each case gets a device of its own, so nothing carries over from one to the next.
    for (const tCase& c : cases)
        EXPECT_EQ(tDevice(productWithID(c.product), c.chassis).ask(c.id, c.channel), c.expected)
            << productWithID(c.product).productName.c_str() << ", attribute " << c.id << " " << asciiOf(c.channel);
}

// A catalogue module with records that a test may change.
struct tAlteredInput
{
    // Copies the product first and then, through it, the input record; that order follows from the
    // members' declaration. The pointers are then turned to the copies. Lists inside the input
    // record still belong to the catalogue until a test replaces them.
    explicit tAlteredInput(uint32_t productID) : product(productWithID(productID)), ai(*product.aiCaps.module)
    {
        // Two channels are taken, so the product must have at least two analog inputs. The other
        // channel lists of the block stay empty.
        std::ranges::copy(product.channelCaps->analogInput.first(2), channels);
        product.aiCaps.module = &ai;
        product.channelCaps = &block;
    }

    tProductDescriptor product;
    tModuleAICaps ai;
    tChannelCaps channels[2];
    tChannelCapsBlock block{.analogInput = channels};
};

}

TEST(AttributeReflector, isCreatedByNameAndAnswersNothingWithoutAProduct)
{
    tStatus2 status;
    const auto reflector = newInstanceOf<nKVTDM100::iDeviceAttributes>("nKVMRX100::tAttributeReflector", status);
    ASSERT_TRUE(reflector);
    tTranscript transcript;
    reflector->getAttribute(deviceKeepsTime, u"", transcript, status);
    EXPECT_EQ(status.code(), statuses::deviceAttributeNotAnswered);
    EXPECT_STREQ(status.path(), "source\\kvmior\\tAttributeReflector");
    EXPECT_EQ(status.line(), 231u);

    // The status still holds the error from the question above, so even a question that has an
    // answer sends nothing.
    tDevice(productWithID(fourRanges)).reflector.getAttribute(deviceAIRangeHighEnds, u"ai0", transcript, status);
    EXPECT_EQ(transcript.text, "");
}

TEST(AttributeReflector, describesTheDeviceItself)
{
    // Some answers depend on the carrier. The same module is said to keep no time in the USB
    // chassis but to keep it in the controller, while the numerator of the tick is 25 for the
    // controller itself and 0 for the module in it.
    expectAnswers({
        {usbChassis, 1, noAnswer},
        {usbChassis, deviceBusValue, "0u"},
        {fourRanges, deviceHasAnalogTrigger, "1u"},
        {multiplexed, deviceHasAnalogTrigger, "0u"},
        {networkChassis, deviceHasFirmwareFile, "1u"},
        {usbChassis, deviceHasFirmwareFile, "0u"},
        {usbChassis, 10739, "0u"},
        {fourLines, 10743, noAnswer},
        {singleReference, deviceHasFixedRate, "1u"},
        {singleReference, deviceFixedRate, "12800000f"},
        {multiplexed, deviceFixedRate, noAnswer},
        {multiplexed, deviceKeepsTime, "0u"},
        {multiplexed, deviceKeepsTime, "1u", u"", controller},
        {controller, deviceTimeTickNumerator, "25u"},
        {controller, deviceTimeTickDenominator, "2u"},
        {multiplexed, deviceTimeTickNumerator, "0u", u"", controller},
        {bareChassis, deviceAIMaximumRate, noAnswer},
    });
}

TEST(AttributeReflector, tellsTheRatesOfAnalogInput)
{
    // The maximum rates of the staggered module come from 80000000 ticks a second: one channel
    // takes 64 + 6 = 70 ticks, which gives 1142857.14, and 77669.9029 is 80000000 / 1030, where
    // 1030 = 16 * 64 + 6. The minimum of the multiplexed module is 100000 / 2^32.
    expectAnswers({
        {usbChassis, deviceAIMaximumRate, "26666666.7f"},
        {usbChassis, deviceAIMinimumRate, "0.0186264515f"},
        {multiplexed, deviceAIMaximumConversionRate, "0f, 500000f"},
        {multiplexed, deviceAIMaximumMultiChannelRate, "500000f"},
        {multiplexed, deviceAIMinimumRate, "2.32830644e-05f"},
        {idOf("kMOD-Q153"), deviceAIMaximumRate, "100f"},
        // 64 ticks for each channel, and 6 of the chassis.
        {staggered, deviceAIMaximumRate, "1142857.14f"},
        {staggered, deviceAIMaximumMultiChannelRate, "77669.9029f"},
        {staggered, deviceAIMaximumRate, noAnswer, u"", bareChassis},
        {powerModule, deviceAIMaximumRate, "9992.50562f"},
        {singleReference, deviceAIMaximumConversionRate, "0f, 20000000f"},
        {singleReference, deviceAIMaximumMultiChannelRate, "20000000f"},
        {singleReference, deviceAIMinimumRate, "305.175781f"},
    });

    tAlteredInput module(multiplexed);
    // The slowest rate is 100000 divided by the largest divisor, so 1000 gives 100.
    module.ai.convertDivisors.most = 1000;
    // 800 ticks for several channels give 80000000 / 800 = 100000. The 0 for one channel gives no
    // rate: the maximum is neither sent nor refused.
    module.ai.leastConvertTicks = {0, 800};
    tDevice device(module.product);
    EXPECT_EQ(device.ask(deviceAIMinimumRate), "100f");
    EXPECT_EQ(device.ask(deviceAIMaximumMultiChannelRate), "100000f");
    EXPECT_EQ(device.ask(deviceAIMaximumRate), "");
    module.ai.oversample = tOversampleCaps{};
    EXPECT_EQ(device.ask(deviceAIMinimumRate), "error -50150 at 405");
    // Without timebases only the leading 0 is sent, and no rate follows it.
    module.product.timebaseCaps = nullptr;
    EXPECT_EQ(device.ask(deviceAIMaximumConversionRate), "0f");
}

TEST(AttributeReflector, describesAnalogInput)
{
    // Questions about a channel match its name without regard to case, so "AI0" finds ai0.
    // Internal channels are known as well, while ai32 is past the end and refused at a place of
    // its own. The lists are compared in the order of sending, which differs between chassis:
    // transfer mechanism 10264 comes second in both, but after another one.
    expectAnswers({
        {multiplexed, deviceAIMaximumChannelCount, "64f"},
        {multiplexed, 9018, "1u"},
        {multiplexed, 9019, "[]"},
        {multiplexed, deviceAIIsMultiplexed, "0, 1"},
        {multiplexed, deviceAIResolution, "0u, 12u"},
        {usbChassis, deviceAIResolution, "0u"},
        {fourRanges, deviceAITerminalConfigurations, "[10083 10078 10106]", u"AI0"},
        {fourRanges, deviceAITerminalConfigurations, "[10106]", u"_ai0_vs_calSrcHi"},
        {fourRanges, deviceAITerminalConfigurations, "refused at 1956", u"ai32"},
        {idOf("kMOD-Q174"), deviceAITerminalConfigurations, "[12529]", u"ai0"},
        {usbChassis, deviceAITransferMechanisms, "[12590 10264]"},
        {controller, deviceAITransferMechanisms, "[10054 10264]"},
        {multiplexed, deviceAITransferMechanisms, "[]"},
        {usbChassis, deviceAITriggerKinds, "[12489 12490 12491]"},
        {multiplexed, deviceAIHasSeveralChannels, "1u"},
        {powerModule, deviceAIHasSeveralChannels, "0u"},
        {usbChassis, deviceAIHasSeveralChannels, noAnswer},
        {idOf("kMOD-Q174"), deviceAICouplings, "[10045 10050]"},
        {idOf("kMOD-Q177"), deviceAICouplings, "[10050 10066]"},
        {idOf("kMOD-Q158"), deviceAIVoltageExcitations, "[0f 2f 2.5f 3.3f 5f 10f 12f]"},
        {idOf("kMOD-Q177"), deviceAICurrentExcitations, noAnswer},
        {idOf("kMOD-Q174"), deviceAICurrentExcitations, "[0f 0.002f]"},
        {multiplexed, deviceAITaskIndices, "[0u 1u 2u]"},
        {staggered, deviceAITerminalNames, "[_external_channel]"},
        {idOf("kMOD-Q164"), deviceAITerminalNames, noAnswer},
        {usbChassis, deviceAIAcquisitionTypes, "[10178 10123]"},
        {controller, deviceAIAcquisitionTypes, "[10178 10123 12522]"},
        {controller, deviceAIInputTaskLimit, "8u"},
        {multiplexed, deviceAIOutputTaskLimit, noAnswer},
        {powerModule, deviceHasPowerOutput, "1u"},
        {multiplexed, deviceHasPowerOutput, noAnswer},
    });
}

TEST(AttributeReflector, listsInputRangesNarrowestFirstWithinTheFrontEnd)
{
    // Ranges of the whole device come as pairs of low and high end, ordered by width: -0.2 to 0.2
    // before -1 to 1. Asked for one channel, the ends come in separate lists and, for this module,
    // widest first. For an unknown channel an empty list is sent before the refusal.
    expectAnswers({
        {fourRanges, deviceAIVoltageRanges, "[-0.2f 0.2f -1f 1f -5f 5f -10f 10f]"},
        {staggered, deviceAIVoltageRanges, "[-10f 10f]"},
        {fourRanges, deviceAICurrentRanges, "[]"},
        {currentInput, deviceAICurrentRanges, "[0f 0.02f -0.02f 0.02f]"},
        {currentInput, deviceAIVoltageRanges, noAnswer},
        {idOf("kMOD-Q156"), deviceAIResistanceRanges, "[0f 500f]"},
        {fourRanges, deviceAIResistanceRanges, noAnswer},
        {idOf("kMOD-Q177"), deviceAIBridgeRanges, "[-0.025f 0.025f]"},
        {idOf("kMOD-Q177"), deviceAIExcitedVoltageRanges, "[-0.025f 0.025f]"},
        {usbChassis, deviceAIVoltageRanges, "refused at 1609"},
        {fourRanges, deviceAIRangeHighEnds, "[10f 5f 1f 0.2f]", u"ai3"},
        {currentInput, deviceAIRangeLowEnds, "[-0.02f 0f]", u"ai3"},
        {fourRanges, deviceAIRangeHighEnds, "[], refused at 1842", u"ai32"},
        {fourRanges, deviceAIRangeLowEnds, "[], refused at 1903", u"ai32"},
    });
}

TEST(AttributeReflector, gathersTheRangesThatTheRulesLeaveToEachChannel)
{
    using enum tRangeRule::tKind;
    tAlteredInput module(multiplexed);
    // Gives the second channel another first selector than the rules below expect of the first
    // channel, so that the two can end up with different ranges.
    module.channels[1].excitationSelectors = {1, 0};
    const tKFPXScaledRange ranges[] = {plusMinus(10, rangeUnit::volts), plusMinus(5, rangeUnit::volts),
                                       scaledRange(0, 10, rangeUnit::volts), scaledRange(0, 5, rangeUnit::volts)};
    module.ai.ranges = ranges;
    tDevice device(module.product);
    EXPECT_EQ(device.ask(deviceAIVoltageRanges), "[0f 5f 0f 10f -5f 5f -10f 10f]");

    // Each rule keeps one range for channels with the given first selector: -10 to 10 for 0, and 0
    // to 10 for 1. The device lists what its channels have left, the narrower range first.
    tRangeRule rules[] = {{keepForFirstSelector, &ranges[0], 0}, {keepForFirstSelector, &ranges[2], 1}};
    module.ai.rangeRules = rules;
    EXPECT_EQ(device.ask(deviceAIVoltageRanges), "[0f 10f -10f 10f]");
    EXPECT_EQ(device.ask(deviceAIRangeLowEnds, u"ai1"), "[0f]");

    // Now -5 to 5 is left to the first channel and 0 to 10 to the second. Both are 10 wide, and a
    // single one survives the merge.
    rules[0].range = &ranges[1];
    EXPECT_EQ(device.ask(deviceAIVoltageRanges), "[0f 10f]") << "of two equally wide ranges the later channel's stays";

    // The question is about voltage, so the first rule takes away -10 to 10 and the second, meant
    // for current, changes nothing. 0 to 10 and -5 to 5 are equally wide and yet both stay, since
    // here each channel offers both.
    rules[0] = {removeForUsageType, &ranges[0], usagePosition::voltage};
    rules[1] = {removeForUsageType, &ranges[1], usagePosition::current};
    EXPECT_EQ(device.ask(deviceAIVoltageRanges), "[0f 5f 0f 10f -5f 5f]");

    // A kind that the reflector doesn't know ends in an error, after an empty list has been sent.
    rules[1].kind = tRangeRule::tKind{16};
    EXPECT_TRUE(device.ask(deviceAIVoltageRanges).starts_with("[], error -50150"));
}

TEST(AttributeReflector, describesAnalogOutput)
{
    // The bare chassis leaves even the number of output channels unanswered, as it has nothing to
    // drive them with. The high and low limits arrive as a 0 and then the value. Trigger kinds are
    // sent in another order than for inputs, and the order counts in the comparison.
    expectAnswers({
        {voltageOutput, deviceAOChannelCount, "16f"},
        {voltageOutput, deviceAOChannelCount, noAnswer, u"", bareChassis},
        {voltageOutput, deviceAOTimingTypes, "[10390 10388]"},
        {voltageOutput, deviceAOIsTimed, "1u"},
        {voltageOutput, deviceAOMaximumUpdateRate, "0f, 100000f"},
        {usbChassis, deviceAOMaximumRate, "40000000f"},
        {deltaSigmaOutput, deviceAOMaximumRate, "51200f"},
        {voltageOutput, deviceAOMinimumRate, "0.0186264515f"},
        {deltaSigmaOutput, deviceAOMinimumRate, "1600f"},
        {voltageOutput, deviceAOResolution, "16"},
        {voltageOutput, deviceAOGains, "[0f]"},
        {voltageOutput, deviceAORanges, "[10f]"},
        {usbChassis, deviceAORanges, "[]"},
        {voltageOutput, deviceAOLowLimit, "0f, -10f"},
        {currentOutput, deviceAOHighLimit, "0f, 0.02f"},
        {voltageOutput, deviceAOVoltageRanges, "[-10f 10f]"},
        {currentOutput, deviceAOVoltageRanges, noAnswer},
        {currentOutput, deviceAOCurrentRange, "[0f 0.02f]"},
        {voltageOutput, deviceAOCurrentRange, noAnswer},
        {voltageOutput, deviceAOTerminalConfigurations, "[10083]", u"ao3"},
        {voltageOutput, deviceAOTerminalConfigurations, "refused at 1985", u"ai0"},
        {usbChassis, deviceAOTransferMechanisms, "[10264 10204 12590]"},
        {controller, deviceAOTransferMechanisms, "[10264 10204 10054]"},
        {voltageOutput, deviceAOTransferMechanisms, "[10264]"},
        {usbChassis, deviceAOTriggerKinds, "[12491 12489]"},
        {controller, deviceAOAcquisitionTypes, "[10178 10123 12522]"},
        {usbChassis, deviceAOTimingEngineCount, "1u"},
        {controller, deviceAOTimingEngineCount, "8u"},
        {usbChassis, deviceAOOutputTaskLimit, "3u"},
        {multiplexed, deviceAOResolution, noAnswer},
    });

    tProductDescriptor product = productWithID(voltageOutput);
    tModuleAOCaps ao = *product.aoCaps.module;
    product.aoCaps.module = &ao;
    // Without update ticks the timing type 10388 drops out and acquisition types are not answered.
    // The maximum rate still has an answer, from the fast ticks: 80000000 / 80 = 1000000.
    ao.updateTicks = 0;
    ao.fastUpdateTicks = 80;
    // Allowing unipolar output moves the low end of the voltage range from -10 to 0.
    ao.unipolarAllowed = true;
    tDevice device(product);
    EXPECT_EQ(device.ask(deviceAOTimingTypes), "[10390]");
    EXPECT_EQ(device.ask(deviceAOAcquisitionTypes), noAnswer);
    EXPECT_EQ(device.ask(deviceAOMaximumRate), "1000000f");
    EXPECT_EQ(device.ask(deviceAOVoltageRanges), "[0f 10f]");
}

TEST(AttributeReflector, describesDigitalLines)
{
    // A port is named port0 on a module, _port1 on the chassis itself and _slot1/port0 when a
    // chassis is asked about a slot. Questions about timing also take a single line, while a count
    // of lines needs a port. The positions tell the refusals apart: for timing, 2083 is an unknown
    // port and 2100 one that lacks the direction.
    expectAnswers({
        {parallelInput, deviceDITriggerKinds, "[12489 12490 12491]"},
        {parallelInput, deviceDOTriggerKinds, "refused at 2208"},
        {usbChassis, deviceDOTriggerKinds, "[12489 12491]"},
        {usbChassis, deviceDIMaximumRate, "10000000f"},
        {fourLines, deviceDOMaximumRate, noAnswer, u"", bareChassis},
        {fourLines, deviceDILineCount, "4u", u"port0"},
        {usbChassis, deviceDOLineCount, "32u", u"_port1"},
        {fourLines, deviceDILineCount, "refused at 2243", u"port0/line1"},
        {parallelInput, deviceDOLineCount, "refused at 2243", u"port0"},
        {fourLines, deviceDILineCount, "refused at 2227", u"port1"},
        {usbChassis, deviceDIIsTimed, "1u", u"_slot1/port0/line7"},
        {parallelOutput, deviceDOIsTimed, "1u", u"port0"},
        {parallelOutput, deviceDIIsTimed, "refused at 2100", u"port0"},
        {parallelOutput, deviceDOIsTimed, "refused at 2083", u"port1"},
        {usbChassis, 10662, "1u"},
        {parallelInput, 10662, "1u", u"port0"},
        {serialInput, 10662, "0u", u"port0"},
        {controller, deviceDIAcquisitionTypes, "[10178 10123 12522]", u"_slot2/port0"},
        {fourLines, deviceDOAcquisitionTypes, "[10178 10123 12522]", u"port0", controller},
        {controller, deviceDIHasSinglePoint, "1u", u"_slot2/port0"},
        {usbChassis, deviceDOHasSinglePoint, "0u", u"_slot2/port0"},
        {usbChassis, deviceDITimingEngineCount, "1u"},
        {controller, deviceDOTimingEngineCount, "8u"},
        {parallelInput, deviceDITimingEngineCount, "1u"},
        {fourLines, deviceDOTimingEngineCount, "1u", u"", controller},
    });

    tProductDescriptor product = productWithID(fourLines);
    tModuleDIOCaps dio = *product.dioCaps.module;
    product.dioCaps.module = &dio;
    // Input first, then output. The slower of module and chassis wins: input stays at the module's
    // 5000, while output is cut from 20000000 to the chassis's 10000000.
    dio.rates = {5000, 20'000'000};
    tDevice device(product);
    EXPECT_EQ(device.ask(deviceDIMaximumRate), "5000f");
    EXPECT_EQ(device.ask(deviceDOMaximumRate), "10000000f");
    // In a slot that the chassis doesn't have, the port counts as not timed instead of being
    // refused.
    device.reflector.slot = 8;
    EXPECT_EQ(device.ask(deviceDIIsTimed, u"port0"), "0u");
}

// All ports of the catalogue can be clocked.
TEST(AttributeReflector, knowsWhichPortsOfAChassisCanBeClocked)
{
    tProductDescriptor chassis = productWithID(controller);
    tChannelCapsBlock channels = *chassis.channelCaps;
    // The block just refers to its ports, so they are copied into a vector before two of them are
    // changed. The vector must outlive the questions and keep its size.
    std::vector<tSubdeviceCaps> ports(channels.subdevices.begin(), channels.subdevices.end());
    // Switches off port 0 of the chassis and the port behind slot 2. Slot 1 and _port1 stay timed
    // for comparison.
    ports[0].hardwareTimed = ports[chassis.chassisCaps->slotTable[2].chassisPort].hardwareTimed = false;
    channels.subdevices = ports;
    chassis.channelCaps = &channels;

    tDevice device(chassis);
    EXPECT_EQ(device.ask(deviceDIIsTimed, u"_port0"), "0u");
    EXPECT_EQ(device.ask(deviceDIIsTimed, u"_port1"), "1u");
    EXPECT_EQ(device.ask(deviceDOAcquisitionTypes, u"_port0"), noAnswer);
    EXPECT_EQ(device.ask(deviceDOMaximumRate), "10000000f") << "one timed port is enough";

    // The altered chassis now carries a module, whose answers follow the port behind its slot:
    // timed in slot 1, not timed in slot 2, where the maximum rate isn't answered either.
    device.reflector.chassisRecord = &chassis;
    device.reflector.deviceRecord = &productWithID(fourLines);
    device.reflector.slot = 1;
    EXPECT_EQ(device.ask(deviceDOIsTimed, u"port0"), "1u");
    device.reflector.slot = 2;
    EXPECT_EQ(device.ask(deviceDOIsTimed, u"port0"), "0u");
    EXPECT_EQ(device.ask(deviceDOMaximumRate), noAnswer);
}

TEST(AttributeReflector, leavesCountersToTheTimingChipWhereTheDeviceReachesThem)
{
    constexpr uint32_t ofInput = 10634, ofOutput = 10635;
    // "chip" shows that the question was handed to the timing chip; other texts come from the
    // reflector itself. A module with inputs alone gets answers about measuring, one with outputs
    // alone about generating, and the serial module neither. The counter module answers for its
    // width and timebase out of its own record.
    expectAnswers({
        {counterModule, deviceCounterTimebaseRateList, "[100000000f]"},
        {counterModule, deviceCounterTimebaseRate, "100000000f"},
        {counterModule, deviceCounterWidth, "32u"},
        {counterModule, deviceCounterTimingTypes, "[10388 10390]"},
        {fourLines, deviceCounterTimingTypes, "[10388 10390 10451]"},
        {usbChassis, deviceCounterWidth, "chip"},
        {usbChassis, ofOutput, "chip"},
        {usbChassis, 12255, ""},
        {counterModule, ofInput, "chip"},
        {counterModule, ofOutput, noAnswer},
        {parallelInput, deviceCounterTimebaseRateList, "chip"},
        {parallelInput, ofOutput, noAnswer},
        {parallelOutput, ofInput, noAnswer},
        {parallelOutput, ofOutput, "chip"},
        {fourLines, ofOutput, "chip"},
        {serialInput, ofInput, noAnswer},
    });

    tDevice measures(productWithID(parallelInput)), putsOut(productWithID(parallelOutput));
    for (const uint32_t id : {9035u, 9036u, 10634u, 10654u, 10655u, 10656u, 12254u})
        EXPECT_TRUE(measures.ask(id) == "chip" && putsOut.ask(id) == noAnswer) << id;
    // Compared with noAnswer and not with "chip", because the fake chip fails for 12255 and leaves
    // an empty text.
    for (const uint32_t id : {9506u, 10635u, 10657u, 10658u, 12123u, 12138u, 12255u})
        EXPECT_TRUE(measures.ask(id) == noAnswer && putsOut.ask(id) != noAnswer) << id;

    tDevice device(productWithID(fourLines));
    // A counter that can be reached but has no chip to ask is refused at another place than one
    // that can't be reached. In slot 8 there is no way to the counters, so the general refusal
    // comes before the chip matters.
    device.reflector.timingChipReflector = nullptr;
    EXPECT_EQ(device.ask(ofInput), "refused at 1208");
    device.reflector.slot = 8;
    EXPECT_EQ(device.ask(ofInput), noAnswer);
}

// The catalogue's chassis offer every trigger and are alike in both directions, so a mix-up wouldn't show on them.
TEST(AttributeReflector, keepsTheDirectionsAndTriggersOfAChassisApart)
{
    // The records are copied level by level, and each pointer is turned to its copy before
    // anything is changed, so the catalogue stays as it is for the other tests.
    tProductDescriptor product = productWithID(controller);
    tChassisCaps chassis = *product.chassisCaps;
    tChassisAICaps ai = *product.aiCaps.chassis;
    tChassisAOCaps ao = *product.aoCaps.chassis;
    tCDIOCaps digital = *product.cdioCaps;
    product.chassisCaps = &chassis;
    product.aiCaps.chassis = &ai;
    product.aoCaps.chassis = &ao;
    product.cdioCaps = &digital;
    // From here on each limit, engine count and rate gets a number of its own, 2 to 7, so an
    // answer taken from the wrong field or direction can't match.
    chassis.taskLimits = {.input = 2, .output = 3};
    chassis.inputEngines = 4;
    chassis.outputEngines = 5;
    // One trigger is set for each list: start shows as 12491, pause as 12489 and reference as
    // 12490. Flags that aren't named keep their defaults.
    ai.triggers = {.start = true};
    // At 80000000 ticks a second, 80 ticks give the 1000000 expected for one channel and 800 give
    // the 100000 for several.
    ai.leastConvertTicks = {.oneChannel = 80, .severalChannels = 800};
    ao.triggers = {.pause = true};
    digital.inputTriggers = {.reference = true};
    digital.outputTriggers = {.start = true};
    digital.rates = {.input = 6, .output = 7};

    const std::pair<uint32_t, const char*> cases[] = {{deviceAIInputTaskLimit, "2u"},
                                                      {deviceAITaskIndices, "[0u 1u]"},
                                                      {deviceAIOutputTaskLimit, "3u"},
                                                      {deviceAOOutputTaskLimit, "3u"},
                                                      {deviceDITimingEngineCount, "4u"},
                                                      {deviceDOTimingEngineCount, "5u"},
                                                      {deviceAOTimingEngineCount, "5u"},
                                                      {deviceAITriggerKinds, "[12491]"},
                                                      {deviceAOTriggerKinds, "[12489]"},
                                                      {deviceDITriggerKinds, "[12490]"},
                                                      {deviceDOTriggerKinds, "[12491]"},
                                                      {deviceDIMaximumRate, "6f"},
                                                      {deviceDOMaximumRate, "7f"},
                                                      {deviceAIMaximumRate, "1000000f"},
                                                      {deviceAIMaximumMultiChannelRate, "100000f"}};
    tDevice device(product);
    for (const auto& [id, expected] : cases) EXPECT_EQ(device.ask(id), expected) << id;

    // A module is no faster than its chassis scans, and reaches the counters only from a slot that has them.
    const tSlotCaps withoutCounters[1];
    // The device holds the address of the product, and the product that of this copy, so the new
    // slot table takes effect for questions asked from now on.
    chassis.slotTable = withoutCounters;
    device.reflector.chassisRecord = &product;
    device.reflector.deviceRecord = &productWithID(staggered);
    // The module reaches 1142857.14 in the USB chassis. Here it is held to 80000000 / 800, the
    // chassis's figure for several channels, though a single channel is asked about.
    EXPECT_EQ(device.ask(deviceAIMaximumRate), "100000f");
    device.reflector.deviceRecord = &productWithID(fourLines);
    EXPECT_EQ(device.ask(deviceCounterWidth), noAnswer);
}

TEST(AttributeReflector, reportsAListThatGetsNoMemory)
{
    const std::pair<uint32_t, const char16_t*> questions[] = {{deviceAIVoltageRanges, u""},
                                                              {deviceAIRangeHighEnds, u"ai0"},
                                                              {deviceAITerminalNames, u""},
                                                              {deviceAITaskIndices, u""},
                                                              {deviceAICouplings, u""}};
    tAlteredInput module(fourRanges);
    // Borrowed from another module so that the question about terminal names has a list to build.
    // The list still belongs to the catalogue.
    module.ai.inputSources = productWithID(staggered).aiCaps.module->inputSources;
    tDevice device(module.product);
    for (const auto& question : questions)
        expectEveryRefusedAllocationReported([&] {
            tTranscript transcript;
            tStatus2 status;
            device.reflector.getAttribute(question.first, question.second, transcript, status);
            return status.code();
        });
}

TEST(AttributeReflector, answersOrRefusesEveryAttributeOfEveryProduct)
{
    // Whatever some product doesn't simply pass over.
    std::set<uint32_t> known;
    for (const uint32_t product :
         {controller, powerModule, singleReference, currentOutput, voltageOutput, idOf("kMOD-Q159"), idOf("kMOD-Q174")})
    {
        tDevice device(productWithID(product));
        // An attribute counts as known once one of these products does more than give the general
        // refusal. A refusal from another place is enough, because it shows that the attribute was
        // recognized.
        for (uint32_t id = 9000; id < 13000; ++id)
            if (device.ask(id) != noAnswer) known.insert(id);
    }
    // The sum is 88. An attribute added to the reflector changes it, and then the products above
    // must include one that knows the new attribute.
    ASSERT_EQ(known.size(), 10u + 29 + 19 + 15 + 15) << "of the device, inputs, outputs, lines and counters";

    const tProductDescriptor* const carriers[] = {&productWithID(usbChassis), &productWithID(controller),
                                                  &productWithID(bareChassis), nullptr};
    for (const tProductDescriptor& product : productDescriptors())
    {
        // One name that no list contains, and the last channel of each list that isn't empty,
        // stand for all channels of the product.
        std::vector<const char16_t*> channels{u"no such channel"};
        if (const tChannelCapsBlock* block = product.channelCaps)
            for (const tChannelList list :
                 {block->analogInput, block->internalInput, block->analogOutput, block->digital})
                if (!list.empty()) channels.push_back(list.back().name);
        tDevice device(product);
        // A chassis is asked with the first carrier alone. A module is tried in all three chassis
        // and also without one, where the record is null.
        for (const tProductDescriptor* carrier : std::span(carriers).first(product.chassisCaps ? 1 : 4))
        {
            device.reflector.chassisRecord = carrier;
            for (const uint32_t id : known)
                for (const char16_t* channel : channels)
                {
                    const std::string answer = device.ask(id, channel);
                    const auto has = [&](const char* part) { return answer.find(part) != answer.npos; };
                    // Refusals are fine here, but other errors are not, nor is a rate that came
                    // from dividing by zero and prints as inf or nan. An empty answer is allowed
                    // for 12255 alone, where the fake chip fails.
                    ASSERT_FALSE(has("error") || has("inf") || has("nan") || (answer.empty() && id != 12255))
                        << product.productName.c_str() << ", attribute " << id << ": " << answer;
                }
        }
    }
}
