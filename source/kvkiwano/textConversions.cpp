#include "kvkiwano/textConversions.h"

#include "os/codePages.h"

#include <algorithm>

namespace nKVKIWANO_1_0
{
namespace
{

using tOutcome = tConversion::tOutcome;

auto inCodePage(uint32_t page)
{
    return [page](auto source, auto destination) { return convertText(page, source, destination); };
}

// Converts without a code page. It has the form of `convertText`, so both kinds of conversion go through the same
// checks.
tConversion extendSigns(std::string_view source, std::span<char16_t> destination)
{
    if (!destination.data()) return {tOutcome::done, source.size()};
    const size_t length = std::min(source.size(), destination.size());
    for (size_t i = 0; i < length; ++i) destination[i] = static_cast<char16_t>(static_cast<int8_t>(source[i]));
    return {length == source.size() ? tOutcome::done : tOutcome::bufferTooSmall, length};
}

// All conversions into a buffer, whatever their direction: checks the source, keeps room for the terminator, and turns
// the outcome into a status.
template <class From, class Comparitor, class To, class Convert>
size_t toBuffer(tBasicView<From, Comparitor> text, std::span<To> destination, Convert convert, tTermination termination,
                tPlainStatus& status)
{
    if (text.allocationFailed()) report(status, statuses::outOfMemory);
    if (status.isError()) return 0;
    std::basic_string_view<From> source = text.units();
    if (termination == tTermination::nul) source = source.substr(0, source.find(From()));
    if (source.size() > INT32_MAX || destination.size() > INT32_MAX)
    {
        report(status, statuses::textTooLong);
        return 0;
    }

    const size_t terminators = termination == tTermination::nul && destination.data() ? 1 : 0;
    tConversion conversion{tOutcome::bufferTooSmall, 0};
    if (terminators <= destination.size())
    {
        conversion = convert(source, destination.first(destination.size() - terminators));
        if (terminators != 0) destination[conversion.length] = To();
    }

    if (conversion.outcome == tOutcome::bufferTooSmall)
    {
        report(status, statuses::destinationTooSmall);
        return destination.size();
    }
    if (conversion.outcome == tOutcome::cannotConvert)
    {
        report(status, std::is_same_v<From, char> ? statuses::narrowToWideFailed : statuses::wideToNarrowFailed);
        return 0;
    }
    return conversion.length;
}

// All conversions into a string. The first pass finds out the length, the second one converts. The result replaces the
// string only when all has gone well.
template <class Source, class String, class Convert>
void toString(Source source, String& string, Convert convert, tPlainStatus& status)
{
    using tBuffer = std::span<typename String::value_type>;
    const size_t length = toBuffer(source, tBuffer(), convert, tTermination::none, status);
    if (status.isError()) return;
    String converted;
    if (!converted.resize(length)) report(status, statuses::outOfMemory);
    toBuffer(source, tBuffer(converted.data(), converted.size()), convert, tTermination::none, status);
    if (!status.isError()) string = std::move(converted);
}

}

uint32_t codePageForLanguage(uint32_t language)
{
    // Languages are numbers from 0 on, in this order.
    constexpr uint32_t pages[] = {codePage::system,   codePage::western, codePage::western,          codePage::western,
                                  codePage::japanese, codePage::korean,  codePage::simplifiedChinese};
    return language < std::size(pages) ? pages[language] : codePage::none;
}

size_t narrowToWideBuffer(tNarrowView source, std::span<char16_t> destination, uint32_t page, tTermination termination,
                          tPlainStatus& status)
{
    return toBuffer(source, destination, inCodePage(page), termination, status);
}

size_t wideToNarrowBuffer(tWideView source, std::span<char> destination, uint32_t page, tTermination termination,
                          tPlainStatus& status)
{
    return toBuffer(source, destination, inCodePage(page), termination, status);
}

size_t asciiToWideBuffer(tNarrowView source, std::span<char16_t> destination, tTermination termination,
                         tPlainStatus& status)
{
    return toBuffer(source, destination, extendSigns, termination, status);
}

void narrowToWide(tNarrowView source, tCaseInsensitiveWString& wide, uint32_t language, tPlainStatus& status)
{
    toString(source, wide, inCodePage(codePageForLanguage(language)), status);
}

void wideToNarrow(tWideView source, tNarrowString& narrow, uint32_t language, tPlainStatus& status)
{
    toString(source, narrow, inCodePage(codePageForLanguage(language)), status);
}

void utf8ToWide(tNarrowView source, tCaseInsensitiveWString& wide, tPlainStatus& status)
{
    toString(source, wide, inCodePage(codePage::utf8), status);
}

void wideToUtf8(tWideView source, tNarrowString& narrow, tPlainStatus& status)
{
    toString(source, narrow, inCodePage(codePage::utf8), status);
}

void asciiToWide(tNarrowView source, tCaseInsensitiveWString& wide, tPlainStatus& status)
{
    toString(source, wide, extendSigns, status);
}

}

namespace nKVMRX100
{

using namespace nKVKIWANO_1_0;

void convertMultiByteToWide(tNarrowView source, tCaseInsensitiveWString& wide, tStatus2& status)
{
    withPlainStatus(status, [&](tPlainStatus& record) { narrowToWide(source, wide, systemLanguage, record); });
}

void convertWideToMultiByte(tWideView source, tNarrowString& narrow, tStatus2& status)
{
    withPlainStatus(status, [&](tPlainStatus& record) { wideToNarrow(source, narrow, systemLanguage, record); });
}

}
