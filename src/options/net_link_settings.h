// The player's settings for linking this cabinet to others.
#pragma once

#include <cstdint>
#include <string>

#include "options/setting_values.h"

namespace ivra {

enum class NetBoardMode : uint8_t { None, Loop, Ring };
struct NetLinkSettings {
    NetBoardMode board = NetBoardMode::None;
    uint16_t port = standard_link_port;
    std::string next;  // "address" or "address:port" of the next cabinet
    uint8_t cabinet = 1;
    bool operator==(const NetLinkSettings&) const = default;
};

}  // namespace ivra
