/*
 * Checks split_list with a table: blanks around pieces are dropped, a newline is kept, and an
 * empty piece counts unless it is the last, so "one,two, " gives two pieces.
 */
#include "base/text.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

using Pieces = std::vector<std::string_view>;

TEST(Text, CutsLists) {
    const struct {
        std::string_view text;
        Pieces pieces;
    } cases[] = {
        {"", {}},
        {" \t\r", {}},
        {"one", {"one"}},
        {" one ,\ttwo ", {"one", "two"}},
        {"one,,two", {"one", "", "two"}},
        {"one,two, ", {"one", "two"}},
        {" ,one", {"", "one"}},
        {"one\n", {"one\n"}},
    };
    for (const auto& c : cases) EXPECT_EQ(split_list(c.text), c.pieces) << '"' << c.text << '"';
}

}  // namespace
}  // namespace ivra
