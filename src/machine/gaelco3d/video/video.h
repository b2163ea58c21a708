// Draws the polygons that the TMS32031 sends. The picture has 576 by 432 pixels. In each frame, the board
// only draws one field: the even or the odd lines.
//
// The processors write polygons and colours while the board runs. If the player wants a larger or wider
// picture, the graphics card draws it instead of this class.
//
//     video.begin_frame(inputs.picture);
//     ... write_word(), end_list(), write_palette()
//     video.end_frame();
//     ... video.scene()
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/state_file.h"
#include "machine/board.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/video/frame_buffer.h"
#include "machine/gaelco3d/video/painters.h"
#include "machine/gaelco3d/video/polygons.h"
#include "machine/gaelco3d/video/scan_out.h"
#include "machine/gaelco3d/video/texture_roms.h"
#include "machine/host_drawing_choice.h"

namespace ivra::gaelco3d {

class Video {
public:
    // The sides of a widened picture are black, except in frames that draw one of the `side_textures`.
    Video(const RomImages& roms, std::vector<uint32_t> side_textures,
          uint32_t threads = painting_threads_here());

    // --- From the processors
    void write_word(uint32_t word);  // a word of a polygon
    void end_list() { reader_.drop_unfinished(); }
    void write_palette(uint32_t entry, uint16_t colour);

    // --- A frame
    void begin_frame(const PictureInputs& picture);
    // The number of columns to add on each side of a picture that is 640 columns wide.
    uint32_t wide_columns() const { return drawing_choice_.widen(); }
    void end_frame();
    std::shared_ptr<const BoardScene> scene() const { return scene_; }  // the last frame's picture

    // --- States: framebuffer, depths, the unfinished polygon and the field
    // Call this before saving a state. While the graphics card draws the pictures, the board's framebuffer is
    // out of date. This function draws the latest polygons into it.
    void update_frame_buffer();
    [[nodiscard]] bool list_state(StateFile& state);
    void state_loaded();  // call this after write_palette() has restored the palette

private:
    void hand_over();  // gives complete polygons to the drawing threads
    std::shared_ptr<const BoardScene> own_picture(uint32_t newer_field);
    std::shared_ptr<const BoardScene> card_scene(uint32_t field);
    void keep_for_board(std::shared_ptr<const PolygonList> polygons, uint32_t field);

    const std::shared_ptr<const TextureRoms> roms_;
    const std::vector<uint32_t> side_textures_;  // sorted

    std::vector<uint16_t> palette_ = std::vector<uint16_t>(palette_entries);
    std::shared_ptr<const std::vector<uint16_t>> card_palette_;  // null if the palette has changed

    PolygonReader reader_;
    PolygonList polygons_;  // complete polygons that are waiting to be drawn
    uint32_t field_ = 0;    // the field that is being drawn: 0 for the even lines, 1 for the odd lines

    HostDrawingChoice drawing_choice_;
    // For each field, the newest polygons that the graphics card has drawn.
    std::array<std::vector<std::shared_ptr<const PolygonList>>, 2> cards_polygons_;
    bool both_fields_ = true;  // see PictureInputs
    // True if mixer_ combines the two fields into the picture.
    bool mixes_fields_ = false;

    FrameBuffer frame_;
    ScanOut scan_out_;
    FieldMixer mixer_;
    Painters painters_;
    std::shared_ptr<const BoardScene> scene_;
};

}  // namespace ivra::gaelco3d
