/*
 * Lists the menu's pages, each with its title, its icon and the function that makes it.
 */
#include "host/ui/pages/pages.h"

namespace ivra {

static constexpr PageKind pages[] = {
    {{"Input", Icon::PadWithCross}, make_input_page},  {{"Display", Icon::Screen}, make_display_page},
    {{"Audio", Icon::Speaker}, make_audio_page},       {{"Hotkeys", Icon::Keyboard}, make_hotkeys_page},
    {{"Outputs", Icon::Crosshair}, make_outputs_page}, {{"Link", Icon::Cabinets}, make_link_page},
    {{"Paths", Icon::Folder}, make_paths_page},        {{"About", Icon::Information}, make_about_page}};
// The span's size is fixed, so the table must have exactly menu_tabs entries to compile.
constinit const std::span<const PageKind, menu_tabs> page_kinds(pages);

}  // namespace ivra
