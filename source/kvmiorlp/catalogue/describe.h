// Turns drafts into descriptors, and fills in what follows from other fields.
#pragma once

#include "kvmiorlp/catalogue/placeholderChassis.h"
#include "kvmiorlp/catalogue/placeholderRanges.h"

namespace nKVMRX100::catalogue
{

// One record of a draft, on its own: nothing refers to the draft itself, so it doesn't end up in the library.
template <const auto& draft, auto member> constexpr auto kept = draft.*member;
template <const auto& draft, auto member> constexpr auto keptValue = *(draft.*member);

// Points a descriptor at a record, if the draft has it.
template <const auto& draft, auto member, typename tRecord> constexpr void keepIfPresent(const tRecord*& record)
{
    if constexpr ((draft.*member).has_value()) record = &keptValue<draft, member>;
}

// Chassis and controllers

inline constexpr uint32_t chassisTimebaseDivisors[] = {1, 4, 800};
inline constexpr const char16_t* chassisTimebaseNames[] = {u"80MHzTimebase", u"20MHzTimebase", u"100kHzTimebase"};
inline constexpr tTimebaseCaps chassisTimebases{.baseRate = clockRate::timebase80MHz,
                                                .secondRate = clockRate::timebase80MHz,
                                                .divisors = chassisTimebaseDivisors,
                                                .names = chassisTimebaseNames};

// How the driver reaches the ports of a chassis. They have the order of chassisPortDrafts.
template <tChassisDIOCaps dio, uint32_t slotPositions>
constexpr auto chassisSubdevices = [] {
    std::array<tSubdeviceCaps, dio.ports.size() + dio.slotPorts.size() * slotPositions> subdevices{};
    auto next = std::fill_n(subdevices.begin(), dio.ports.size(), placeholder::subdevice(portKind::ownPort));
    for (const uint32_t kind : {portKind::slotPort, portKind::serialModule})
        next = std::fill_n(next, slotPositions, placeholder::subdevice(kind));
    return subdevices;
}();

// Adds what follows from the number of slots: the chassis has a digital port for each of them.
template <const tChassisDraft& family, const tBackplaneCaps& backplane>
constexpr tChassisDraft withBackplane = [] {
    tChassisDraft c = family;
    static_cast<tBackplaneCaps&>(c.chassis) = backplane;
    c.chassis.slotTable = placeholder::slotTable<backplane>;
    c.channels.digital = channelTable<chassisPortDrafts<family.dio, backplane.slotPositions>>;
    c.channels.subdevices = chassisSubdevices<family.dio, backplane.slotPositions>;
    return c;
}();

// Makes the descriptor of a chassis from its family and its backplane.
template <const tChassisDraft& family, const tBackplaneCaps& backplane>
constexpr tProductDescriptor describeChassis(const char* name, uint32_t productID)
{
    tProductDescriptor product{
        .productName = name, .displayName = name, .productID = productID, .familyTag = tFamilyTag::chassis};
    product.busCaps = &kept<family, &tChassisDraft::bus>;
    product.timebaseCaps = &chassisTimebases;
    product.driverCaps = &kept<family, &tChassisDraft::driver>;
    product.chassisFirmwareCaps = &kept<family, &tChassisDraft::firmware>;
    product.chassisCaps = &kept<withBackplane<family, backplane>, &tChassisDraft::chassis>;
    if (!family.hasTimingChip) return product;

    product.timingChipCaps = &kept<family, &tChassisDraft::timingChip>;
    product.aiCaps.chassis = &kept<family, &tChassisDraft::ai>;
    product.aoCaps.chassis = &kept<family, &tChassisDraft::ao>;
    product.dioCaps.chassis = &kept<family, &tChassisDraft::dio>;
    product.counterCaps.chassis = &kept<family, &tChassisDraft::counter>;
    product.cdioCaps = &kept<family, &tChassisDraft::cdio>;
    product.channelCaps = &kept<withBackplane<family, backplane>, &tChassisDraft::channels>;
    return product;
}

// Modules

template <const tModuleDraft& draft> constexpr placeholder::tPinout pinout = placeholder::pinoutOf(draft);
template <const tModuleDraft& draft> constexpr placeholder::tPinout dSubPinout = placeholder::onDSub(pinout<draft>);

// The terminals of a connector, without the room that the pinout has to spare.
template <const placeholder::tPinout& pinout>
constexpr auto connectorTerminals = [] {
    std::array<tConnectorTerminal, pinout.terminals.size()> terminals{};
    std::ranges::copy(pinout.terminals, terminals.begin());
    return terminals;
}();

template <const placeholder::tPinout& pinout>
constexpr tConnectorCaps connector = [] {
    tConnectorCaps caps = pinout.connector;
    caps.terminals = connectorTerminals<pinout>;
    return caps;
}();

template <uint32_t kind, size_t portCount>
constexpr auto moduleSubdevices = [] {
    std::array<tSubdeviceCaps, portCount> subdevices{};
    subdevices.fill(placeholder::subdevice(kind));
    return subdevices;
}();

// Fills in what follows from other fields of the draft: counts of channels, the storage of calibration constants,
// digital channels, and the connector.
template <const tModuleDraft& draft>
constexpr tModuleDraft completed = [] {
    tModuleDraft m = draft;
    if constexpr (draft.ai.has_value())
    {
        m.ai->channelCount = static_cast<uint32_t>(m.channels.analogInput.size());
        m.calibration->ranges = &placeholder::inputCalibration<draft>;
        m.calibration->inputFormat = placeholder::inputFormat;
        if (m.ai->oversample) placeholder::addSampleRates(*m.ai->oversample, m.product.timebaseCaps->secondRate);
    }
    if constexpr (draft.ao.has_value())
    {
        m.ao->channelCount = static_cast<uint32_t>(m.channels.analogOutput.size());
        m.calibration->ranges = &placeholder::outputCalibration<draft>;
        m.calibration->outputFormat = placeholder::outputFormat(*m.ao);
    }
    if constexpr (draft.dio.has_value())
    {
        m.channels.digital = channelTable<modulePortDrafts<draft.dio->ports>>;
        m.channels.subdevices = moduleSubdevices<draft.dio->portKind, draft.dio->ports.size()>;
    }
    if constexpr (!pinout<draft>.terminals.empty())
    {
        const auto hasDSub = [](const tProductName& product) { return product.view().ends_with("(DSUB)"); };
        m.module.connector = hasDSub(m.product.productName) ? connector<dSubPinout<draft>> : connector<pinout<draft>>;
        for (tModuleVariant& variant : std::span(m.module.variants.items, m.module.variants.size()))
            if (hasDSub(variant.productName)) variant.connector = &connector<dSubPinout<draft>>;
    }
    return m;
}();

// Makes the descriptor of a module from its draft.
template <const tModuleDraft& draft>
constexpr tProductDescriptor describeModule = [] {
    tProductDescriptor product = draft.product;
    product.moduleCaps = &kept<completed<draft>, &tModuleDraft::module>;
    keepIfPresent<completed<draft>, &tModuleDraft::calibration>(product.calibrationCaps);
    keepIfPresent<completed<draft>, &tModuleDraft::ai>(product.aiCaps.module);
    keepIfPresent<completed<draft>, &tModuleDraft::ao>(product.aoCaps.module);
    keepIfPresent<completed<draft>, &tModuleDraft::dio>(product.dioCaps.module);
    keepIfPresent<completed<draft>, &tModuleDraft::counter>(product.counterCaps.module);
    if (draft.ai || draft.ao || draft.dio || draft.counter)
        product.channelCaps = &kept<completed<draft>, &tModuleDraft::channels>;
    return product;
}();

}
