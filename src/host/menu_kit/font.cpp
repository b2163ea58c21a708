/*
 * Embeds the font file that IVRA_MENU_FONT names in the program's read-only data and returns its
 * bytes.
 */
#include "host/menu_kit/font.h"

asm(R"(
    .pushsection .rodata
    .balign 16
ivra_menu_font:
    .incbin ")" IVRA_MENU_FONT R"("
ivra_menu_font_end:
    .popsection
)");

extern "C" const uint8_t ivra_menu_font[], ivra_menu_font_end[];

namespace ivra {

std::span<const uint8_t> menu_font() {
    return {ivra_menu_font, ivra_menu_font_end};
}

}  // namespace ivra
