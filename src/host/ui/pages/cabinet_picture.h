// A cabinet seen from above and behind the player, with its speakers, woofer and shakers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "host/menu_kit/widgets.h"
#include "host/ui/pages/speaker_routing.h"

namespace ivra {

enum class SpeakerLook : uint8_t { Silent, Heard, PointedAt };

// Draws a speaker: an octagon with a cone, in the theme's colours.
void draw_speaker(const WidgetContext& widgets, const ImVec2& middle, float radius, bool is_woofer,
                  SpeakerLook look);

// Draws the cabinet. Highlights routing.parts()[part], and everything whose sound comes from `speaker`.
// Returns the index of the part under the pointer.
std::optional<size_t> draw_cabinet(const WidgetContext& widgets, const Box& room,
                                   const SpeakerRouting& routing, bool is_seated, std::optional<size_t> part,
                                   uint32_t speaker);

}  // namespace ivra
