#include "os/registry.h"

#include "fixtures/tScratchRegistry.h"

#include <gtest/gtest.h>

using enum tRegistryValue::tKind;

TEST(Registry, readsWhatAnAdministratorWrites)
{
    const struct
    {
        const char* file;
        tRegistryValue::tKind kind;
        uint32_t value = 0;
    } cases[] = {
        {"[Software\\Key]\nName=12", number, 12},
        {"\xEF\xBB\xBF [SOFTWARE\\wow6432node\\key]\r\n\r\n\tNAME = 0xFFffFFff \r\n", number, UINT32_MAX},
        {"[Software\\Key]\nName = 1\n# Name = 2\nnonsense\nOther = ?\n[Other]\nName = 3", number, 1},
        {"[Software\\Key]\nName = ?\n[Other]\n[Software\\Key]\nName = 010", number, 10},
        {"[Software\\Key]\nName = \"\"", text},
        {"Name = 1", absent},
        {"[Key]\nName = 1", absent},
        {"[Software\\Key\\Below]\nName = 1", absent},
        {"[Software\\Key]\nNames = 1\n[\nName = 1", absent},
        {"[Software\\Key]\nName =", unreadable},
        {"[Software\\Key]\nName = \"", unreadable},
        {"[Software\\Key]\nName = -1", unreadable},
        {"[Software\\Key]\nName = 5 s", unreadable},
        {"[Software\\Key]\nName = 4294967296", unreadable},
    };
    for (const auto& c : cases)
    {
        const tScratchRegistry registry;
        registry.append(c.file);
        const tRegistryValue value = queryRegistry("Software\\Key", "Name");
        EXPECT_EQ(value.kind, c.kind) << c.file;
        EXPECT_EQ(value.number, c.value) << c.file;
    }
}

TEST(Registry, aMissingFileIsEmptyButOneThatCannotBeReadIsNot)
{
    const tScratchRegistry resetsTheVariable;
    for (const char* missing : {"/nowhere/registry", ""})
    {
        setenv(registryVariable, missing, 1);
        EXPECT_EQ(queryRegistry("Key", "Name").kind, absent) << missing;
    }
    setenv(registryVariable, "/", 1);
    EXPECT_EQ(queryRegistry("Key", "Name").kind, unreadable);
}
