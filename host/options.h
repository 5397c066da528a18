// The command line of run-task.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

extern const char usage[];

// What is wrong with the arguments, in words. It may turn up late, when the task tells an attribute's type.
struct tWrongArguments
{
    std::string why;
    // What there is, printed first.
    std::string choices{};
};

struct tProductOption
{
    bool isChassis;
    std::string nameOrID;
};

struct tSignalOption
{
    std::string channels;
    double offset = 0;
    double amplitude = 0;
    double frequency = 0;
};

struct tWriteOption
{
    std::string channels;
    double value;
};

struct tAttributeOption
{
    std::string asTyped;
    uint32_t id;
    std::string value{};
};

struct tOptions
{
    enum tCommand
    {
        example,
        read,
        write,
        show,
        calibrate,
        classes,
        help
    };

    tCommand command = example;
    std::vector<tProductOption> products;
    bool log = false;

    std::string channels;
    std::vector<tWriteOption> writes;
    std::optional<double> rate;
    std::optional<uint64_t> samples;
    std::vector<tSignalOption> signals;
    std::vector<tAttributeOption> sets;
    std::vector<tAttributeOption> gets;
    bool csv = false;
};

// Throws tWrongArguments.
tOptions parseOptions(std::span<char*> arguments);

// Nothing unless the whole text is one.
std::optional<double> parseNumber(std::string_view);
std::vector<std::string> splitAtCommas(std::string_view);
