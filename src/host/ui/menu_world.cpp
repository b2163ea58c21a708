#include "host/ui/menu_world.h"

#include "host/vk/vk_graphics.h"

namespace ivra {

const std::vector<std::string>& MenuWorld::graphics_cards() {
    if (!known_graphics_cards) known_graphics_cards = vk_cards();
    return *known_graphics_cards;
}

}  // namespace ivra
