#include "kvmiorlp/moduleFirmware.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/catalogue/placeholderFirmware.h"
#include "os/names.h"

namespace nKVMRX100
{
namespace
{

struct tImage
{
    const char* name;
    uint32_t wordCount;
    uint32_t mask = 0;
    uint32_t entryWord = 0x3FFFF;
};

// Where a model has two images for the same work, "talsa2" marks the one for a chassis and "talsa3" the one for a
// controller.
constexpr tImage images[] = {
    {"kvQ142talsa2firmware", 114, 511, 0x34030},
    {"kvQ142talsa3firmware", 114, 1023, 0x34030},
    {"kvQ143talsa2firmware", 147, 511, 0x3404A},
    {"kvQ143talsa3firmware", 148, 1023, 0x3404B},
    {"kvQ145talsa2firmware", 144, 511, 0x3402D},
    {"kvQ145talsa3firmware", 144, 1023, 0x3402D},
    {"kvQ148talsa2firmware", 164, 511, 0x34024},
    {"kvQ148talsa3firmware", 165, 1023, 0x34025},
    {"kvQ149talsa2firmware", 164, 511, 0x34024},
    {"kvQ149talsa3firmware", 165, 1023, 0x34025},
    {"kvQ151talsa2firmware", 503, 511, 0x34028},
    {"kvQ151talsa3firmware", 504, 1023, 0x34029},
    {"kvQ152talsa2firmware", 371, 511, 0x3403B},
    {"kvQ152talsa3firmware", 372, 1023, 0x3403C},
    {"kvQ153talsa2firmware", 494, 511, 0x34042},
    {"kvQ153talsa3firmware", 495, 1023, 0x34043},
    {"kvQ154talsa2firmware", 494, 511, 0x34042},
    {"kvQ154talsa3firmware", 495, 1023, 0x34043},
    {"kvQ155talsa2firmware", 87, 511, 0x34025},
    {"kvQ155talsa3firmware", 88, 1023, 0x34026},
    {"kvQ156talsa2firmware", 283, 511, 0x34025},
    {"kvQ156talsa3firmware", 283, 1023, 0x34025},
    {"kvQ157talsa2firmware", 279, 511, 0x34025},
    {"kvQ157talsa3firmware", 279, 1023, 0x34025},
    {"kvQ158talsa2firmware", 151, 511, 0x3403D},
    {"kvQ158talsa3firmware", 152, 1023, 0x3403E},
    {"kvQ159talsa2firmware", 498, 511, 0x34088},
    {"kvQ159talsa3firmware", 500, 1023, 0x3408A},
    {"kvQ160talsa2firmware", 31},
    {"kvQ163talsa2firmware", 41},
    {"kvQ164_Q168talsa2firmware", 288, 511, 0x34031},
    {"kvQ164_Q168talsa3firmware", 289, 1023, 0x34032},
    {"kvQ171talsa2firmware", 196, 511, 0x3406B},
    {"kvQ171talsa3firmware", 197, 1023, 0x3406C},
    {"kvQ172talsa2firmware", 181, 511, 0x34040},
    {"kvQ172talsa3firmware", 182, 1023, 0x34041},
    {"kvQ173talsa2firmware", 122, 511, 0x34034},
    {"kvQ173talsa3firmware", 123, 1023, 0x34035},
    {"kvQ174talsa2firmware", 125, 511, 0x34037},
    {"kvQ174talsa3firmware", 126, 1023, 0x34038},
    {"kvQ176talsa2firmware", 125, 511, 0x34037},
    {"kvQ176talsa3firmware", 126, 1023, 0x34038},
    {"kvQ177talsa2firmware", 131, 511, 0x3403D},
    {"kvQ177talsa3firmware", 132, 1023, 0x3403E},
    {"kvQ185talsa2firmware", 131, 511, 0x3403D},
    {"kvQ185talsa3firmware", 132, 1023, 0x3403E},
    {"kvQ186talsa2firmware", 156, 511, 0x34057},
    {"kvQ186talsa3firmware", 157, 1023, 0x34058},
    {"kvQ187talsa2firmware", 223, 511, 0x3407E},
    {"kvQ187talsa3firmware", 224, 1023, 0x3407F},
    {"kvQ188talsa2firmware", 311, 511, 0x34079},
    {"kvQ188talsa3firmware", 311, 1023, 0x34079},
    {"kvQ189talsa2firmware", 512},
    {"kvQ189talsa3firmware", 331, 1023, 0x34145},
    {"kvQ189stattalsa2firmware", 95},
    {"kvQ189stattalsa3firmware", 111},
    {"kvQ190stattalsafirmware", 49},
    {"kvQ191stattalsafirmware", 76},
    {"kvQ192stattalsafirmware", 70},
    {"kvQ193talsa2firmware", 284},
    {"kvQ193stattalsafirmware", 159},
    {"kvQ194talsa2firmware", 256},
    {"kvQ194stattalsafirmware", 80},
    {"kvQAOxtalsa2firmware", 216},
    {"kvQ197talsa2firmware", 300},
    {"kvQ199talsa2firmware", 35},
    {"kvQ200talsafirmware", 38},
    {"kvQ201timedtalsa2firmware", 202},
    {"kvQ206timedtalsa2firmware", 62},
    {"kvQ207timedtalsa2firmware", 62},
    {"kvQ217talsafirmware", 178},
    {"kvQ217timedtalsa2firmware", 238},
    {"kvQ227talsa2firmware", 230, 511, 0x340E2},
    {"kvQ227talsa3firmware", 230, 1023, 0x340E2},
    {"kveepromtalsafirmware", 222},
    {"kvspidigtalsafirmware", 157},
    {"kvspidigtimedtalsa2firmware", 253},
    {"kvtedstalsafirmware", 217},
    {"ktsQ241talsa2firmware", 224},
};

constexpr auto firmwareTable = [] {
    std::array<tModuleFirmware, std::size(images)> table{};
    for (size_t i = 0; i < table.size(); ++i)
    {
        const tImage& image = images[i];
        table[i] = {image.name, catalogue::placeholder::firmwareProgram(i, image.wordCount), image.mask,
                    image.entryWord};
    }
    return table;
}();

}

const tModuleFirmware* findModuleFirmwareImage(const char* name, tStatus2& status)
{
    if (status.isError() || !name) return nullptr;
    for (const tModuleFirmware& firmware : firmwareTable)
        if (isSameName(firmware.name, name)) return &firmware;
    report(status, statuses::capabilityEntryNotFound);
    return nullptr;
}

}
