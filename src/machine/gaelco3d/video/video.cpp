#include "machine/gaelco3d/video/video.h"

#include <algorithm>
#include <utility>

#include "machine/gaelco3d/video/scene.h"
#include "machine/pixel_scene.h"

namespace ivra::gaelco3d {

namespace {

// write_word() collects at least this many polygons before it wakes a thread to draw them.
constexpr size_t polygons_at_once = 32;

struct Unfinished {
    uint32_t& words;
    uint32_t& field;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v.range(words, 0, PolygonReader::longest);
        v.range(field, 0, 1);
    }
};

}  // namespace

Video::Video(const RomImages& roms, std::vector<uint32_t> side_textures, uint32_t threads)
    : roms_(std::make_shared<TextureRoms>(roms.textures, roms.texture_mask)),
      side_textures_(std::move(side_textures)),
      drawing_choice_("the Gaelco 3D's", roms_->rows()),
      scan_out_(*roms_),
      painters_(*roms_, frame_, threads) {}

// --- From the processors

void Video::write_word(uint32_t word) {
    if (!reader_.write(word, polygons_) || drawing_choice_.card_draws()) return;
    if (polygons_.polygons.size() >= polygons_at_once && painters_.has_idle_thread()) hand_over();
}

void Video::hand_over() {
    painters_.draw(std::make_shared<const PolygonList>(std::exchange(polygons_, {})), field_);
}

void Video::write_palette(uint32_t entry, uint16_t colour) {
    if (palette_[entry] == colour) return;
    palette_[entry] = colour;
    card_palette_.reset();
    scan_out_.write_palette(entry, colour);
}

// --- A frame

void Video::begin_frame(const PictureInputs& picture) {
    drawing_choice_.begin_frame(picture);
    if (!drawing_choice_.card_draws()) update_frame_buffer();

    both_fields_ = picture.both_fields;
    const bool mixed_before = std::exchange(mixes_fields_, !drawing_choice_.card_draws() && !both_fields_);
    if (mixes_fields_ && !mixed_before) mixer_.restart(frame_);
}

void Video::end_frame() {
    if (!drawing_choice_.card_draws() && !polygons_.polygons.empty()) hand_over();
    const uint32_t drawn_field = std::exchange(field_, field_ ^ 1);
    scene_ = drawing_choice_.card_draws() ? card_scene(drawn_field) : own_picture(drawn_field);
}

std::shared_ptr<const BoardScene> Video::card_scene(uint32_t field) {
    if (!card_palette_) card_palette_ = std::make_shared<const std::vector<uint16_t>>(palette_);
    const auto scene = std::make_shared<Scene>();
    scene->polygons = std::exchange(polygons_, {});
    scene->roms = roms_;
    scene->palette = card_palette_;
    scene->field = field;
    scene->both_fields = both_fields_;
    scene->has_wide_models = std::ranges::any_of(scene->polygons.polygons, [this](const Polygon& polygon) {
        return std::ranges::binary_search(side_textures_, polygon.texel);
    });
    keep_for_board({scene, &scene->polygons}, field);
    return scene;
}

std::shared_ptr<const BoardScene> Video::own_picture(uint32_t newer_field) {
    const auto scene = std::make_shared<PixelScene>();
    scene->width = picture_columns;
    scene->height = picture_lines;
    painters_.finish([&](LineShare lines) {
        if (mixes_fields_) mixer_.compare(frame_, newer_field, lines);
        scan_out_.make_colours(frame_, lines);
    });
    scan_out_.end_frame();
    if (!mixes_fields_) {
        scene->pixels = scan_out_.colours();
        return scene;
    }
    scene->pixels.resize(scan_out_.colours().size());
    painters_.finish(
        [&](LineShare lines) { mixer_.mix(frame_, newer_field, lines, scan_out_.colours(), scene->pixels); });
    return scene;
}

// --- States

void Video::keep_for_board(std::shared_ptr<const PolygonList> polygons, uint32_t field) {
    constexpr size_t frames_of_a_picture = 2;  // a program may need two frames for a picture
    auto& kept = cards_polygons_[field];
    if (polygons->polygons.empty()) return;
    if (kept.size() == frames_of_a_picture) kept.erase(kept.begin());
    kept.push_back(std::move(polygons));
}

void Video::update_frame_buffer() {
    for (const uint32_t field : {0, 1}) {
        if (cards_polygons_[field].empty()) continue;
        for (auto& polygons : std::exchange(cards_polygons_[field], {}))
            painters_.draw(std::move(polygons), field);
        painters_.finish();
    }
}

bool Video::list_state(StateFile& state) {
    Unfinished unfinished{reader_.count(), field_};
    return state.part(frame_.pixels) && state.part(frame_.depths) && state.part(reader_.words()) &&
           state.part(unfinished);
}

void Video::state_loaded() {
    frame_.drawn.fill(true);
    mixer_.restart(frame_);
    mixes_fields_ = !both_fields_;
    cards_polygons_ = {};
    scene_ = own_picture(field_ ^ 1);
}

}  // namespace ivra::gaelco3d
