// The left side of the Display page: what a setting does to the picture, shown with pictures of games. Most
// topics set the cabinet's look beside what the player chose.
//
//     pane.show(DisplayTopic::Resolution);  // the row that is looked at; another topic fades in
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
    std::string_view card, api;  // that draw now
    WindowSize screen;           // of the player; nothing when the system does not tell
    WindowSize window;
    bool full_screen;
};

// Of `data/menu/`, each read when it is first shown.
class MenuPictures {
public:
    // Nothing when there is none of that name.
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
    float way() const;  // of the topic that comes, from 0 to 1

    MenuPictures pictures_;
    DisplayTopic topic_ = DisplayTopic::Renderer, topic_before_ = topic_;
    uint64_t changed_ = 0;    // ns
    bool is_fading_ = false;  // when it was last drawn
};

}  // namespace ivra
