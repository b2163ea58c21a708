/*
 * Builds the menu's themes at compile time and looks them up by key. Each theme gives twelve
 * colours as 0xRRGGBB. opaque() converts them to Dear ImGui's byte order, and colours() derives
 * the remaining ones by changing the alpha of the text, title or background colour. The finished
 * table is constant and lives as long as the program, so callers can keep the references and spans
 * that the lookups return.
 */
#include "host/menu_kit/theme.h"

#include <array>

namespace ivra {

namespace {

// Converts a colour from 0xRRGGBB.
constexpr Colour opaque(uint32_t rgb) {
    // Swaps red and blue and sets full alpha: 0xE0664A becomes 0xFF4A66E0. The top byte of `rgb`
    // must be 0, because `rgb >> 16` would otherwise spill into green.
    return 0xFF000000 | (rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16;
}

// Replaces the alpha instead of multiplying it, so the old alpha doesn't matter. `alpha` must be
// at most 0xFF, since the shift drops higher bits: 0x100 would give an invisible colour.
constexpr Colour with_alpha(Colour colour, uint32_t alpha) {
    return (colour & 0xFFFFFF) | alpha << 24;
}

// The colours that each theme defines. All other colours are derived from these.
struct Palette {
    // These are 0xRRGGBB values without alpha. A colour that a theme leaves out becomes 0, which
    // is black.
    uint32_t background, text, soft_text, dim_text, accent, on_accent, control, warning, body, part, title,
        screen;
    // Alphas of the text colour when it is used for lines. 0x29 is 41 of 255, about 16%. A theme
    // can override them for stronger lines.
    uint32_t divider_alpha = 0x29, outline_alpha = 0x38;
};

// Lines and hover effects are tints of the text colour, so they stand out on dark and light
// backgrounds alike. With the text 0xEEEAE2, `hover` is 0x10E2EAEE.
constexpr ThemeColours colours(const Palette& p) {
    const Colour text = opaque(p.text), background = opaque(p.background), title = opaque(p.title);
    return {.background = background,
            .window = with_alpha(background, 0xCC),
            .text = text,
            .soft_text = opaque(p.soft_text),
            .dim_text = opaque(p.dim_text),
            .divider = with_alpha(text, p.divider_alpha),
            .outline = with_alpha(text, p.outline_alpha),
            .hover = with_alpha(text, 0x10),
            .accent = opaque(p.accent),
            .on_accent = opaque(p.on_accent),
            .control = opaque(p.control),
            .on_control = background,
            .warning = opaque(p.warning),
            .body = opaque(p.body),
            .part = opaque(p.part),
            .strong_outline = with_alpha(text, 0x9E),
            .faint_text = with_alpha(text, 0x73),
            .title = title,
            .stroke = with_alpha(title, 0xCC),
            .thin_stroke = with_alpha(title, 0x66),
            .screen = opaque(p.screen)};
}

// The first theme is the fallback of menu_theme(), so the order matters. Keys must be unique,
// because the search stops at the first match.
constexpr std::array themes = {
    MenuTheme{"granite", "Granite", "", "granite and red ochre",
              colours({.background = 0x2A2A28,
                       .text = 0xEEEAE2,
                       .soft_text = 0xB0ABA0,
                       .dim_text = 0x837F75,
                       .accent = 0xE0664A,
                       .on_accent = 0x160604,
                       .control = 0x6AA9B0,
                       .warning = 0xEF5A50,
                       .body = 0x2F2F2C,
                       .part = 0x383834,
                       .title = 0xBDB5D0,
                       .screen = 0x1D1D1B})},
    MenuTheme{"vellum", "Vellum", "paper", "vellum and the red ink of manuscripts",
              colours({.background = 0xFBF6E9,
                       .text = 0x231C16,
                       .soft_text = 0x5C534A,
                       .dim_text = 0x80776C,
                       .accent = 0xB02A1F,
                       .on_accent = 0xFFF8F0,
                       .control = 0x3E5F9F,
                       .warning = 0xB3261E,
                       .body = 0xF3ECDC,
                       .part = 0xE9E0CC,
                       .title = 0x59402E,
                       .screen = 0xEFE7D6})},
    MenuTheme{"amber", "Amber", "retro", "the amber glow of old terminals",
              colours({.background = 0x110B04,
                       .text = 0xFFB547,
                       .soft_text = 0xC98A2E,
                       .dim_text = 0x8F621F,
                       .accent = 0xFFF1D0,
                       .on_accent = 0x1A0F02,
                       .control = 0xC8B590,
                       .warning = 0xEF5A50,
                       .body = 0x1A1208,
                       .part = 0x22180B,
                       .title = 0xEDCF6F,
                       .screen = 0x0B0702})},
    MenuTheme{"contrast", "Contrast", "high contrast", "black, white and yellow: the most legible",
              colours({.background = 0x080808,
                       .text = 0xFFFFFF,
                       .soft_text = 0xD2D2D2,
                       .dim_text = 0xA8A8A8,
                       .accent = 0xFFD600,
                       .on_accent = 0x000000,
                       .control = 0x67C3E5,
                       .warning = 0xEF5A50,
                       .body = 0x121212,
                       .part = 0x1C1C1C,
                       .title = 0xC4B6D8,
                       .screen = 0x000000,
                       .divider_alpha = 0x66,
                       .outline_alpha = 0x73})},
};

}  // namespace

// The new alpha is rounded down: 255 * 0.15 is 38.25 and becomes 38. A faint colour can thus reach
// alpha 0, and is_visible() is then false.
Colour faded(Colour colour, float factor) {
    return with_alpha(colour, static_cast<uint32_t>(static_cast<float>(colour >> 24) * factor));
}

std::span<const MenuTheme> menu_themes() {
    return themes;
}

const MenuTheme& menu_theme(std::string_view key) {
    for (const MenuTheme& theme : themes)
        if (theme.key == key) return theme;
    // Also reached with an outdated or misspelt key, so callers get a usable theme without
    // checking.
    return themes.front();
}

}  // namespace ivra
