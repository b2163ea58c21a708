// Helpers for tests that write their own games lists.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "base/temporary_folder.h"
#include "library/game_list.h"

namespace ivra {

// Loads a list with this text. True if it is accepted.
inline bool load_text(GameList& list, const std::string& text) {
    return list.load(TemporaryFolder().write("games.json", text));
}

inline std::string list_of(const std::string& games) {
    return R"({"version": 2, "roms": [)" + games + "]}";
}

// Returns what `call` prints to standard error.
template <class Call>
std::string errors_of(Call call) {
    testing::internal::CaptureStderr();
    call();
    return testing::internal::GetCapturedStderr();
}

// Returns the first line that `call` prints to standard error, without the details in the lines after it.
template <class Call>
std::string error_of(Call call) {
    const std::string told = errors_of(call);
    return told.substr(0, told.find('\n') + 1);
}

}  // namespace ivra
