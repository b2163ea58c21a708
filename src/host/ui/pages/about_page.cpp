/*
 * Draws the page with the logo, the program's name, its version and the licences. The upper part
 * is painted straight into the window's draw list at positions worked out here, and the licences
 * are ordinary panel rows below it. The page keeps nothing between frames and uses neither the
 * menu world nor the page steps.
 */
#include "base/version.h"
#include "host/ui/pages/pages.h"

namespace ivra {

namespace {

struct Credit {
    std::string_view name, authors, licence;
};

// Ivra itself, and all libraries and fonts that are part of the program or loaded by it.
constexpr Credit credits[] = {
    {"Ivra", "The Ivra developers", "GPL 3.0 or later"},
    {"Dear ImGui", "Omar Cornut and contributors", "MIT"},
    {"SDL 3", "Sam Lantinga and contributors", "zlib"},
    {"GLEW", "Milan Ikits, Marcelo Magallon, Lev Povalahev, Nigel Stewart", "BSD / MIT"},
    {"glslang and SPIRV-Tools", "The Khronos Group and contributors", "BSD / Apache 2.0"},
    {"Jansson", "Petri Lehtinen and contributors", "MIT"},
    {"libzip", "Dieter Baron and Thomas Klausner", "BSD"},
    {"zlib", "Jean-loup Gailly and Mark Adler", "zlib"},
    {"LZMA SDK", "Igor Pavlov", "public domain"},
    {"libpng", "The PNG Reference Library Authors", "libpng"},
    {"libudev", "The systemd contributors", "LGPL 2.1 or later"},
    {"Fontconfig", "Keith Packard and contributors", "MIT"},
    {"DejaVu fonts", "Bitstream, Tavmjong Bah and contributors", "Bitstream Vera"},
};

constexpr Colour gold = 0xFF4CAAD8;  // the logo's colour in every theme

class AboutPage : public MenuPage {
public:
    void draw(WidgetContext& widgets, const PageSteps&) override {
        const ImVec2 corner = ImGui::GetCursorScreenPos();
        // Everything in the upper part is centred on this x. With the corner at 100 and 400 of
        // free width it is 300, so a logo 34 wide starts at 283.
        const float middle = corner.x + ImGui::GetContentRegionAvail().x / 2;
        const float size = ImGui::GetFontSize(), logo = widgets.scaled(34);
        ImDrawList& list = window_list();
        float y = corner.y + widgets.scaled(10);
        draw_icon(list, Icon::Ivra, {middle - logo / 2, y}, logo, gold);
        y += logo + widgets.scaled(6);

        // Draws at the current `y`, which it captures by reference but does not move. The caller
        // must add the height of each line afterwards. The left edge is rounded to a whole pixel
        // to keep the glyphs sharp.
        const auto line = [&](std::string_view text, Colour colour, const TextStyle& style = {}) {
            draw_text(list, {std::round(middle - text_width(text, style) / 2), y}, colour, text, style);
        };
        line("IVRA", widgets.colours.text, {.size = 2 * size, .spacing = 0.4f * size});
        y += 2 * size + widgets.scaled(6);
        line("Emulator of the Sega Hikaru and Gaelco arcade boards", widgets.colours.soft_text);
        y += size + widgets.scaled(4);
        line("v" + std::string(version), widgets.colours.soft_text);
        y += size + widgets.scaled(6);
        // Painting into the draw list does not move ImGui's cursor. This empty item claims the
        // height used so far; without it, the panel would start at `corner` and cover the logo.
        ImGui::Dummy({0, y - corner.y});

        widgets.begin_panel("LICENCES");
        for (const Credit& credit : credits)
            widgets.row_value({.label = credit.name, .help_line = credit.authors}, credit.licence);
        widgets.end_panel();
    }
    std::string hint() const override { return {}; }
};

}  // namespace

std::unique_ptr<MenuPage> make_about_page(MenuWorld&) {
    return std::make_unique<AboutPage>();
}

}  // namespace ivra
