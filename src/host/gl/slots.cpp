/*
 * Searches a shader's text for declarations that begin with a macro, and reads the slot and the
 * declared name from each. The text is not preprocessed, so declarations in inactive #if branches
 * are found too.
 */
#include "host/gl/slots.h"

#include <charconv>

#include "host/render/renderer_fatal.h"

namespace ivra {

std::vector<GlSlot> gl_slots(std::string_view shader, std::string_view macro) {
    constexpr std::string_view letters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
    const std::string opening = std::string(macro) + "(";
    std::vector<GlSlot> slots;
    size_t at = 0;
    while ((at = shader.find(opening, at)) != std::string_view::npos) {
        // Finds the last character before the macro that is no blank. The check for 0 keeps `at -
        // 1` from wrapping around.
        const size_t before_it = at == 0 ? std::string_view::npos : shader.find_last_not_of(" \t", at - 1);
        // Must come before the `continue`, or the search would find the same place forever.
        at += opening.size();
        // In a declaration, the macro is the first word of its line. Skips all other places, such as the
        // macro's own #define and comments.
        if (before_it != std::string_view::npos && shader[before_it] != '\n') continue;
        GlSlot& found = slots.emplace_back();
        const char* const number = shader.data() + at;
        const auto [end, error] = std::from_chars(number, shader.data() + shader.size(), found.slot);
        if (error != std::errc() || *end != ')')
            renderer_fatal("a shader's place is no number: '%s'", std::string(shader.substr(at, 40)).c_str());
        // Ends the declaration before `;`, `{` or `[`, so that its last word is the name.
        // `TEXTURE(0) sampler2D u_picture;` leaves `0) sampler2D u_picture`: `last` is 21,
        // `before` is 12, and the name is the 9 letters from 13.
        const std::string_view declaration = shader.substr(at, shader.find_first_of(";{[", at) - at);
        const size_t last = declaration.find_last_of(letters);
        const size_t before = declaration.find_last_not_of(letters, last);
        found.name = declaration.substr(before + 1, last - before);
    }
    return slots;
}

}  // namespace ivra
