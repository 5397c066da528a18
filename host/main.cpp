// The program behind run-task. It stands in for the framework: it loads the library, and reaches it only by class
// names.
#include "kvobxu/tClass.h"
#include "os/registry.h"
#include "os/tPlugIn.h"
#include "tSession.h"
#include "texts.h"

#include <filesystem>

namespace
{

enum tExitStatus
{
    succeeded,
    failed,
    wrongArguments
};

// Explains an error or a warning, if there is one.
tExitStatus conclude(const tStatus2& status, const std::string& rowOfSubject = {})
{
    if (status.code() != 0) std::fprintf(stderr, "\nrun-task: %s", explain(status, rowOfSubject).c_str());
    return status.isError() ? failed : succeeded;
}

bool checkLoaded(const tPlugIn& library)
{
    if (!library.isLoaded()) std::fprintf(stderr, "run-task: %s\n", library.failure().c_str());
    return library.isLoaded();
}

// To the library, a missing file is one without entries.
void checkRegistry()
{
    const char* path = std::getenv(registryVariable);
    if (path && *path && !std::filesystem::exists(path))
        throw tWrongArguments{registryVariable + std::string(" names \"") + path + "\", which doesn't exist"};
}

// Runs a command on simulated devices. These are shut down also after an error.
tExitStatus runOnDevices(const char* libraryPath, const tOptions& options)
{
    const tPlugIn library(libraryPath);
    if (!checkLoaded(library)) return failed;

    tStatus2 status;
    tSession session(options);
    session.start(status);
    if (options.command == tOptions::show)
        show(session, status);
    else if (options.command == tOptions::calibrate)
        calibrate(session, status);
    else if (options.command == tOptions::write)
        write(session, options, status);
    else
        read(session, options, status);
    session.shutDown(status);
    return conclude(status, session.subjectOfFailure());
}

// Lists the library's classes. It also checks that the library creates an object by name, and that it really unloads.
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

tExitStatus run(const tOptions& options)
{
    const std::filesystem::path library =
        std::filesystem::read_symlink("/proc/self/exe").replace_filename("libkvmrxu.so");
    if (options.command == tOptions::classes) return showClasses(library.c_str());
    if (options.command != tOptions::help)
    {
        checkRegistry();
        return runOnDevices(library.c_str(), options);
    }
    std::fputs(usage, stdout);
    return succeeded;
}

}

int main(int count, char** arguments)
try
{
    const tExitStatus outcome = run(parseOptions(std::span(arguments, static_cast<size_t>(count)).subspan(1)));
    if (std::fflush(stdout) == 0 && !std::ferror(stdout)) return outcome;
    std::fputs("run-task: the output can't be written\n", stderr);
    return failed;
}
catch (const tWrongArguments& wrong)
{
    std::fprintf(stderr, "%srun-task: %s\n%s; --help tells more\n", wrong.choices.c_str(), wrong.why.c_str(),
                 std::string(usage, std::string_view(usage).find('\n')).c_str());
    return wrongArguments;
}
