// The families of products with the sheets of their columns, and the row of each product. To add a product, give it a
// row here, at the place that it has in the catalogue.
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/initializerFor/sheets/chassisAnalogInput.h"
#include "kvmiox/initializerFor/sheets/chassisAnalogOutput.h"
#include "kvmiox/initializerFor/sheets/chassisCounter.h"
#include "kvmiox/initializerFor/sheets/chassisDigital.h"
#include "kvmiox/initializerFor/sheets/moduleAnalogInputChanges.h"
#include "kvmiox/initializerFor/sheets/moduleAnalogOutput.h"
#include "kvmiox/initializerFor/sheets/moduleCounter.h"
#include "kvmiox/initializerFor/sheets/moduleDigital.h"

namespace nKVMEX100::sheets
{
namespace
{

using tColumns = std::initializer_list<std::pair<uint32_t, tSheet>>;

// The same family with further or other columns.
constexpr tProductFamily extended(tProductFamily family, tColumns columns)
{
    for (const auto& [column, settings] : columns) family.sheets[column] = settings;
    return family;
}

constexpr tProductFamily family(tColumns columns, tProfiles profile = profile::all)
{
    return extended({.profile = profile}, columns);
}

constexpr tProductFamily chassis(tProfiles profile)
{
    const tColumns columns{
        {tableColumn::aiDevice, sheet<chassisAIDevice>},
        {tableColumn::aiTiming, sheet<chassisAITiming>},
        {tableColumn::aiChannel, sheet<chassisAIChannel>},
        {tableColumn::aoDevice, sheet<chassisAODevice>},
        {tableColumn::aoTiming, sheet<chassisAOTiming>},
        {tableColumn::aoChannel, sheet<chassisAOChannel>},
        {tableColumn::ciDevice, sheet<chassisCIDevice>},
        {tableColumn::ciTiming, sheet<chassisCITiming>},
        {tableColumn::ciChannel, sheet<chassisCIChannel>},
        {tableColumn::dioDevice, sheet<chassisDIODevice>},
        {tableColumn::cdioDevice, sheet<chassisCDIODevice>},
        {tableColumn::cdioChannel, sheet<chassisCDIOChannel>},
        {tableColumn::cdioInputTiming, sheet<chassisCDIOInputTiming>},
        {tableColumn::cdioOutputTiming, sheet<chassisCDIOOutputTiming>},
    };
    return family(columns, profile);
}

constexpr tProductFamily chassisWithWatchdog(tProfiles profile)
{
    return extended(chassis(profile), {{tableColumn::watchdogDevice, sheet<chassisWatchdogDevice>}});
}

constexpr tProductFamily inputModule(tSheet timing)
{
    return family({
        {tableColumn::aiDevice, sheet<moduleAIDevice>},
        {tableColumn::aiTiming, timing},
        {tableColumn::aiChannel, sheet<moduleAIChannel>},
    });
}

constexpr tProductFamily outputModule(tSheet timing, tSheet channel)
{
    return family({
        {tableColumn::aoDevice, sheet<moduleAODevice>},
        {tableColumn::aoTiming, timing},
        {tableColumn::aoChannel, channel},
    });
}

constexpr tProductFamily counterModule(tProfiles profile)
{
    const tColumns columns{
        {tableColumn::ciDevice, sheet<moduleCIDevice>},   {tableColumn::ciTiming, sheet<moduleCITiming>},
        {tableColumn::ciChannel, sheet<moduleCIChannel>}, {tableColumn::countEdges, sheet<moduleCountEdges>},
        {tableColumn::frequency, sheet<moduleFrequency>},
    };
    return family(columns, profile);
}

constexpr tProductFamily withFurtherMeasurements(const tProductFamily& counter)
{
    const tColumns columns{
        {tableColumn::position, sheet<modulePosition>},
        {tableColumn::dutyCycle, sheet<moduleDutyCycle>},
        {tableColumn::pulseWidth, sheet<modulePulseWidth>},
        {tableColumn::velocity, sheet<moduleVelocity>},
    };
    return extended(counter, columns);
}

constexpr tProductFamily usbChassis = chassis(profile::usb);
constexpr tProductFamily networkChassis = chassis(profile::plainNetwork);
constexpr tProductFamily networkChassisWithWatchdog = chassisWithWatchdog(profile::plainNetwork);
constexpr tProductFamily timedNetworkChassis = chassisWithWatchdog(profile::timedNetwork);
constexpr tProductFamily controller = chassisWithWatchdog(profile::controller);

constexpr tProductFamily multifunctionInput = inputModule(sheet<multifunctionAITiming>);
constexpr tProductFamily simultaneousInput = inputModule(sheet<simultaneousAITiming>);
constexpr tProductFamily deltaSigmaInput = inputModule(sheet<deltaSigmaAITiming>);
constexpr tProductFamily fixedTimebaseInput = inputModule(sheet<fixedTimebaseAITiming>);

constexpr tProductFamily analogOutput = outputModule(sheet<moduleAOTiming>, sheet<moduleAOChannel>);
constexpr tProductFamily deltaSigmaOutput = outputModule(sheet<deltaSigmaAOTiming>, sheet<deltaSigmaAOChannel>);

constexpr tProductFamily twoMeasurementCounter = counterModule(profile::twoThresholds);
constexpr tProductFamily sixMeasurementCounter = withFurtherMeasurements(counterModule(profile::oneThreshold));

constexpr tProductFamily digital = family({{tableColumn::dioDevice, sheet<moduleDIODevice>}});
constexpr tProductFamily digitalWithList = family({{tableColumn::dioDevice, sheet<moduleDIODeviceWithList>}});
constexpr tProductFamily digitalWithLineSettings = family({
    {tableColumn::dioDevice, sheet<moduleDIODeviceExtended>},
    {tableColumn::dioChannel, sheet<moduleDIOChannel>},
});

// No expert has settings for these products, so they can't be used in a task.
constexpr tProductFamily withoutSettings{};

// The rows stand in the order of the catalogue, but its unsupported products have none.
constexpr tProductRow rows[] = {
    {0x7739, usbChassis},                           // kMOD-Q123
    {0x77BE, usbChassis},                           // kMOD-Q124
    {0x773A, usbChassis},                           // kMOD-Q125
    {0x77BF, usbChassis},                           // kMOD-Q126
    {0x77DA, withoutSettings},                      // kMOD-Q126 Jr
    {0x7834, usbChassis},                           // kMOD-Q127
    {0x7836, usbChassis},                           // kMOD-Q128
    {0x7614, usbChassis},                           // kMOD-Q129
    {0x7628, usbChassis},                           // kMOD-Q130
    {0x75F0, usbChassis},                           // kMOD-Q131
    {0x75F1, usbChassis},                           // USB DAQ Device
    {0x74A5, usbChassis},                           // kMOD-Q133
    {0x74A4, usbChassis},                           // kMOD-Q134
    {0x72C5, multifunctionInput, sheet<q142>},      // kMOD-Q142
    {0x788D, deltaSigmaInput, sheet<q143>},         // kMOD-Q143
    {0x72C8, multifunctionInput, sheet<q144>},      // kMOD-Q144
    {0x7265, multifunctionInput, sheet<q145>},      // kMOD-Q145
    {0x7264, multifunctionInput, sheet<q145>},      // kMOD-Q146
    {0x7918, multifunctionInput, sheet<q147>},      // kMOD-Q147
    {0x7919, multifunctionInput, sheet<q148>},      // kMOD-Q148
    {0x791A, multifunctionInput, sheet<q149>},      // kMOD-Q149
    {0x7A27, multifunctionInput, sheet<q150>},      // kMOD-Q150
    {0x71B0, multifunctionInput, sheet<q150>},      // kMOD-Q151
    {0x77AB, simultaneousInput, sheet<q152>},       // kMOD-Q152
    {0x73E2, multifunctionInput, sheet<q153>},      // kMOD-Q153
    {0x752B, multifunctionInput, sheet<q154>},      // kMOD-Q154
    {0x71B1, simultaneousInput, sheet<q155>},       // kMOD-Q155
    {0x77D8, multifunctionInput, sheet<q156>},      // kMOD-Q156
    {0x72C9, multifunctionInput, sheet<q156>},      // kMOD-Q157
    {0x777A, deltaSigmaInput, sheet<q158>},         // kMOD-Q158
    {0x7779, deltaSigmaInput, sheet<q158>},         // kMOD-Q158 (DSUB)
    {0x72CA, simultaneousInput, sheet<q159>},       // kMOD-Q159
    {0x7606, simultaneousInput, sheet<q160>},       // kMOD-Q160
    {0x715F, multifunctionInput, sheet<q161>},      // kMOD-Q161
    {0x7530, simultaneousInput, sheet<q162>},       // kMOD-Q162
    {0x7531, simultaneousInput, sheet<q162>},       // kMOD-Q163
    {0x780F, simultaneousInput, sheet<q164>},       // kMOD-Q164
    {0x7388, deltaSigmaInput, sheet<q165>},         // kMOD-Q165
    {0x77D9, multifunctionInput, sheet<q166>},      // kMOD-Q166
    {0x7420, deltaSigmaInput, sheet<q167>},         // kMOD-Q167
    {0x7810, simultaneousInput, sheet<q168>},       // kMOD-Q168
    {0x72FA, deltaSigmaInput, sheet<q169>},         // kMOD-Q169
    {0x77CE, deltaSigmaInput, sheet<q170>},         // kMOD-Q170
    {0x7931, deltaSigmaInput, sheet<q171>},         // kMOD-Q171
    {0x7559, deltaSigmaInput, sheet<q172>},         // kMOD-Q172
    {0x7263, deltaSigmaInput, sheet<q174>},         // kMOD-Q174
    {0x7381, deltaSigmaInput, sheet<q175>},         // kMOD-Q175
    {0x7382, deltaSigmaInput, sheet<q176>},         // kMOD-Q176
    {0x7285, deltaSigmaInput, sheet<q177>},         // kMOD-Q177
    {0x7751, deltaSigmaInput, sheet<q178>},         // kMOD-Q178
    {0x72CB, deltaSigmaInput, sheet<q179>},         // kMOD-Q179
    {0x7749, deltaSigmaInput, sheet<q180>},         // kMOD-Q180
    {0x770F, deltaSigmaInput, sheet<q181>},         // kMOD-Q181
    {0x77F6, deltaSigmaInput, sheet<q182>},         // kMOD-Q182
    {0x77E7, deltaSigmaInput, sheet<q183>},         // kMOD-Q183
    {0x77EC, deltaSigmaInput, sheet<q184>},         // kMOD-Q184 (BNC)
    {0x77EB, deltaSigmaInput, sheet<q185>},         // kMOD-Q185 (Mini XLR)
    {0x79C9, deltaSigmaInput, sheet<q186>},         // kMOD-Q186
    {0x79C5, deltaSigmaInput, sheet<q187>},         // kMOD-Q187
    {0x77CF, deltaSigmaOutput, sheet<q188BNC>},     // kMOD-Q188 (BNC)
    {0x77D0, deltaSigmaOutput, sheet<q188MiniXLR>}, // kMOD-Q188 (Mini XLR)
    {0x7998, analogOutput, sheet<q189>},            // kMOD-Q189
    {0x71B4, analogOutput},                         // kMOD-Q190
    {0x72C3, analogOutput, sheet<q191>},            // kMOD-Q191
    {0x72C4, analogOutput, sheet<q192>},            // kMOD-Q192
    {0x78B5, analogOutput, sheet<q193>},            // kMOD-Q193
    {0x74E6, analogOutput, sheet<q194>},            // kMOD-Q194
    {0x7A5F, twoMeasurementCounter},                // kMOD-Q195
    {0x77E6, digital},                              // kMOD-Q196
    {0x777F, sixMeasurementCounter, sheet<q197>},   // kMOD-Q197
    {0x7338, digitalWithList},                      // kMOD-Q198
    {0x7165, digital},                              // kMOD-Q199
    {0x7337, digital},                              // kMOD-Q200
    {0x72BF, digitalWithList},                      // kMOD-Q201
    {0x72B9, digital},                              // kMOD-Q202
    {0x7160, digital},                              // kMOD-Q203
    {0x72BA, digital},                              // kMOD-Q204
    {0x72BB, digital},                              // kMOD-Q205
    {0x72C0, digitalWithList},                      // kMOD-Q206
    {0x73E3, digitalWithList},                      // kMOD-Q207
    {0x72BC, digital},                              // kMOD-Q208
    {0x786D, digital},                              // kMOD-Q209
    {0x778D, digital},                              // kMOD-Q210
    {0x75EB, withoutSettings},                      // kMOD-Q211
    {0x7162, digital},                              // kMOD-Q212
    {0x72BD, digital},                              // kMOD-Q213
    {0x73E4, digital},                              // kMOD-Q214
    {0x72C1, digitalWithList},                      // kMOD-Q215
    {0x72C2, digitalWithList},                      // kMOD-Q216
    {0x73E5, digitalWithLineSettings},              // kMOD-Q217
    {0x7164, digital},                              // kMOD-Q218
    {0x76F5, digital},                              // kMOD-Q219
    {0x72BE, digital},                              // kMOD-Q220
    {0x78A0, fixedTimebaseInput, sheet<q227>},      // kMOD-Q227
    {0x71F2, withoutSettings},                      // kMOD Unsupported Module
    {0x7A47, multifunctionInput, sheet<q101>},      // bdFPX-Q101
    {0x7A48, analogOutput},                         // bdFPX-Q103
    {0x7A49, digital},                              // bdFPX-Q104
    {0x7A4A, digital},                              // bdFPX-Q105
    {0x7A50, digital},                              // bdFPX-Q106
    {0x7A51, digital},                              // bdFPX-Q107
    {0x7ADC, usbChassis},                           // KTS-Q234
    {0x7ADA, usbChassis},                           // KTS-Q235
    {0x7AD5, multifunctionInput, sheet<q145>},      // KTS-Q237
    {0x7AD6, analogOutput},                         // KTS-Q238
    {0x7AD7, digitalWithList},                      // KTS-Q239
    {0x7AD8, digitalWithList},                      // KTS-Q240
    {0x7ACF, simultaneousInput, sheet<q241>},       // KTS-Q241
    {0x7ADD, analogOutput},                         // KTS-Q242
    {0x7ADE, digital},                              // KTS-Q243
    {0x7ADF, digitalWithList},                      // KTS-Q244
    {0x77F4, usbChassis, sheet<q135>},              // kMOD-Q135
    {0x755F, networkChassis},                       // kMOD-Q136
    {0x7617, networkChassis},                       // kMOD-Q137
    {0x78C7, timedNetworkChassis},                  // kMOD-Q138
    {0x7493, networkChassis},                       // kMOD-Q139
    {0x76E7, networkChassisWithWatchdog},           // kMOD-Q139XT
    {0x78B9, timedNetworkChassis},                  // kMOD-Q140
    {0x7560, networkChassis},                       // kMOD-Q141
    {0x7903, controller},                           // kFPX-Q108
    {0x79D1, controller},                           // kFPX-Q109
    {0x790F, controller},                           // kFPX-Q110
    {0x7907, controller},                           // kFPX-Q111
    {0x7905, controller},                           // kFPX-Q112
    {0x79CF, controller},                           // kFPX-Q113
    {0x7911, controller},                           // kFPX-Q114
    {0x7909, controller},                           // kFPX-Q115
    {0x790D, controller},                           // kFPX-Q115 (TPM)
    {0x7913, controller},                           // kFPX-Q116
    {0x79E1, controller},                           // kFPX-Q117
    {0x79E2, controller},                           // kFPX-Q118
    {0x7A2C, controller},                           // kFPX-Q119
    {0x79E3, controller},                           // kFPX-Q120
    {0x79E4, controller},                           // kFPX-Q121
    {0x7A29, controller},                           // kFPX-Q122
    {0x7A3C, controller},                           // bdFPX-Q221
    {0x7A3D, controller},                           // bdFPX-Q222
    {0x7A42, controller},                           // bdFPX-Q223
    {0x7A3E, controller},                           // bdFPX-Q224
    {0x7A44, controller},                           // bdFPX-Q225
    {0x7A3F, controller},                           // bdFPX-Q226
};

}
}

std::span<const nKVMEX100::tProductRow> nKVMEX100::productCapabilityTable()
{
    return sheets::rows;
}
