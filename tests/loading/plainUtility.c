// A utility in plain C, without the platform: uses the library whose path it gets, and unloads it.
#include "kvmior/talsa/skmod/exports.h"

#include <dlfcn.h>
#include <stdio.h>

// What the symbol of a function pointer named after its function looks like, in a program that exports its symbols.
void* namesake __asm__("readEEPROM_MultiByte") = NULL;

static int expect(int isTrue, const char* what)
{
    if (!isTrue) printf("failed: %s\n", what);
    return isTrue ? 0 : 1;
}

// The export of that name, with the type that the header gives it.
#define EXPORTED(library, name) ((__typeof__(name)*)dlsym(library, #name))

static int useLibrary(void* library)
{
    tPlainStatus status = {.size = sizeof status};
    const uint32_t session = EXPORTED(library, createRoutingSession)(&status);
    EXPORTED(library, destroyRoutingSession)(session, &status);
    return expect(session == 0 && status.code < 0, "there is no session without a simulated computer") +
           expect(EXPORTED(library, readEEPROM)("mod1", 0, NULL) == -50004, "a read without a buffer is refused");
}

int main(int count, char** arguments)
{
    int failures = expect(count == 2, "the library's path is given");
    // Again, to see that it comes back.
    for (int round = 0; round < 2 && !failures; ++round)
    {
        void* library = dlopen(arguments[1], RTLD_LAZY);
        if (!library) return expect(0, dlerror());
        // The framework came with it, and is here to stay: it mustn't have settled on anything of the library's.
        failures += expect(dlopen("libkvplatform.so", RTLD_LAZY | RTLD_NOLOAD) != NULL, "the framework is loaded");
        failures += useLibrary(library);
        dlclose(library);
        failures += expect(!dlopen(arguments[1], RTLD_LAZY | RTLD_NOLOAD), "the library is unloaded");
    }
    return failures;
}
