/*
 * Checks the product catalogue in two ways. Look-ups by product ID, name, module ID and channel
 * name are tried with good, unknown and unsupported keys and with a status that has already
 * failed. The remaining tests walk all descriptors and hold their tables against each other: slots
 * against ports, ports against subdevices, inputs against connector pins, and oversample modes
 * against divisor limits. A new product must keep these relations, or the look-ups return a wrong
 * entry or none.
 */
#include "kvmiorlp/tProductDescriptor.h"

#include "fixtures/descriptionText.h"
#include "fixtures/products.h"
#include "kvdiagu/tReport.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/others.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

using namespace nKVMRX100;

namespace
{

// Null becomes the empty name, which is how the tables below express that no product is expected.
std::string_view nameOf(const tProductDescriptor* product)
{
    return product ? product->productName.view() : "";
}

template <typename tKey> struct tLookUp
{
    tKey key;
    std::string_view product;
    int32_t code = 0;
};

// Tries each key with three states of the status. Code 0 and the warning 7 let the look-up run:
// success keeps the code found on entry, and failure replaces it. With the error -1 the look-up
// must return null, even for a good key, and leave the code alone.
template <typename tKey> void expectAnswers(auto lookUp, std::initializer_list<tLookUp<tKey>> cases)
{
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.key);
        for (const int32_t onEntry : {0, 7})
        {
            tStatus2 status;
            report(status, onEntry);
            EXPECT_EQ(nameOf(lookUp(c.key, status)), c.product);
            EXPECT_EQ(status.code(), c.code != 0 ? c.code : onEntry);
        }
        tStatus2 error;
        report(error, -1);
        EXPECT_EQ(lookUp(c.key, error), nullptr);
        EXPECT_EQ(error.code(), -1);
    }
}

TEST(Catalogue, findsAProductByItsIDOrThatOfAVariant)
{
    // The ID of a variant leads to the descriptor of its parent: 0x72C6 gives kMOD-Q142, whose own
    // ID is 0x72C5. Unsupported products are told apart from unknown ones by the code, though both
    // return null.
    expectAnswers<uint32_t>(getProductDescriptorByID, {{0x7739, "kMOD-Q123"},
                                                       {0x7A3F, "bdFPX-Q226"},
                                                       {0x72C6, "kMOD-Q142"},
                                                       {0x77EB, "kMOD-Q185"},
                                                       {0xFFFF, "kMOD-Q184"},
                                                       {0x7ADD, "KTS-Q242"},
                                                       {0x70A4, "", statuses::productNotFound},
                                                       {0, "", statuses::productNotFound},
                                                       {0x71E7, "", statuses::productUnsupported},
                                                       {0x715E, "", statuses::productUnsupported}});
}

TEST(Catalogue, aFailedLookUpStopsTheCallWhoseArgumentItIs)
{
    tStatus2 status;
    const auto use = [](const tProductDescriptor* product, tStatus2& status) {
        if (!product) report(status, statuses::missingObject);
    };
    // The argument is evaluated before the body of the call runs. The null product then makes the
    // callee report missingObject, but the first error, productNotFound, has to remain.
    use(getProductDescriptorByID(0, status), status);
    EXPECT_EQ(status.code(), statuses::productNotFound);
}

TEST(Catalogue, findsAProductByItsExactName)
{
    // Names are compared with regard to case. "kMOD-Q142 (DSUB)" is a variant and answers with its
    // parent, while "kMOD-Q158 (DSUB)" has a descriptor of its own.
    expectAnswers<std::string_view>(findProductDescriptorByName, {{"USB DAQ Device", "USB DAQ Device"},
                                                                  {"kMOD-Q142 (DSUB)", "kMOD-Q142"},
                                                                  {"kMOD-Q158 (DSUB)", "kMOD-Q158 (DSUB)"},
                                                                  {"kmod-q123", "", statuses::productNotFound},
                                                                  {"KV Q142", "", statuses::productNotFound},
                                                                  {"", "", statuses::productNotFound},
                                                                  {"kMOD-Q173", "", statuses::productUnsupported}});
}

TEST(Catalogue, findsTheProductOfADetectedModuleEvenWhenUnsupported)
{
    // Searched for directly in the list, because the look-up by ID returns null for an unsupported
    // product.
    const auto unsupported = std::ranges::find(productDescriptors(), 0x71E7u, &tProductDescriptor::productID);
    // The keys are module IDs here. Hence 0x70A4, unknown as a product ID, is found, and the
    // product ID 0x72C5 is not.
    expectAnswers<uint32_t>(findParentProductDescriptor,
                            {{0x70A4, "kMOD-Q142"},
                             {productWithID(0x72C5).moduleCaps->variants[1].moduleID, "kMOD-Q142"},
                             {unsupported->moduleCaps->variants[0].moduleID, "kMOD-Q173"},
                             {0x72C5, "", statuses::productNotFound}});
}

TEST(Catalogue, knowsProductVariantAndModuleIDsButNotTheMarkForNone)
{
    // An unsupported product such as 0x71E7 is still known. 0xFFFF is not, even though the look-up
    // by ID answers it with a descriptor.
    for (const uint32_t id : {0x7739, 0x72C6, 0x70A4, 0x71E7}) EXPECT_TRUE(isKnownProductID(id, {})) << id;
    for (const uint32_t id : {0xFFFF, 0, 0x1234}) EXPECT_FALSE(isKnownProductID(id, {})) << id;
    tStatus2 failed;
    report(failed, -1);
    EXPECT_FALSE(isKnownProductID(0x7739, failed));
}

// The look-ups take the first match, so a repeated number or name would hide a product.
TEST(Catalogue, usesNoIDOrNameTwice)
{
    // Product, variant and module IDs are counted in one map, so a module ID may not repeat a
    // product ID either.
    std::map<uint32_t, int> ids;
    std::map<std::string_view, int> names;
    for (const tProductDescriptor& product : productDescriptors())
    {
        // The mark is no real ID, and descriptors that carry it may share it.
        if (product.productID != specialValue::variantProductID) ++ids[product.productID];
        ++names[product.productName.view()];
        if (!product.moduleCaps) continue;
        for (const tModuleVariant& variant : product.moduleCaps->variants)
        {
            ++ids[variant.moduleID];
            // A variant without a product ID of its own is left out with its name as well.
            if (!variant.productID) continue;
            ++ids[*variant.productID];
            ++names[variant.productName.view()];
        }
    }
    for (const auto& [id, uses] : ids) EXPECT_EQ(uses, 1) << std::hex << id;
    for (const auto& [name, uses] : names) EXPECT_EQ(uses, 1) << name;
}

TEST(Catalogue, losesNoFeatureOfAProduct)
{
    using D = tProductDescriptor;
    // Counts the products whose given member converts to true; taking the member as a pointer lets
    // one lambda serve members of different types.
    const auto having = [](auto member) {
        return std::ranges::count_if(productDescriptors(), [&](const D& product) { return bool(product.*member); });
    };
    // New products only add to these.
    EXPECT_GE(productDescriptors().size(), 143u);
    EXPECT_GE(having(&D::aiCaps), 94);
    EXPECT_GE(having(&D::aoCaps), 55);
    EXPECT_GE(having(&D::dioCaps), 75);
    EXPECT_GE(having(&D::counterCaps), 67);
    EXPECT_GE(having(&D::timingChipCaps), 44);
    EXPECT_GE(having(&D::cdioCaps), 44);
    EXPECT_GE(having(&D::timebaseCaps), 108);
    EXPECT_GE(having(&D::busCaps), 141);
    EXPECT_GE(having(&D::driverCaps), 45);
    EXPECT_GE(having(&D::tedsCaps), 9);
    EXPECT_GE(having(&D::powerCaps), 1);
    EXPECT_GE(having(&D::enabled), 141);
}

TEST(Catalogue, givesEverySlotADigitalPortOfItsChassis)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        // From here on the product must also have chassis and channel capabilities, which are
        // dereferenced unchecked.
        if (!product.dioCaps.chassis) continue;
        SCOPED_TRACE(product.productName.view());
        EXPECT_EQ(product.dioCaps.chassis->ports.size(), product.chassisCaps->digitalPorts);
        EXPECT_EQ(product.chassisCaps->slotTable.size(), product.chassisCaps->slotPositions);
        for (const tSlotCaps& slot : product.chassisCaps->slotTable)
        {
            // The port is found by the name in the slot table and must carry the number stored
            // beside it; if the two drifted apart, a slot would address the port of another.
            const tChannelCaps* port = findOtherChannelCaps(*product.channelCaps, slot.portName.view(), {});
            ASSERT_NE(port, nullptr);
            EXPECT_TRUE(port->isPort);
            EXPECT_EQ(port->port, slot.chassisPort);
        }
    }
    EXPECT_EQ(productWithID(0x77F4).channelCaps->digital.size(), 4 * 33u + 16 * (9 + 33));
}

TEST(Catalogue, givesEveryDigitalPortASubdeviceOfItsKind)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.dioCaps) continue;
        SCOPED_TRACE(product.productName.view());
        const auto subdevices = product.channelCaps->subdevices;
        for (const tChannelCaps& channel : product.channelCaps->digital)
        {
            // The port number is the index into the subdevices, so it has to be in range before
            // the next line uses it.
            ASSERT_LT(channel.port, subdevices.size());
            const uint32_t kind = subdevices[channel.port].kind;
            const std::u16string_view name = channel.name;
            // All digital channels of a module share one kind. On other products the name decides:
            // a "_slot" name with "/port0" is a slot port, a "_slot" name without it is a serial
            // module, and the rest are the device's own ports.
            if (product.dioCaps.module)
                EXPECT_EQ(kind, product.dioCaps.module->portKind);
            else if (name.starts_with(u"_slot"))
                EXPECT_EQ(kind, name.find(u"/port0") != name.npos ? portKind::slotPort : portKind::serialModule);
            else
                EXPECT_EQ(kind, portKind::ownPort);
        }
    }
}

TEST(Catalogue, givesEveryNonReferencedInputAPinToMeasureAgainst)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.aiCaps.module) continue;
        SCOPED_TRACE(product.productName.view());
        for (const tChannelCaps& channel : product.channelCaps->analogInput)
        {
            // A pin must exist exactly when the channel offers the non-referenced configuration. A
            // code without a pin would leave such a measurement without a reference, and the check
            // after next keeps the code from being the input itself.
            const bool hasPin = findSortedCapsEntry(product.moduleCaps->connector->terminals, channel.nrseTerminalCode);
            EXPECT_EQ(hasPin, channel.terminalConfigList->contains(terminalPosition::nonReferenced));
            EXPECT_NE(channel.nrseTerminalCode, channel.index);
        }
    }
}

TEST(Catalogue, givesEveryInputOfAModuleItsOwnIndexAndPin)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.aiCaps.module) continue;
        SCOPED_TRACE(product.productName.view());
        const auto terminals = product.moduleCaps->connector->terminals;
        // A set counts a pin once, so two inputs wired to the same pin by mistake make it smaller
        // than the channel count.
        std::set<int32_t> pins;
        for (const tChannelCaps& channel : product.channelCaps->analogInput)
        {
            const tConnectorTerminal* terminal = findSortedCapsEntry(terminals, channel.index);
            ASSERT_NE(terminal, nullptr);
            pins.insert(terminal->pin);
        }
        // On this connector all inputs are expected to share a single pin number.
        const bool hasSockets = product.moduleCaps->connector->name == std::string_view("KV-Q177");
        EXPECT_EQ(pins.size(), hasSockets ? 1 : product.aiCaps.module->channelCount);
        // No neighbour may be greater than or equal to the next, which means strictly ascending
        // keys; findSortedCapsEntry depends on that order.
        EXPECT_EQ(std::ranges::adjacent_find(terminals, std::greater_equal(), &tConnectorTerminal::key),
                  terminals.end());
    }
}

TEST(Catalogue, letsTheOversampleModesReachBothEndsOfTheRateRange)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.aiCaps.module) continue;
        SCOPED_TRACE(product.productName.view());
        const auto& oversample = product.aiCaps.module->oversample;
        // Oversample modes and a delta-sigma timebase must come together; either one alone is an
        // error.
        ASSERT_EQ(oversample.has_value(), product.timebaseCaps->deltaSigma);
        if (!oversample) continue;
        // The total division is factor times divisor. The set is ordered, so its first and last
        // elements are the extremes over all modes.
        std::set<uint32_t> reached;
        for (const tOversampleMode& mode : oversample->modes)
            reached.insert({mode.factor * mode.divisors.least, mode.factor * mode.divisors.most});
        EXPECT_EQ(*reached.begin(), oversample->smallestDivisor);
        // With a reference clock the limit is that of the divisor alone: 20 MHz / 4 / 65536 is the lowest rate.
        EXPECT_EQ(*reached.rbegin(), oversample->largestDivisor * (product.timebaseCaps->singleReference ? 4 : 1));
    }
}

TEST(ChannelCaps, areFoundInTheirOwnListWhateverTheCase)
{
    // Each row names the function and thereby the list to be searched. The found text joins the
    // channel and its parent, as in "ai7 on _ai7"; an empty one means null. Partial names such as
    // "ai" must not match, nor may a channel from another list.
    const struct
    {
        decltype(&findAIChannelCaps) find;
        uint32_t productID;
        const char16_t* asked;
        std::string found;
    } cases[] = {{findAIChannelCaps, 0x72C5, u"AI7", "ai7 on _ai7"},
                 {findAIChannelCaps, 0x72C5, u"ai8", ""},
                 {findAIChannelCaps, 0x72C5, u"ai", ""},
                 {findAIChannelCaps, 0x7739, u"ai0", ""},
                 {findAIChannelCaps, 0x7739, u"_ai63", "_ai63"},
                 {findAIChannelCaps, 0x7749, u"Neutral", "neutral on _ai3"},
                 {findAIChannelCaps, 0x72CA, u"_CJTemp2", "_cjtemp2 on _ai34"},
                 {findAIChannelCapsInSecondList, 0x72CA, u"ai0", ""},
                 {findAOChannelCaps, 0x7739, u"_ao15", "_ao15"},
                 {findAOChannelCaps, 0x72C5, u"ao0", ""},
                 {findOtherChannelCaps, 0x7337, u"port0/line3", "port0/line3"},
                 {findOtherChannelCaps, 0x7337, u"port0/line4", ""},
                 {findCIChannelCaps, 0x7739, u"_freqout", "_freqout"}};
    for (const auto& c : cases)
    {
        const tChannelCapsBlock& block = *productWithID(c.productID).channelCaps;
        const tChannelCaps* channel = c.find(block, c.asked, {});
        std::string found = channel ? asciiOf(channel->name) : "";
        if (channel && channel->parentName) found += " on " + asciiOf(channel->parentName);
        EXPECT_EQ(found, c.found) << asciiOf(c.asked);
        // A failed status has to give null even for the names that were found a moment ago.
        tStatus2 failed;
        report(failed, -1);
        EXPECT_EQ(c.find(block, c.asked, failed), nullptr);
    }
}

TEST(ChannelCaps, referToTheSharedListsThemselves)
{
    const tChannelCaps& channel = productWithID(0x72CA).channelCaps->analogInput[2];
    // The addresses are compared, not the contents: an equal copy of the list would not pass.
    EXPECT_EQ(channel.terminalConfigList, &terminalConfigLists::differential);
    EXPECT_EQ(channel.usageTypeList, &usageTypeLists::universal);
    EXPECT_EQ(asciiOf(channel.cjcSource->suffix), "_cjtemp2");
}

}
