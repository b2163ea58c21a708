// The left side of the Display page. It shows what a setting does, usually with two pictures: one as on the
// cabinet, and one with the player's choice.
//
//     pane.show(DisplayTopic::Resolution, true);  // fades to the new topic
//     pane.draw(widgets, frame, {.chosen = choices.run().display, ...});
//
// The pictures are in data/menu/. To make them, run tools/make-menu-pictures.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "host/menu_kit/widgets.h"
#include "host/render/placement.h"
#include "options/run_options.h"

namespace ivra {

enum class DisplayTopic : uint8_t {
    Renderer,
    Resolution,
    Upscaling,
    Anisotropy,
    Screen,
    Vsync,
    Crt,
    Interlace,
    Edges,
    Widescreen
};

struct DisplayFacts {
    const DisplayOptions& chosen;
    std::string_view card, api;  // the graphics card and API in use
    WindowSize screen;           // the size of the player's screen; 0 × 0 if unknown
    WindowSize window;
    bool full_screen;
};

// The pictures in `data/menu/`, each read when it is first shown.
class MenuPictures {
public:
    // Null if there is no such picture.
    const std::shared_ptr<const MenuImage>& find(std::string_view name);

private:
    std::map<std::string, std::shared_ptr<const MenuImage>, std::less<>> pictures_;
};

class DisplayPane {
public:
    void show(DisplayTopic topic, bool fades);
    void draw(WidgetContext& widgets, const Box& frame, const DisplayFacts& facts);
    bool is_fading() const { return is_fading_; }

private:
    float way() const;  // how far the new topic has faded in, 0 to 1

    MenuPictures pictures_;
    DisplayTopic topic_ = DisplayTopic::Renderer, topic_before_ = topic_;
    uint64_t changed_ = 0;    // the time when the topic changed, in ns
    bool is_fading_ = false;  // whether the last frame was part of a fade
};

}  // namespace ivra
