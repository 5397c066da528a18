// The program behind run-task. It stands in for the framework: it loads the library, and reaches it by class names.
#include "chassisTour.h"
#include "kvobxu/tClass.h"
#include "numberNames.h"
#include "os/tPlugIn.h"

#include <charconv>
#include <cstdio>
#include <filesystem>

using nKVMRX100::tProductDescriptor;

namespace
{

constexpr char usage[] = R"(Usage: run-task [--log] [PRODUCT]
       run-task --classes

Loads the driver library and brings up a simulated chassis with two modules (one, if it has only one slot). Shows what
the chassis is, its attributes, transfer sizes and temperatures, then resets it and shuts it down.

  PRODUCT    the chassis or controller, by name (kMOD-Q123, the default) or by product ID (0x7739);
             an unknown one gets the list of those that exist
  --log      adds each control operation, with its answer, and each message to the kernel component
  --classes  instead: lists the classes that the library registers, creates and destroys one, and unloads the library
  --help     this text

Exit status: 0 when all went well, 1 when the driver failed, 2 for wrong arguments.
)";

enum tExitStatus
{
    succeeded,
    failed,
    wrongArguments
};

struct tOptions
{
    std::optional<std::string_view> product;
    bool log = false;
    bool classes = false;
    bool help = false;
};

std::optional<tOptions> parse(std::span<char*> arguments)
{
    tOptions options;
    for (const std::string_view argument : arguments)
    {
        if (argument == "--log")
            options.log = true;
        else if (argument == "--classes")
            options.classes = true;
        else if (argument == "--help" || argument == "-h")
            options.help = true;
        else if (!argument.starts_with('-') && !options.product)
            options.product = argument;
        else
            return {};
    }
    if (options.classes && (options.log || options.product)) return {};
    return options;
}

tExitStatus conclude(const tStatus2& status)
{
    if (status.code() == 0) return succeeded;
    std::fprintf(stderr, "run-task: %s %d", status.isError() ? "error" : "warning", status.code());
    if (const std::string name(nameOf("statuses", status.code())); !name.empty())
        std::fprintf(stderr, " (%s)", name.c_str());
    if (status.line() != 0)
        std::fprintf(stderr, " in %s, %s line %u", status.component(), status.path(), status.line());
    std::fprintf(stderr, "\n");
    return status.isError() ? failed : succeeded;
}

bool checkLoaded(const tPlugIn& library)
{
    if (!library.isLoaded()) std::fprintf(stderr, "run-task: %s\n", library.failure().c_str());
    return library.isLoaded();
}

const tProductDescriptor* findProduct(std::string_view nameOrID, tStatus2& status)
{
    if (nameOrID.starts_with("0x") || nameOrID.starts_with("0X"))
    {
        uint32_t id = 0;
        const auto [end, error] = std::from_chars(nameOrID.begin() + 2, nameOrID.end(), id, 16);
        if (end == nameOrID.end() && error == std::errc()) return nKVMRX100::getProductDescriptorByID(id, status);
    }
    return nKVMRX100::findProductDescriptorByName(nameOrID, status);
}

bool hasDriver(const tProductDescriptor& product)
{
    tStatus2 status;
    if (product.driverCaps) tClass::forName(product.driverCaps->client, status);
    return product.driverCaps && !status.isError();
}

// Null for a product that can be brought up.
const char* objectionTo(const tProductDescriptor* product, int32_t lookUpCode)
{
    if (lookUpCode == statuses::productUnsupported) return "is a product that the library doesn't support";
    if (!product) return "is not a known product";
    if (product->moduleCaps) return "is a module, not a chassis or controller";
    return hasDriver(*product) ? nullptr : "has no driver classes in this library";
}

void listChassis()
{
    std::fprintf(stderr, "These chassis and controllers exist:\n");
    for (const tProductDescriptor& product : nKVMRX100::productDescriptors())
        if (product.chassisCaps && !product.unsupported)
            std::fprintf(stderr, "  0x%04X  %-16s %s%s\n", product.productID, product.productName.c_str(),
                         kindOfChassis(product), hasDriver(product) ? "" : " (no driver classes)");
}

tExitStatus runChassis(const char* libraryPath, const tOptions& options)
{
    const tPlugIn library(libraryPath);
    if (!checkLoaded(library)) return failed;

    const std::string name(options.product.value_or("kMOD-Q123"));
    tStatus2 lookUp;
    const tProductDescriptor* product = findProduct(name, lookUp);
    if (const char* objection = objectionTo(product, lookUp.code()))
    {
        std::fprintf(stderr, "run-task: \"%s\" %s. ", name.c_str(), objection);
        listChassis();
        return wrongArguments;
    }
    tStatus2 status;
    tourChassis(*product, options.log, status);
    return conclude(status);
}

tExitStatus showClasses(const char* libraryPath)
{
    constexpr char example[] = "nKVMRX100::tKMODChassisDriverClient";
    tStatus2 status;
    const tVector<tNarrowString> ofPlatform = tClass::registeredNames(status);
    {
        const tPlugIn library(libraryPath);
        if (!checkLoaded(library)) return failed;
        const tVector<tNarrowString> names = tClass::registeredNames(status);
        std::printf("The library registers %zu classes:\n", names.size() - ofPlatform.size());
        for (const tNarrowString& name : names)
            if (!std::binary_search(ofPlatform.begin(), ofPlatform.end(), name)) std::printf("  %s\n", name.c_str());

        const tClass itsClass = tClass::forName(example, status);
        tObject* object = itsClass.newInstance(status);
        itsClass.deleteInstance(object, status);
        if (status.isError()) return conclude(status);
        std::printf("Created and destroyed a %s.\n", example);
    }
    if (tPlugIn::isInProcess(libraryPath) || tClass::registeredNames(status) != ofPlatform)
    {
        std::fprintf(stderr, "run-task: the library didn't unload\n");
        return failed;
    }
    std::printf("Unloaded the library; its classes are gone.\n");
    return succeeded;
}

}

int main(int count, char** arguments)
{
    const std::optional<tOptions> options = parse(std::span(arguments, static_cast<size_t>(count)).subspan(1));
    if (!options || options->help)
    {
        std::fputs(usage, options ? stdout : stderr);
        return options ? succeeded : wrongArguments;
    }
    const std::filesystem::path library =
        std::filesystem::read_symlink("/proc/self/exe").replace_filename("libkvmrxu.so");
    return options->classes ? showClasses(library.c_str()) : runChassis(library.c_str(), *options);
}
