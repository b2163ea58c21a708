// The values of settings, and their texts. Parsers return an empty optional if a text is not valid.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace ivra {

std::optional<int32_t> parse_whole_number(std::string_view text, int32_t low, int32_t high);
std::optional<double> parse_decimal(std::string_view text, double low, double high);

inline constexpr uint16_t standard_link_port = 13404;

struct HostPort {
    std::string address;
    uint16_t port = 0;
    bool operator==(const HostPort&) const = default;
};
// Reads "address", "address:port" or ":port". An empty text means port `own_port` of this computer.
std::optional<HostPort> parse_host_port(std::string_view text, uint16_t own_port);

// Accepts a port number of up to five digits.
std::optional<uint16_t> parse_port(std::string_view text);

// Where a game's rumble output goes: to a light gun's motor, to its recoil, or nowhere.
struct OutputRoute {
    enum class Target : uint8_t { None, Motor, Recoil };
    Target target = Target::None;
    uint8_t gun = 0;
    bool operator==(const OutputRoute&) const = default;
};
struct OutputRouteName {
    std::string_view name;
    OutputRoute route;
};
inline constexpr OutputRouteName output_route_names[] = {{"none", {}},
                                                         {"gun1", {OutputRoute::Target::Motor, 0}},
                                                         {"gun2", {OutputRoute::Target::Motor, 1}},
                                                         {"gun1 recoil", {OutputRoute::Target::Recoil, 0}},
                                                         {"gun2 recoil", {OutputRoute::Target::Recoil, 1}}};
std::optional<OutputRoute> parse_output_route(std::string_view text);
std::string_view output_route_name(const OutputRoute& route);

}  // namespace ivra
