/*
 * Feeds texts to a validator that answers a pointer to the bracket closing the outermost
 * container, or null when the text is malformed or ends too early. It looks no further than that
 * bracket.
 */
#include "kvkiwano/jsonValidator.h"

#include <gtest/gtest.h>

using nKVKIWANO_1_0::validateJson;

namespace
{

TEST(JsonValidator, findsTheEndOfTheOutermostContainer)
{
    for (const std::string json : {
             "{ }",
             "[]",
             R"([1, "a", {}])",
             "{\t\"a\" :\r\n[ true , false,null ] , \"b\":{\"c\":[[]]} }",
             R"(["]", "\"\\\/\b\f\n\r\t\u09aF"])",
             "[\"\x7f\xff\"]",
             "[-1.5e+10,0E0,007]",
             "[-,1.,1e-,-.e5]",
         })
    {
        const std::string text = json + "] anything";
        EXPECT_EQ(validateJson(text.c_str()), text.c_str() + json.size() - 1) << json;
        // Each proper prefix lacks the last bracket and must be refused.
        for (size_t length = 0; length < json.size(); ++length)
            EXPECT_EQ(validateJson(json.substr(0, length).c_str()), nullptr) << json.substr(0, length);
    }
}

TEST(JsonValidator, refusesWhatIsMalformed)
{
    // The first character must already be a bracket, so a leading blank is refused, as is a bare
    // value.
    for (const char* text :
         {" {}",        "1",         R"("a")",   R"({"k":1,})",   R"(["a",])",  "[,1]",     "[1 2]",
          "[[][]]",     "[1}",       "{]",       "{1:2}",         R"({"k" 1})", R"({"k"})", R"({"k":})",
          R"(["k":1])", R"(["\x"])", "[\"\t\"]", R"(["\u123g"])", "[1e]",       "[1enull]", "[+1]",
          "[.5]",       "[True]",    "[nul]",    "[\f]"})
        EXPECT_EQ(validateJson(text), nullptr) << text;
    EXPECT_EQ(validateJson(nullptr), nullptr);
}

TEST(JsonValidator, takesAnyDepth)
{
    // One call per nesting level could exhaust the stack at this depth.
    const std::string text = std::string(300'000, '[') + std::string(300'000, ']');
    EXPECT_EQ(validateJson(text.c_str()), &text.back());
}

}
