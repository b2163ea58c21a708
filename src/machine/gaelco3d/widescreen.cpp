#include "machine/gaelco3d/widescreen.h"

namespace ivra::gaelco3d {

Widescreen::Widescreen(RomImages&) {}
void Widescreen::widen(uint32_t, Tms32031&) {}
void Widescreen::state_loaded(Tms32031&) {}

}  // namespace ivra::gaelco3d
