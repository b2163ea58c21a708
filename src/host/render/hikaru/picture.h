// The Hikaru's finished picture, frame by frame. The board keeps two older pictures, which the game can mix
// into a new picture. For example, the display list of frame 10 goes through these steps:
//
//     Frame 10: The list is drawn. A kept picture can be mixed into the result.
//     Frame 11: The result replaces a kept picture. Then the next list is drawn.
//     Frame 12: The result is shown, together with two layers of plain pixels.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/hikaru/composer.h"
#include "host/render/hikaru/debug_keys.h"
#include "host/render/hikaru/layers.h"
#include "host/render/hikaru/list_pictures.h"
#include "host/render/hikaru/picture_options.h"
#include "host/render/hikaru/scene/renderer.h"
#include "host/render/hikaru/scene/texture_cache.h"
#include "host/render/hikaru/stage_times.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class Picture : public BoardPicture {
public:
    explicit Picture(PictureOptions options = {});

    void take(std::shared_ptr<const BoardScene> scene) override;
    std::string note() const override;
    bool is_traced() const override { return switches_.scene.trace; }
    void prepare(Drawing& drawing, const Progress& progress) override;
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override;
    void placed() override { card_->times.mark(Stage::HandedOver); }
    void shown() override { card_->times.end_frame(); }
    void release(Drawing& drawing) override;
    std::unique_ptr<ScreenPictures> pictures(Drawing& drawing) override;
    void restore(Drawing& drawing, const PictureSettings& settings, const ScreenPictures* pictures) override;

private:
    // A display list and its picture. One frame later, the graphics card reports how many translucent
    // fragments the list had. If there was no room for all of them, the list is drawn again.
    struct DrawnList {
        uint32_t number = 0;  // the picture's number in ListPictures
        KeepRule rule;
        DrawnScene scene;
    };
    struct Card {  // everything that is on the graphics card
        Card(Drawing& drawing, bool with_times);

        StageTimes times;
        SceneRenderer scenes;
        TextureCache textures;
        ListPictures pictures;
        Layers layers;
        Composer composer;
    };

    void apply(const PictureSettings& settings);

    // --- Display lists
    void next_frame(const Scene& scene);
    void draw_list(const Scene& scene);
    void draw_again(DrawnList& drawn);
    HostTexture scene_picture(const DrawnList& drawn);  // the picture that the list's scene is drawn into
    void mix(const DrawnList& drawn);
    void keep(const DrawnList& drawn);
    void finish(DrawnList& drawn);
    void finish_newest();

    PictureInfo compose(const Scene& scene);

    const PictureOptions options_;
    DebugKeys keys_;
    PictureSwitches switches_;
    std::vector<std::shared_ptr<const Scene>> taken_;
    std::shared_ptr<const Scene> shown_scene_;

    std::optional<Card> card_;
    std::array<DrawnList, ListPictures::lists> lists_;
    DrawnList* newest_ = nullptr;  // null if the newest list will not be drawn again
    uint32_t lists_drawn_ = 0;
    uint32_t shown_ = 2;
    std::optional<uint32_t> next_shown_;
};

}  // namespace ivra::hikaru
