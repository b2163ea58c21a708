// The left side of the Display page: what a setting does to the picture, shown with pictures of games. Most
// topics show the cabinet's look beside the player's choice.
//
//     pane.show(DisplayTopic::Resolution);  // the row of interest; another topic fades in
//     pane.draw(widgets, frame, {choices.run(), ...});
//
// The pictures are the files of data/menu/, which tools/make-menu-pictures makes.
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
    WindowSize screen;           // the player's screen; 0 × 0 if the system doesn't say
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
    uint64_t changed_ = 0;    // ns, when the topic changed
    bool is_fading_ = false;  // whether the last frame was part of a fade
};

}  // namespace ivra
