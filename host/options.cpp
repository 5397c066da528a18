/*
 * Turns the arguments into options in one pass from left to right, then checks the result as a
 * whole. An argument is tried as a plain switch, then as an option with a value, and last as a
 * word, whose meaning depends on the command seen so far. Wrong input ends the parsing by throwing
 * tWrongArguments where it is noticed. Rules about combinations wait for the end of the pass,
 * because options may stand before or behind the command.
 */
#include "options.h"

#include "numberNames.h"

#include <algorithm>
#include <charconv>
#include <cmath>

// The first line has to remain a complete summary: main prints it alone after wrong arguments, and
// the whole text for --help.
const char usage[] = R"(Usage: run-task [--chassis PRODUCT] [--module PRODUCT]... [--log] [COMMAND]

Loads the driver library and runs it on simulated devices. Without a command it reads 1000 samples from two channels, at
10 kHz if these are fast enough. Options may stand before or behind the command.

  --chassis PRODUCT  a chassis or controller, by name or product ID (default kMOD-Q123); they are rack1, rack2 ...
  --module PRODUCT   into the next slot of the chassis before it (default kMOD-Q142 and kMOD-Q155); they are mod1,
                     mod2 ... An unknown product gets the list of those that exist
                     A task may span chassis. Unless all of them keep time, the first needs a kMOD-Q211 for its cables
  --log              adds each route that is made, and each control operation with its answer
  --classes          instead: lists the library's classes, creates and destroys one, and unloads the library

Commands:
  read CHANNELS...   such as mod1/ai0 or mod1/ai0:3; values are in the unit of the channel's range. Or lines,
                     such as mod1/port0 or mod1/port0/line0:3, whose value is one number: the lowest line is bit 0. Or
                     counters, such as mod1/ctr0, which count edges unless the first --set, such as
                     ciUsageType=frequency, says otherwise; on demand they are read a second after their start
      --rate HZ --samples N                   with a sample clock; otherwise once, on demand
      --signal CHANNEL=OFFSET[,AMPLITUDE,HZ]  what is fed in; otherwise a sine over half of the range; lines count
      --signal COUNTER=HZ                     a square wave (default 1000), for an encoder a pair of up to 1 MHz
      --set ATTRIBUTE=VALUE                   on the channels, else the timing, else the device; by name or number
      --get ATTRIBUTE                         prints ATTRIBUTE = VALUE, as verified
      --csv                                   a row for each scan on standard output, the rest on standard error
  write CHANNEL=VALUE...   puts out volts, amperes or the number of some lines, on demand, and prints CHANNEL = VALUE
                     for what each simulated output then shows. It takes --set and --get. With --rate and --samples
                     it repeats the values, and waits for the last
  show               the channels of each chassis and module, by the names that read and write take, and what else
                     they tell of themselves; then resets them
  calibrate          gives each module (default kMOD-Q145) a gain and an offset error, reads a known voltage, lets the
                     module calibrate itself, and reads again

Exit status: 0 when all went well, 1 when the driver refused or failed, 2 for wrong arguments.
)";

namespace
{

// The number must fill the whole text. std::from_chars takes no leading space or plus sign, so
// these give nothing, as do an empty text, trailing letters and a number too large for the type.
template <class T> std::optional<T> parseWhole(std::string_view text)
{
    T number{};
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    return error == std::errc() && end == text.end() ? std::optional(number) : std::nullopt;
}

// Answers what was parsed, or throws that the text isn't what was expected.
template <class T> T expect(const std::optional<T>& parsed, std::string_view text, const char* what)
{
    // Callers that already know the text to be wrong pass an empty optional, as in
    // expect<bool>({}, ...), to get the same wording.
    if (!parsed) throw tWrongArguments{'"' + std::string(text) + "\" is not " + what};
    return *parsed;
}

// Splits "NAME=VALUE". Any other text is refused, with the form that it should have.
std::pair<std::string, std::string> splitAtEquals(std::string_view text, const char* form)
{
    // Splits at the first sign, so "a=b=c" gives "a" and "b=c". The value may be empty here; the
    // name may not.
    const size_t equals = text.find('=');
    if (equals == text.npos || equals == 0) expect<bool>({}, text, form);
    return {std::string(text.substr(0, equals)), std::string(text.substr(equals + 1))};
}

tSignalOption parseSignal(std::string_view text)
{
    constexpr char form[] = "CHANNEL=OFFSET or CHANNEL=OFFSET,AMPLITUDE,HZ";
    const auto [channels, list] = splitAtEquals(text, form);
    std::vector<double> numbers;
    for (const std::string& number : splitAtCommas(list)) numbers.push_back(expect(parseNumber(number), text, form));
    // Needed because std::from_chars also reads "inf" and "nan" as doubles.
    const bool areFinite = std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
    // An offset alone or all three numbers; an amplitude without a frequency is refused.
    if ((numbers.size() != 1 && numbers.size() != 3) || !areFinite) expect<bool>({}, text, form);
    // Fills up with zeros: "mod1/ai0=2" becomes offset 2, amplitude 0 and 0 Hz.
    numbers.resize(3);
    return {channels, numbers[0], numbers[1], numbers[2]};
}

tAttributeOption parseAttribute(std::string_view name, std::string value = {})
{
    std::optional<uint32_t> id = parseWhole<uint32_t>(name);
    // A name found in the table takes precedence over reading the text as a number. A name that
    // stands for several numbers isn't found, and is refused below unless it is itself a number.
    if (const std::optional<int64_t> named = numberNamed("attributes", name)) id = static_cast<uint32_t>(*named);
    return {std::string(name), expect(id, name, "an attribute: see platform/numbers/attributes.h"), std::move(value)};
}

// Takes an option that is followed by a value. Answers false for any other argument.
template <class NextArgument> bool takeValued(tOptions& options, std::string_view option, NextArgument next)
{
    // Chassis and modules share one list, since their order tells which chassis a module goes
    // into. Only a branch that matches calls next, so an unknown option uses up no further
    // argument.
    if (option == "--chassis" || option == "--module")
        options.products.push_back({option == "--chassis", std::string(next())});
    else if (option == "--rate")
    {
        // Kept in a variable because each call of next moves on by one argument, and the text is
        // needed twice. A repeated --rate replaces the earlier one, whereas signals, sets and gets
        // add up.
        const std::string_view text = next();
        options.rate = expect(parseNumber(text), text, "a rate");
    }
    else if (option == "--samples")
    {
        const std::string_view text = next();
        options.samples = expect(parseWhole<uint64_t>(text), text, "a number of samples");
    }
    else if (option == "--signal")
        options.signals.push_back(parseSignal(next()));
    else if (option == "--set")
    {
        const auto [name, value] = splitAtEquals(next(), "ATTRIBUTE=VALUE");
        options.sets.push_back(parseAttribute(name, value));
    }
    else if (option == "--get")
        options.gets.push_back(parseAttribute(next()));
    else
        return false;
    return true;
}

// Takes an argument that is no option: the command first, then what it works on.
void takeWord(tOptions& options, std::string_view word)
{
    // Options that takeValued didn't recognise end up here. A negative value such as "mod1/ao0=-5"
    // passes, as the word itself doesn't start with a dash.
    if (word.starts_with('-')) expect<bool>({}, word, "an option");
    if (options.command == tOptions::write)
    {
        constexpr char form[] = "CHANNEL=VALUE";
        const auto [channels, value] = splitAtEquals(word, form);
        // Leaves only the channels in word for the list below. The view points into the stored
        // option, because the local strings end with this block. The value is parsed before word
        // changes, so an error still shows the whole argument.
        word = options.writes.emplace_back(tWriteOption{channels, expect(parseNumber(value), word, form)}).channels;
    }
    // Once the command is read or write, further words are channels, even one spelled like a
    // command. "read mod1/ai0 mod1/ai1" gives "mod1/ai0, mod1/ai1". Before that, the command is
    // still example, the only state in which a word can choose another.
    if (options.command == tOptions::read || options.command == tOptions::write)
        options.channels += (options.channels.empty() ? "" : ", ") + std::string(word);
    else if (options.command == tOptions::example && word == "calibrate")
        options.command = tOptions::calibrate;
    else if (options.command == tOptions::example && (word == "read" || word == "write" || word == "show"))
        options.command = word == "read" ? tOptions::read : word == "write" ? tOptions::write : tOptions::show;
    else
        expect<bool>({}, word, options.command == tOptions::example ? "a command" : "expected here");
}

// Refuses options that don't go together.
void checkTogether(const tOptions& options, size_t arguments)
{
    const bool asksToRead = options.csv || !options.signals.empty();
    const bool asksOfTask =
        asksToRead || options.rate || options.samples || !options.sets.empty() || !options.gets.empty();
    // Counts the arguments themselves, so that --classes is refused beside anything else,
    // including options that leave no trace among the conditions above.
    if (options.command == tOptions::classes && arguments != 1) throw tWrongArguments{"--classes stands alone"};
    if (options.command == tOptions::show && asksOfTask) throw tWrongArguments{"show takes no options of read"};
    if (options.command == tOptions::calibrate && asksOfTask)
        throw tWrongArguments{"calibrate takes no options of read"};
    if (options.command == tOptions::write && asksToRead)
        throw tWrongArguments{"--signal and --csv are options of read"};
    if (options.command == tOptions::write && options.writes.empty())
        throw tWrongArguments{"write needs CHANNEL=VALUE"};
    // What follows concerns only the commands that take channels.
    if (options.command != tOptions::read && options.command != tOptions::write) return;
    // Only read can fail here: a write has at least one entry by now, and splitAtEquals has
    // refused those without a channel.
    if (options.channels.empty()) throw tWrongArguments{"read needs channels"};
    if (options.rate.has_value() != options.samples.has_value())
        throw tWrongArguments{"--rate and --samples go together"};
}

}

tOptions parseOptions(std::span<char*> arguments)
{
    tOptions options;
    bool wantsClasses = false;
    for (size_t i = 0; i < arguments.size(); ++i)
    {
        const std::string_view argument = arguments[i];
        // Advances the index of the loop itself, so that the value isn't looked at again as an
        // argument. It is taken as it stands, even if it starts with a dash.
        const auto next = [&] {
            if (++i == arguments.size()) throw tWrongArguments{std::string(argument) + " needs a value"};
            return std::string_view(arguments[i]);
        };
        if (argument == "--help" || argument == "-h")
        {
            options.command = tOptions::help;
            // Returns without the checks, so help is shown whatever other options came before it
            // or follow, unless an earlier argument has already thrown.
            return options;
        }
        if (argument == "--log")
            options.log = true;
        else if (argument == "--csv")
            options.csv = true;
        else if (argument == "--classes")
            wantsClasses = true;
        else if (!takeValued(options, argument, next))
            takeWord(options, argument);
    }
    // Set only after the pass, so that it replaces any command, and words are still read by the
    // usual rules.
    if (wantsClasses) options.command = tOptions::classes;
    checkTogether(options, arguments.size());
    // Has to wait until all arguments are read, because a --module may follow the command. The
    // condition also holds for an empty list. The module is appended, and so comes after any
    // chassis that the user named.
    if (options.command == tOptions::calibrate && std::ranges::all_of(options.products, &tProductOption::isChassis))
        options.products.push_back({false, "kMOD-Q145"});
    return options;
}

std::optional<double> parseNumber(std::string_view text)
{
    // Drops one plus sign, which std::from_chars would refuse: "+5" gives 5.
    return parseWhole<double>(text.starts_with('+') ? text.substr(1) : text);
}

std::vector<std::string> splitAtCommas(std::string_view text)
{
    std::vector<std::string> items;
    // Each round moves past the last item and its comma. "1,20" gives "1" from 0 and "20" from 2,
    // then stops at 5. Because start may equal the size, "1," ends with an empty item, which
    // parseSignal refuses. An empty text gives no items.
    for (size_t start = 0; !text.empty() && start <= text.size(); start += items.back().size() + 1)
        items.emplace_back(text.substr(start, text.find(',', start) - start));
    return items;
}
