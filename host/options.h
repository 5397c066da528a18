// The command line of run-task. Its text in `options.cpp` explains the options.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

extern const char usage[];

// What is wrong with the arguments, in words. It is thrown, and may turn up late, when the task tells an attribute's
// type.
struct tWrongArguments
{
    std::string why;
    // A list of what there is, which is printed first.
    std::string choices{};
};

// A --chassis or --module.
struct tProductOption
{
    bool isChassis;
    std::string nameOrID;
};

// A --signal: a sine on analog inputs or lines, or the frequency that a counter gets.
struct tSignalOption
{
    std::string channels;
    double offset = 0;
    double amplitude = 0;
    double frequency = 0;
};

// An argument of the command "write".
struct tWriteOption
{
    std::string channels;
    double value;
};

// A --set, or a --get, which has no value.
struct tAttributeOption
{
    std::string asTyped;
    uint32_t id;
    std::string value{};
};

// The whole command line.
struct tOptions
{
    enum tCommand
    {
        // Without a command, run-task reads a few channels to show what it does.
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

// Throws `tWrongArguments` for a command line that makes no sense.
tOptions parseOptions(std::span<char*> arguments);

// Answers nothing unless the whole text is a number.
std::optional<double> parseNumber(std::string_view);
std::vector<std::string> splitAtCommas(std::string_view);
