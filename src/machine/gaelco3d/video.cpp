/*
 * Accepts words, palette entries and frame calls without keeping or drawing anything: scene()
 * gives a null pointer, and list_state() reports success without touching the state.
 */
#include "machine/gaelco3d/video.h"

namespace ivra::gaelco3d {

Video::Video(const RomImages&, std::vector<uint32_t>) {}

void Video::write_word(uint32_t) {}
void Video::end_list() {}
void Video::write_palette(uint32_t, uint16_t) {}

void Video::begin_frame(const PictureInputs&) {}
uint32_t Video::wide_columns() const {
    return 0;
}
void Video::end_frame() {}
std::shared_ptr<const BoardScene> Video::scene() const {
    return nullptr;
}

bool Video::list_state(StateFile&) {
    return true;
}
void Video::state_loaded() {}

}  // namespace ivra::gaelco3d
