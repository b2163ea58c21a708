#include "host/input/devices/name.h"

#include <cstdint>
#include <string_view>

namespace ivra {

namespace {

// If the text begins with a control character, returns the character's length in bytes, otherwise 0.
size_t control_length(std::string_view text) {
    const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
    if (byte(0) < ' ' || byte(0) == 0x7f) return 1;
    return byte(0) == 0xc2 && text.size() > 1 && byte(1) >= 0x80 && byte(1) < 0xa0 ? 2 : 0;
}

}  // namespace

std::string device_name(const char* told) {
    std::string name;
    for (std::string_view left = told ? told : ""; !left.empty();) {
        const size_t control = control_length(left);
        if (control == 0 && left[0] != '[' && left[0] != ']') name += left[0];
        left.remove_prefix(control == 0 ? 1 : control);
    }
    return name;
}

}  // namespace ivra
