/*
 * Draws the sound page: a strip of games, a picture of the chosen game's cabinet, and rows for the
 * cabinet's sound and the computer's output. Each draw() first works out the game, its sound and
 * the routing from cabinet parts to speakers; the other drawing methods read these, so they depend
 * on that order. The picture and the speaker squares light each other up through `part_` and
 * `speaker_`, which carry what the pointer was on into the next frame.
 */
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/text.h"
#include "host/ui/pages/cabinet_picture.h"
#include "host/ui/pages/cabinet_sound.h"
#include "host/ui/pages/game_strip.h"
#include "host/ui/pages/page_columns.h"
#include "host/ui/pages/pages.h"
#include "host/ui/setting_rows.h"

namespace ivra {

namespace {

// Extra help text for a single game.
struct Remark {
    // `text` is inserted after "to +12 dB" in the level slider's help, directly before the closing
    // full stop. It therefore brings its own leading punctuation and ends without any.
    std::string_view game, text;
};
constexpr Remark remarks[] = {
    {"swracer",
     ". On the cabinet it only shakes the panel: you feel it but don't hear it, so Main is the default"},
    {"sgnascar", ", like the cabinet's REAR volume knob"},
    {"sgnascaro", ", like the cabinet's REAR volume knob"},
};
// Empty for a game without a remark, so the caller can append the result without a check.
std::string_view remark_on(const Game& game) {
    const auto remark = std::ranges::find(remarks, game.name, &Remark::game);
    return remark == std::end(remarks) ? "" : remark->text;
}

// Lets the help for Quad mention the fourth channel only where the routing has a part that is not
// wired.
bool has_unwired_channel(const SpeakerRouting& routing) {
    return std::ranges::count(routing.parts(), SoundPartKind::Unwired, &SoundPart::part) != 0;
}

class AudioPage : public MenuPage {
public:
    explicit AudioPage(MenuWorld& world) : world_(world), output_(world.choices, sound_section()) {}

    void draw(WidgetContext& widgets, const PageSteps& steps) override;
    std::string hint() const override;
    // Asks for frames while the strip moves, and also when the system's devices differ from those
    // drawn last. A device that is plugged in thus appears without any input from the player.
    bool needs_frame() override { return strip_.is_moving() || devices_ != audio_device_names(); }

private:
    void draw_picture(const WidgetContext& widgets, const Box& frame);
    void draw_cabinet_sound(WidgetContext& widgets);
    std::string mode_help() const;
    void draw_level(WidgetContext& widgets);
    void draw_output(WidgetContext& widgets);
    void draw_speakers(WidgetContext& widgets);

    MenuWorld& world_;
    GameStrip strip_{StripGames::All};
    // Holds the output settings in one section for all games, unlike `cabinet_`, which is rebuilt
    // for each game.
    SettingRows output_;
    std::optional<SettingRows> cabinet_;  // the sound settings of `cabinet_game_`
    std::string cabinet_game_;
    std::vector<std::string> devices_;  // the audio devices on the page

    // Valid for the frame that is being drawn.
    const Game* game_ = nullptr;
    CabinetSound sound_;
    std::optional<SpeakerRouting> routing_;

    std::optional<size_t> part_;      // the cabinet's part under the pointer in the last frame
    uint32_t speaker_ = 0;            // the player's speaker under the pointer in the last frame; 0 if none
    std::optional<size_t> new_part_;  // the cabinet's part under the pointer in this frame
};

void AudioPage::draw(WidgetContext& widgets, const PageSteps& steps) {
    strip_.draw(widgets, world_, steps);
    game_ = &world_.edited.game();
    // The rows belong to one game's section, so another game needs new ones. The exchange compares
    // the names and stores the new one in the same step.
    if (!cabinet_ || std::exchange(cabinet_game_, game_->name) != game_->name)
        cabinet_.emplace(world_.choices, game_sound_section(*game_));
    sound_ = cabinet_sound(world_, *game_, world_.edited.runs());
    // Reads the cutoff through `cabinet_`, which must already belong to this game. A cabinet
    // without the filter never counts as cut, whatever the setting says.
    const bool cuts_woofer = sound_.has_woofer_filter && cabinet_->value("woofer_cutoff") != "off";
    routing_.emplace(*game_, sound_.mode, cuts_woofer);
    // The drawing below uses `part_` as an index without a further check. With four parts, an old
    // index of 4 is dropped here, while 3 is kept.
    if (part_ && *part_ >= routing_->parts().size()) part_.reset();  // the part belonged to another cabinet

    const PageColumns columns(widgets);
    draw_picture(widgets, columns.frame());
    columns.begin_rows();
    if (sound_.has_choices()) draw_cabinet_sound(widgets);
    draw_output(widgets);
    columns.end_rows();
    // Taken over only now, so that the picture and the speaker squares in one frame both show the
    // same part.
    part_ = new_part_;
}

std::string AudioPage::hint() const {
    const std::string note = not_saved_note(world_.choices);
    return "Cabinet sound is set per game. Vibration is on the Input page." +
           (note.empty() ? "" : " " + note);
}

// --- The cabinet

void AudioPage::draw_picture(const WidgetContext& widgets, const Box& frame) {
    const ThemeColours& colours = widgets.colours;
    ImDrawList& list = window_list();
    const float size = ImGui::GetFontSize(), margin = widgets.scaled(8);
    const TextStyle spaced = {.spacing = 0.14f * size};
    const float top = frame.min.y + widgets.scaled(6), width = frame.size().x - 2 * margin;
    const float title_width =
        draw_text(list, {frame.min.x + margin, top}, colours.title, "THE CABINET", spaced);
    if (!game_->cabinets.empty()) {
        // A cabinet id that is not in the list is shown as "Standard".
        const auto chosen = std::ranges::find(game_->cabinets, game_->cabinet, &GameCabinet::id);
        const std::string kind = upper_ascii(chosen == game_->cabinets.end() ? "Standard" : chosen->name);
        const float kind_width = text_width(kind, spaced);
        // The cabinet's kind is left out if it would run into the title. With a width of 200, a
        // title of 110, a margin of 8 and a kind of 90, the sum is 208 and only the title remains.
        if (title_width + margin + kind_width <= width)
            draw_text(list, {frame.max.x - margin - kind_width, top}, colours.soft_text, kind, spaced);
    }

    const std::string text = part_ ? part_name(routing_->parts()[*part_]) : routing_->sentence();
    // Reserves at least three lines. The picture gets the room above, so it keeps its size when
    // the text changes between a part's name and the whole sentence, as long as both fit in three
    // lines.
    const float text_height = std::max(3 * size, wrapped_height(text, width));
    const float text_top = frame.max.y - margin - text_height;
    const Box room = {{frame.min.x + margin, top + size}, {frame.max.x - margin, text_top}};
    // Highlights what was under the pointer in the last frame and returns what is under it now.
    // `text` was already chosen from the old part, so the new one waits in `new_part_`.
    new_part_ = draw_cabinet(widgets, room, *routing_, game_->seated, part_, speaker_);
    draw_centred_text(list, {frame.min.x + margin, text_top}, part_ ? colours.text : colours.soft_text, text,
                      width);
}

// --- The cabinet's sound

std::string AudioPage::mode_help() const {
    // The first case that fits decides. The cabinet's wiring comes before the game's own channels,
    // because a channel that is not wired makes the differences between the modes irrelevant.
    if (!game_->cabinet_woofer)
        return "This cabinet has no woofer: only its two speakers are heard; the woofer's channel is not "
               "wired.";
    if (!sound_.plays_all)
        return "This cabinet does not wire the optional board: only the main board is heard.";
    if (game_->woofer) {
        const auto chosen = std::ranges::find(game_->cabinets, game_->cabinet, &GameCabinet::id);
        // An unknown cabinet id counts as a woofer that is not optional.
        const bool is_optional = chosen != game_->cabinets.end() && chosen->woofer_optional;
        return std::string(is_optional ? "This cabinet's woofer is optional. " : "") +
               "Main: without the woofer. Both: with its lows, mixed into your two speakers. Quad: with the "
               "woofer" +
               (has_unwired_channel(*routing_) ? " and the fourth channel" : "") +
               ", on a rear pair of speakers.";
    }
    if (sound_.level_label == "Panel shaker")
        return "Main: without the panel shaker's signal. Both: with it, mixed into your two speakers. Quad: "
               "with it, on a rear pair of speakers.";
    return std::string(
               "Main: without the seat speakers. Both: with them, mixed into your two speakers. "
               "Quad: with them, on a rear pair of speakers.") +
           (sound_.has_woofer_filter ? " The seat woofer's lows play through them." : "");
}

void AudioPage::draw_cabinet_sound(WidgetContext& widgets) {
    widgets.begin_panel("CABINET SOUND");
    if (sound_.has_modes) {
        const std::string help = mode_help();
        const RowText row = {.label = "Mode",
                             .help = help,
                             .override_note = sound_.waits_for_reset ? reset_to_apply : "",
                             .note = sound_.lock};
        // Without a lock, the row edits the saved setting. With one, it shows the mode in effect
        // instead, and the result of row_choice() is ignored, so nothing is saved.
        if (sound_.lock.empty()) {
            cabinet_->choice(widgets, "mode", row, {"Main", "Both", "Quad"});
        } else {
            // Must stay in the order of the labels below, since the position is used as the index:
            // Mix gives 1, which is "Both". A mode outside this list gives -1.
            constexpr SoundMode modes[] = {SoundMode::Main, SoundMode::Mix, SoundMode::Quad};
            const auto mode = std::ranges::find(modes, sound_.mode);
            auto shown = mode == std::end(modes) ? -1 : static_cast<int32_t>(mode - modes);
            widgets.row_choice(row, {"Main", "Both", "Quad"}, shown);
        }
        if (sound_.plays_all) draw_level(widgets);
    }
    // Does not depend on the modes, so the panel can also consist of this row alone.
    if (sound_.has_volume_dial)
        cabinet_->choice(widgets, "start_volume",
                         {.label = "Starting volume",
                          .help = "Smashing Drive keeps its own volume, silent on a new board. At each "
                                  "launch, Ivra holds VOLUME - then VOLUME + until the game reaches this "
                                  "level, as an operator would.",
                          .help_line = "each launch"},
                         {"0 (silent)", "25", "50", "75", "96 (max)"});
    widgets.end_panel();
}

void AudioPage::draw_level(WidgetContext& widgets) {
    // The level and the cutoff act on the sound mixed into the player's two speakers. Main leaves
    // that sound out and Quad sends it to the rear pair, so both rows are disabled there, with a
    // note that says why.
    const bool is_mixed = sound_.mode == SoundMode::Mix;
    const std::string_view note = is_mixed ? "" : "Both mode only";
    std::string help = "How loud the woofer is in your two speakers, from -60 to +12 dB.";
    if (!game_->woofer)
        help = std::string(sound_.level_label == "Panel shaker" ? "How loud the panel shaker's signal is"
                                                                : "How loud the seat speakers are") +
               " in your two speakers, from -60 to +12 dB" + std::string(remark_on(*game_)) + ".";
    // The setting's name comes from `sound_`, so this one slider edits whichever level the cabinet
    // has, under the matching label.
    cabinet_->slider(widgets, sound_.level_setting,
                     {.label = sound_.level_label, .help = help, .help_line = note, .disabled = !is_mixed},
                     decibels);
    if (!sound_.has_woofer_filter) return;
    const std::string_view cutoff_help =
        game_->woofer ? "Only the woofer's sounds below this frequency are mixed in, as the cabinet's woofer "
                        "plays only its lows. No manual gives the frequency: 120 Hz is a guess. Off: the "
                        "whole woofer channel, which carries much of the game's sound."
                      : "Only the seat woofer's sounds below this frequency play through the seat speakers, "
                        "as the cabinet's woofer plays only its lows. No manual gives the frequency: 120 Hz "
                        "is a guess. Off: the whole woofer channel. From the next start of the game.";
    // Choosing "Off" also reaches the picture: draw() reads this setting when it builds the
    // routing.
    cabinet_->choice(
        widgets, "woofer_cutoff",
        {.label = "Woofer cutoff", .help = cutoff_help, .help_line = note, .disabled = !is_mixed},
        {"80 Hz", "120 Hz", "160 Hz", "200 Hz", "Off"});
}

// --- The computer's own sound

void AudioPage::draw_output(WidgetContext& widgets) {
    const std::string_view lock = sound_lock(world_);
    widgets.begin_panel("AUDIO OUTPUT");
    // Kept in the member because needs_frame() compares it with the current devices.
    devices_ = audio_device_names();
    std::vector<std::string> choices = {"System default"};
    choices.insert(choices.end(), devices_.begin(), devices_.end());
    const std::string device = output_.value("device");
    // A saved device that is not connected is added to the list, so it stays visible and chosen.
    // Without this, the search below would end past the last entry and `chosen` would be out of
    // range.
    if (!device.empty() && std::ranges::count(devices_, device) == 0) choices.push_back(device);
    // Index 0 stands for the system default, which is saved as an empty string. The search starts
    // after it, so a device that happens to have the same name is still found as itself. With the
    // devices "A" and "B", a saved "B" gives 2.
    auto chosen =
        device.empty()
            ? 0
            : static_cast<int32_t>(std::find(choices.begin() + 1, choices.end(), device) - choices.begin());
    const std::string shown = choices[static_cast<size_t>(chosen)];
    if (widgets.row_long_list({.label = "Device", .note = lock}, shown, choices, chosen))
        output_.put("device", chosen == 0 ? "" : choices[static_cast<size_t>(chosen)]);

    draw_speakers(widgets);
    output_.slider(
        widgets, "volume",
        {.label = "Volume", .help = "Ivra's own volume, not the system's. 0 is silent.", .note = lock},
        percent);
    output_.choice(widgets, "background",
                   {.label = "Sound in the background",
                    .help = "Whether Ivra keeps its sound when another window is active.",
                    .note = lock},
                   {"Keep", "Mute"});
    widgets.end_panel();
}

void AudioPage::draw_speakers(WidgetContext& widgets) {
    const bool has_four = routing_->has_four_channels();
    const float side = widgets.scaled(18), gap = widgets.scaled(6);
    // The order sets the places in the grid, two to a row: the front pair comes first and the rear
    // pair below it.
    const std::vector<uint32_t> speakers =
        has_four
            ? std::vector<uint32_t>{FrontLeftSpeaker, FrontRightSpeaker, RearLeftSpeaker, RearRightSpeaker}
            : std::vector<uint32_t>{LeftSpeaker, RightSpeaker};
    const WidgetContext::Row row =
        widgets.begin_row({.label = "Your speakers",
                           .help = "Point at one: the parts of the cabinet you hear in it light up.",
                           .help_line = has_four ? "4 channels" : "stereo"},
                          {2 * side + gap, has_four ? 2 * side + gap : side}, false);
    // Speakers are bits in a mask. A part under the pointer lights every speaker that plays it;
    // otherwise, only the speaker under the pointer is lit.
    const uint32_t lit = part_ ? routing_->speakers(routing_->parts()[*part_]) : speaker_;
    const uint32_t heard = routing_->speakers();
    uint32_t pointed_at = 0;
    for (size_t i = 0; i < speakers.size(); ++i) {
        // With a side of 18 and a gap of 6, the fourth speaker (i = 3) is in column 1 and row 1,
        // 24 to the right and 24 down.
        const ImVec2 corner = {row.control.x + static_cast<float>(i % 2) * (side + gap),
                               row.control.y + static_cast<float>(i / 2) * (side + gap)};
        // The lit speakers are tested first, since a speaker can be both lit and heard.
        const SpeakerLook look = speakers[i] & lit     ? SpeakerLook::PointedAt
                                 : speakers[i] & heard ? SpeakerLook::Heard
                                                       : SpeakerLook::Silent;
        draw_speaker(widgets, {corner.x + side / 2, corner.y + side / 2}, side / 2 - widgets.scaled(2), false,
                     look);
        // The whole square reacts, not just the drawn speaker. The window must be hovered too, so
        // a list open on top of the page does not light up speakers behind it.
        if (ImGui::IsWindowHovered() &&
            ImGui::IsMouseHoveringRect(corner, {corner.x + side, corner.y + side}))
            pointed_at = speakers[i];
    }
    // Stored after the loop, so all squares of this frame use the same old value. It becomes 0
    // again once the pointer is on none of them.
    speaker_ = pointed_at;
    widgets.end_row(row);
}

}  // namespace

std::unique_ptr<MenuPage> make_audio_page(MenuWorld& world) {
    return std::make_unique<AudioPage>(world);
}

}  // namespace ivra
