/*
 * Carries attribute options from the command line into a task, and the task's values back out as
 * text. On the way in, the type of the attribute decides how the option's text is parsed, and the
 * result is set under the option's id. On the way out, each value is fetched from the task and
 * turned into a name or a plain value. Text that can't be parsed throws, while trouble inside the
 * task is collected in the status.
 */
#include "attributeOptions.h"

#include "enumerations.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "texts.h"

#include <cmath>

using namespace nKVEXL200;
using nKVVLU100::iValue;

namespace
{

// Reads a number, or the name of a value. Signed 32-bit attributes are enumerations, and unsigned ones may be flags.
template <class T> double numberFor(const tAttributeOption& option, const std::string& text)
{
    // A number is tried first and isn't checked against the names, so an enumeration also lets
    // through a number that has no name.
    if (const std::optional<double> number = parseNumber(text)) return *number;
    if constexpr (std::is_same_v<T, int32_t>)
    {
        if (const std::optional<int64_t> named = enumerationValue(option.id, text)) return static_cast<double>(*named);
        throw tWrongArguments{'"' + text + "\" is not a value of " + option.asTyped +
                              ": see platform/numbers/values.h"};
    }
    // The comparison yields 1 for true and 0 for false.
    if (std::is_same_v<T, uint32_t> && (text == "true" || text == "false")) return text == "true";
    throw tWrongArguments{option.asTyped + " takes a number" + (std::is_same_v<T, uint32_t> ? ", true or false" : "") +
                          ", not \"" + text + '"'};
}

// Each number passes through a double, which holds every 32-bit integer exactly, and is then
// converted to T.
template <class T> iValue listFor(const tAttributeOption& option, tStatus2& status)
{
    tVector<T> list;
    for (const std::string& item : splitAtCommas(option.value))
        if constexpr (std::is_arithmetic_v<T>)
            list.append(iValue(numberFor<T>(option, item)).convertTo<T>(status));
        else
            list.append(T(widened(item)));
    return list;
}

// Reads the option's text as the type that the attribute has.
iValue valueFor(const tAttributeOption& option, iAttribute& attribute, tStatus2& status)
{
    using tText = tCaseInsensitiveWString;
    // The casts try one type after another. What matches none of them is read as a double, so
    // support for a further type needs its own line before that point.
    if (castTo<tAttribute<tText>>(&attribute)) return tText(widened(option.value));
    if (castTo<tAttribute<tVector<tText>>>(&attribute)) return listFor<tText>(option, status);
    if (castTo<tAttribute<tVector<double>>>(&attribute)) return listFor<double>(option, status);
    if (castTo<tAttribute<tVector<int32_t>>>(&attribute)) return listFor<int32_t>(option, status);
    if (castTo<tAttribute<tVector<uint32_t>>>(&attribute)) return listFor<uint32_t>(option, status);
    if (castTo<tAttribute<int32_t>>(&attribute)) return numberFor<int32_t>(option, option.value);
    if (castTo<tAttribute<uint32_t>>(&attribute)) return numberFor<uint32_t>(option, option.value);
    const auto number = numberFor<double>(option, option.value);
    if (!castTo<tAttribute<tSSTimeAbsolute>>(&attribute)) return number;
    // Written as a negation so that NaN is refused too. The upper bound keeps the cast to int64_t
    // in range.
    if (!(number >= 0 && number < 0x1p63)) throw tWrongArguments{option.asTyped + " takes the seconds since 1904"};
    // The first part counts fractions of a second in units of 2^-64, the second whole seconds: 1.5
    // gives 2^63 and 1.
    return tSSTimeAbsolute{static_cast<uint64_t>(std::ldexp(std::fmod(number, 1), 64)), static_cast<int64_t>(number)};
}

std::string textOfAttribute(tTask& task, const tAttributeScope& scope, uint32_t id, bool withNames, tStatus2& status)
{
    const iValue value = task.getAttribute(scope, id, status);
    // Only int32_t values are looked up by name. One without a name is shown as a plain value.
    const auto* number = std::get_if<int32_t>(&value.content());
    const std::string_view name = number && withNames ? enumerationName(id, *number) : "";
    return name.empty() ? textOf(value) : std::string(name);
}

}

void applySets(tTask& task, const tOptions& options, tStatus2& status)
{
    if (options.rate)
    {
        // These come before the --set options, so that a --set of the same attribute has the last
        // word. A rate must come with samples, which is dereferenced here.
        task.setAttribute(onTiming(), attributes::sampleTimingType, values::sampleTimingType::sampleClock, status);
        task.setAttribute(onTiming(), attributes::acquisitionType, values::acquisitionType::finite, status);
        task.setAttribute(onTiming(), attributes::samplesPerChannel, *options.samples, status);
        task.setAttribute(onTiming(), attributes::sampleClockRate, *options.rate, status);
    }
    for (const tAttributeOption& option : options.sets)
        if (iAttribute* attribute = task.findAttribute(anywhere, option.id, status))
            task.setAttribute(anywhere, option.id, valueFor(option, *attribute, status), status);
}

std::string rowsOfChoices(tTask& task, const tOptions& options, tStatus2& status)
{
    const std::string_view strategy = task.synchronizationStrategy();
    std::string rows = strategy.empty() ? "" : row("chassis kept in step by", std::string(strategy));
    for (const tAttributeOption& option : options.sets)
        rows += row(option.asTyped, "asked " + option.value + ", coerced to " +
                                        textOfAttribute(task, anywhere, option.id, true, status));
    return rows;
}

// Values are shown by name where the attribute was asked for by name. Channels that differ give one value each.
std::string linesOfGets(tTask& task, const tOptions& options, tStatus2& status)
{
    if (status.isError()) return {};
    std::string lines = options.gets.empty() ? "" : "\n";
    for (const tAttributeOption& option : options.gets)
    {
        const bool withNames = !parseNumber(option.asTyped);
        std::string text = textOfAttribute(task, anywhere, option.id, withNames, status), each;
        bool differ = false;
        // Channels whose expert doesn't offer the attribute are left out. One difference from the
        // task's own text is enough to list all the others, equal ones too: with 10 for the task,
        // channels of 10 and 5 give "10, 5".
        for (const auto* channel : task.channels())
            if (channel->expert->queryChannelAttributePtr(option.id, status))
            {
                const std::string own = textOfAttribute(task, onChannels(channel->name), option.id, withNames, status);
                differ = differ || own != text;
                each += (each.empty() ? "" : ", ") + own;
            }
        // An error drops the line of this attribute and ends the loop, but the lines finished
        // before it are still returned.
        if (status.isError()) break;
        lines += option.asTyped + " = " + (differ ? each : text) + "\n";
    }
    return lines;
}
