/*
 * Checks parse_json against Jansson itself instead of fixed results: a helper gives the same bytes
 * to both and compares the values, or the error text and position if Jansson refuses them. The
 * tests differ in what they feed it: a sample damaged at each position, and deeply nested arrays.
 */
#include "library/json.h"

#include <gtest/gtest.h>

using namespace ivra;

namespace {

void expect_as_jansson_reads(const std::string& text) {
    json_error_t error{}, expected_error{};
    const JsonOwner value = parse_json(text, error);
    const JsonOwner expected(json_loadb(text.data(), text.size(), 0, &expected_error));
    ASSERT_EQ(value != nullptr, expected != nullptr) << text;
    if (expected) {
        EXPECT_TRUE(json_equal(value.get(), expected.get())) << text;
    } else {
        EXPECT_STREQ(error.text, expected_error.text) << text;
        EXPECT_EQ(error.position, expected_error.position) << text;
    }
}

}  // namespace

// One character after the other is lost or becomes another one.
TEST(ParseJson, ReadsRightAndDamagedTextsAsJanssonDoes) {
    const std::string sample =
        "{\"name\": \"a b\", \"list\" :[1,0, -7, 12345678901, 2.5e1 ,[ ] ,{}],\r\n\t\"t\\u00e9\\\\\": true, "
        "\"t\": \"\\\"\\ud83d\\ude00\xC3\xA9\", \"n\": null, \"n\": {\"f\":false,\"e\":\"\"}}\n";
    // The NUL is appended by itself because the conversion from a C string would stop at it.
    const std::string others = std::string("\"\\{}[],:0-.e9utn /\x7F\x1F\xC3\n") + '\0';
    expect_as_jansson_reads(sample);
    for (size_t at = 0; at < sample.size(); ++at) {
        expect_as_jansson_reads(sample.substr(0, at));
        expect_as_jansson_reads(sample.substr(0, at) + sample.substr(at + 1));
        for (const char other : others) {
            std::string damaged = sample;
            damaged[at] = other;
            expect_as_jansson_reads(damaged);
        }
    }
}

TEST(ParseJson, ReadsDeepTextsAsJanssonDoes) {
    // 1000000 goes far beyond Jansson's default nesting limit of 2048, so that depth compares
    // errors.
    for (const size_t depth : {10, 100, 1000, 1000000}) {
        expect_as_jansson_reads("{\"a\":" + std::string(depth, '[') + std::string(depth, ']') + "}");
    }
}
