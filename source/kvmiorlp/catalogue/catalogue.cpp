// Every product. To add one, write its draft in the file of its family and give it a line here.
#include "kvmiorlp/catalogue/chassis.h"
#include "kvmiorlp/catalogue/counterModules.h"
#include "kvmiorlp/catalogue/deltaSigmaInputs.h"
#include "kvmiorlp/catalogue/describe.h"
#include "kvmiorlp/catalogue/digitalModules.h"
#include "kvmiorlp/catalogue/multiplexedInputs.h"
#include "kvmiorlp/catalogue/outputModules.h"
#include "kvmiorlp/catalogue/simultaneousInputs.h"

namespace nKVMRX100::catalogue
{

// This module has no channels. It carries signals to other chassis, and a timebase for them all.
constexpr auto q211 = [] {
    auto m = bareModule("kMOD-Q211", 0x75EB);
    m.module.timebaseExport = 1;
    m.module.syncConnections = placeholder::q211SyncConnectors;
    return m;
}();

// This descriptor stands in for a module that no other one knows.
constexpr tProductDescriptor unknownModule{.productName = "kMOD Unsupported Module",
                                           .displayName = "kMOD Unsupported Module",
                                           .productID = specialValue::fallbackModuleProductID,
                                           .busCaps = &moduleBus};

// This chassis is known only to be refused.
constexpr tProductDescriptor endOfLifeChassis{.productName = "kMOD-Q132",
                                              .displayName = "kMOD-Q132",
                                              .productID = 0x715E,
                                              .familyTag = tFamilyTag::endOfLife,
                                              .unsupported = true};

// The look-ups take the first match, and the capability table has its rows in this order.
constexpr tProductDescriptor products[] = {
    describeChassis<usb, placeholder::eightSlots>("kMOD-Q123", 0x7739),
    describeChassis<usb, placeholder::fourSlots>("kMOD-Q124", 0x77BE),
    describeChassis<usb, placeholder::oneSlot>("kMOD-Q125", 0x773A),
    describeChassis<usb, placeholder::eightSlots>("kMOD-Q126", 0x77BF),
    describeChassis<bareUSB, placeholder::fourSlots>("kMOD-Q126 Jr", 0x77DA),
    describeChassis<usb, placeholder::oneSlot>("kMOD-Q127", 0x7834),
    describeChassis<usb, placeholder::eightSlots>("kMOD-Q128", 0x7836),
    describeChassis<usb, placeholder::fourSlots>("kMOD-Q129", 0x7614),
    describeChassis<usb, placeholder::oneSlot>("kMOD-Q130", 0x7628),
    describeChassis<usb, placeholder::eightSlots>("kMOD-Q131", 0x75F0),
    describeChassis<usb, placeholder::fourSlots>("USB DAQ Device", 0x75F1),
    describeChassis<usb, placeholder::oneSlot>("kMOD-Q133", 0x74A5),
    describeChassis<usb, placeholder::eightSlots>("kMOD-Q134", 0x74A4),
    describeModule<q142>,
    describeModule<q143>,
    describeModule<q144>,
    describeModule<q145>,
    describeModule<q146>,
    describeModule<q147>,
    describeModule<q148>,
    describeModule<q149>,
    describeModule<q150>,
    describeModule<q151>,
    describeModule<q152>,
    describeModule<q153>,
    describeModule<q154>,
    describeModule<q155>,
    describeModule<q156>,
    describeModule<q157>,
    describeModule<q158>,
    describeModule<q158DSub>,
    describeModule<q159>,
    describeModule<q160>,
    describeModule<q161>,
    describeModule<q162>,
    describeModule<q163>,
    describeModule<q164>,
    describeModule<q165>,
    describeModule<q166>,
    describeModule<q167>,
    describeModule<q168>,
    describeModule<q169>,
    describeModule<q170>,
    describeModule<q171>,
    describeModule<q172>,
    describeModule<q173>,
    describeModule<q174>,
    describeModule<q175>,
    describeModule<q176>,
    describeModule<q177>,
    describeModule<q178>,
    describeModule<q179>,
    describeModule<q180>,
    describeModule<q181>,
    describeModule<q182>,
    describeModule<q183>,
    describeModule<q184>,
    describeModule<q185>,
    describeModule<q186>,
    describeModule<q187>,
    describeModule<q188>,
    describeModule<q188MiniXLR>,
    describeModule<q189>,
    describeModule<q190>,
    describeModule<q191>,
    describeModule<q192>,
    describeModule<q193>,
    describeModule<q194>,
    describeModule<q195>,
    describeModule<q196>,
    describeModule<q197>,
    describeModule<q198>,
    describeModule<q199>,
    describeModule<q200>,
    describeModule<q201>,
    describeModule<q202>,
    describeModule<q203>,
    describeModule<q204>,
    describeModule<q205>,
    describeModule<q206>,
    describeModule<q207>,
    describeModule<q208>,
    describeModule<q209>,
    describeModule<q210>,
    describeModule<q211>,
    describeModule<q212>,
    describeModule<q213>,
    describeModule<q214>,
    describeModule<q215>,
    describeModule<q216>,
    describeModule<q217>,
    describeModule<q218>,
    describeModule<q219>,
    describeModule<q220>,
    describeModule<q227>,
    unknownModule,
    describeModule<q101>,
    describeModule<q103>,
    describeModule<q104>,
    describeModule<q105>,
    describeModule<q106>,
    describeModule<q107>,
    describeChassis<usb, placeholder::fourSlots>("KTS-Q234", 0x7ADC),
    describeChassis<usb, placeholder::oneSlot>("KTS-Q235", 0x7ADA),
    describeModule<q237>,
    describeModule<q238>,
    describeModule<q239>,
    describeModule<q240>,
    describeModule<q241>,
    describeModule<q242>,
    describeModule<q243>,
    describeModule<q244>,
    endOfLifeChassis,
    describeChassis<twoSegmentUSB, placeholder::fourteenSlots>("kMOD-Q135", 0x77F4),
    describeChassis<network, placeholder::eightSlots>("kMOD-Q136", 0x755F),
    describeChassis<network, placeholder::fourSlots>("kMOD-Q137", 0x7617),
    describeChassis<timeKeepingNetwork, placeholder::oneSlot>("kMOD-Q138", 0x78C7),
    describeChassis<network, placeholder::eightSlots>("kMOD-Q139", 0x7493),
    describeChassis<networkWithWatchdog, placeholder::eightSlots>("kMOD-Q139XT", 0x76E7),
    describeChassis<timeKeepingNetwork, placeholder::fourSlots>("kMOD-Q140", 0x78B9),
    describeChassis<network, placeholder::oneSlot>("kMOD-Q141", 0x7560),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q108", 0x7903),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q109", 0x79D1),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q110", 0x790F),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q111", 0x7907),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q112", 0x7905),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q113", 0x79CF),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q114", 0x7911),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q115", 0x7909),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q115 (TPM)", 0x790D),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q116", 0x7913),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q117", 0x79E1),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q118", 0x79E2),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q119", 0x7A2C),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q120", 0x79E3),
    describeChassis<controller, placeholder::fourSlots>("kFPX-Q121", 0x79E4),
    describeChassis<controller, placeholder::eightSlots>("kFPX-Q122", 0x7A29),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q221", 0x7A3C),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q222", 0x7A3D),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q223", 0x7A42),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q224", 0x7A3E),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q225", 0x7A44),
    describeChassis<controller, placeholder::fiveSlots>("bdFPX-Q226", 0x7A3F),
};

}

std::span<const nKVMRX100::tProductDescriptor> nKVMRX100::productDescriptors()
{
    return catalogue::products;
}
