#include "options/setting_values.h"

#include <algorithm>
#include <charconv>

#include "platform/sockets.h"

namespace ivra {

namespace {

template <class Number>
std::optional<Number> parse_number(std::string_view text, Number low, Number high) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool is_whole_text = error == std::errc() && end == text.data() + text.size();
    if (!is_whole_text || !(number >= low && number <= high)) return {};
    return number;
}

}  // namespace

std::optional<int32_t> parse_whole_number(std::string_view text, int32_t low, int32_t high) {
    return parse_number(text, low, high);
}

std::optional<double> parse_decimal(std::string_view text, double low, double high) {
    return parse_number(text, low, high);
}

std::optional<uint16_t> parse_port(std::string_view text) {
    if (text.size() > 5 || text.starts_with('+')) return {};
    return parse_number<uint16_t>(text, 1, 65535);
}

std::optional<HostPort> parse_host_port(std::string_view text, uint16_t own_port) {
    const std::string this_computer = "127.0.0.1";
    if (text.empty()) return HostPort{this_computer, own_port};

    const size_t colon = text.rfind(':');
    const auto port = colon == text.npos ? standard_link_port : parse_port(text.substr(colon + 1));
    const std::string_view address = text.substr(0, colon);
    if (!port || address.find_first_of("\t :/,") != address.npos) return {};
    const HostPort host{address.empty() ? this_computer : std::string(address), *port};
    const bool has_letters = address.find_first_not_of("0123456789.") != address.npos;
    return has_letters || is_address(host.address) ? std::optional(host) : std::nullopt;
}

std::optional<OutputRoute> parse_output_route(std::string_view text) {
    for (const auto& [name, route] : output_route_names) {
        if (name == text) return route;
    }
    return {};
}

std::string_view output_route_name(const OutputRoute& route) {
    return std::ranges::find(output_route_names, route, &OutputRouteName::route)->name;
}

}  // namespace ivra
