// A picture of the cabinet with its speakers, woofer and shakers, seen from behind and above the player.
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

// Draws the cabinet in `room`. Returns the index of the part under the pointer.
// `part` is the index of a part to highlight. `speaker` is a speaker of this computer, such as LeftSpeaker,
// or 0. All parts whose sound comes from this speaker are highlighted, too.
std::optional<size_t> draw_cabinet(const WidgetContext& widgets, const Box& room,
                                   const SpeakerRouting& routing, bool is_seated, std::optional<size_t> part,
                                   uint32_t speaker);

}  // namespace ivra
