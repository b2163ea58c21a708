// A cabinet seen from above and behind the player, with its speakers, woofer and shakers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "host/menu_kit/widgets.h"
#include "host/ui/pages/speaker_routing.h"

namespace ivra {

enum class SpeakerLook : uint8_t { Silent, Heard, PointedAt };

// An octagon with its cone. The colours are the theme's.
void draw_speaker(const WidgetContext& widgets, const ImVec2& middle, float radius, bool is_woofer,
                  SpeakerLook look);

// Lights up what belongs to `part`, an index into routing.parts(), or to `speaker`, one of the player's.
// Returns the part that is under the pointer.
std::optional<size_t> draw_cabinet(const WidgetContext& widgets, const Box& room,
                                   const SpeakerRouting& routing, bool is_seated, std::optional<size_t> part,
                                   uint32_t speaker);

}  // namespace ivra
