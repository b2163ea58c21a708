/*
 * Turns edits of a game's bindings into changed lines of that game's settings section. `table`
 * loads the controls and reloads them after the settings or the game have changed. An edit works
 * on a copy of this table and hands it to `keep`, which writes just the lines that differ, so the
 * cached table catches up at the next call of `table`. `clear_all` also stores the section's
 * earlier lines in `cleared_`, and `undo` writes them back.
 */
#include "host/ui/controls/binding_editor.h"

#include <algorithm>

namespace ivra {

namespace {

constexpr uint64_t undo_time = 5'000'000'000;  // ns
const BindingEditor::Kinds all_kinds = {Binding::Kind::Key, Binding::Kind::Pad, Binding::Kind::Mouse,
                                        Binding::Kind::Joystick};

// The value of `key` in a section of the settings. If several lines have this key, the last line counts.
std::optional<std::string> line_of(const SettingPairs& lines, std::string_view key) {
    const auto found = std::ranges::find(lines.rbegin(), lines.rend(), key, &SettingPairs::value_type::first);
    return found == lines.rend() ? std::nullopt : std::optional(found->second);
}

}  // namespace

const BindingTable& BindingEditor::table() {
    const Game& game = game_.game();
    // The version reveals changed settings, the name a switch to another game. A reload replaces
    // the entries, so don't hold references to them across an edit.
    if (version_ == choices_.version() && table_game_ == game.name) return table_;
    version_ = choices_.version();
    table_game_ = game.name;
    // Cleared before the name is checked, so that without a game the table is empty instead of
    // showing the last game's controls.
    table_.clear();
    if (!game.name.empty()) table_ = load_controls(game.controls, choices_.settings(), game.name);
    return table_;
}

// --- Edits

void BindingEditor::bind(const BindingPlace& place, const Binding& binding) {
    BindingTable changed = table();
    BindingList& list = changed[place.control].lists[place.list];
    // The part isn't compared: a new button of a joystick also replaces an axis of the same
    // joystick in this list.
    std::erase_if(list, [&](const Binding& old) {
        return old.kind == binding.kind && old.joystick == binding.joystick;
    });
    list.push_back(binding);
    keep(changed, {&place, 1});
}

void BindingEditor::set_default(const BindingPlace& place, const Kinds& kinds) {
    reset({place}, kinds, true);
}

void BindingEditor::clear(const BindingPlace& place, const Kinds& kinds) {
    reset({place}, kinds, false);
}

void BindingEditor::set_defaults(size_t player) {
    reset(places_of(player), all_kinds, true);
}

// The places of the player's controls, except for controls that the menu doesn't show.
std::vector<BindingPlace> BindingEditor::places_of(size_t player) {
    std::vector<BindingPlace> places;
    // The call in the condition also refreshes `table_`, which the body then reads directly.
    for (size_t i = 0; i < table().size(); ++i) {
        const GameControl& control = table_[i].control;
        const bool is_hidden = control.role == ControlRole::GunOffscreen ||
                               control.role == ControlRole::BoardTest ||
                               control.role == ControlRole::BoardService;
        if (control.player != player || is_hidden) continue;
        for (size_t list = 0; list < table_[i].lists.size(); ++list) places.push_back({i, list});
    }
    return places;
}

// Changes all places in one copy and keeps them with one call, so that even a whole player's reset
// reaches the settings as one change.
void BindingEditor::reset(const std::vector<BindingPlace>& places, const Kinds& kinds, bool take_defaults) {
    BindingTable changed = table();
    for (const auto& [control, list] : places) {
        BoundControl& bound = changed[control];
        bound.lists[list] = reset_bindings(bound.lists[list], bound.defaults[list], kinds, take_defaults);
    }
    keep(changed, places);
}

// Writes the bindings at these places into the settings. Returns false if the settings already contain them.
bool BindingEditor::keep(const BindingTable& changed, std::span<const BindingPlace> places) {
    const SettingPairs lines = choices_.settings().section(section());
    std::vector<SettingChange> changes;
    for (const auto& [control, list] : places) {
        const BoundControl& bound = changed[control];
        const auto [key, value] = binding_setting(bound, list, bound.lists[list]);
        // Several places can lead to the same line, which must be written just once. A line
        // missing from the section differs from any text, so it is written too.
        const bool is_told = std::ranges::count(changes, key, &SettingChange::key) != 0;
        if (!key.empty() && !is_told && line_of(lines, key) != value)
            changes.push_back({section(), key, value});
    }
    if (changes.empty()) return false;
    // `clear_all` stores its new snapshot after this call has returned, so this reset drops just
    // the older one.
    cleared_.reset();
    choices_.change(changes);
    return true;
}

// --- Clearing

void BindingEditor::clear_all(size_t player, uint64_t now) {
    ClearedBindings before = {game_.game().name, player, choices_.settings().section(section()), now};
    const std::vector<BindingPlace> places = places_of(player);
    BindingTable changed = table();
    for (const auto& [control, list] : places) changed[control].lists[list].clear();
    // If there was nothing left to clear, the older snapshot must stay: `before` would only bring
    // back the cleared state.
    if (keep(changed, places))
        cleared_ = std::move(before);
    else if (cleared_ && cleared_->game == before.game && cleared_->player == player)
        cleared_->offered_from = now;  // shows "Undo" for a few more seconds
}

bool BindingEditor::can_undo(uint64_t now) const {
    return cleared_ && now < cleared_->offered_from + undo_time;
}

void BindingEditor::undo() {
    if (!cleared_) return;
    const std::string section = "controls." + cleared_->game;
    std::vector<SettingChange> changes;
    // Goes through the current lines as well as the old ones, to reach keys that were added since.
    // If A and B exist now and B and C existed before, A gets no value, and B and C get their old
    // values.
    for (const SettingPairs& lines : {choices_.settings().section(section), cleared_->lines}) {
        for (const auto& [key, value] : lines) {
            if (std::ranges::count(changes, key, &SettingChange::key) == 0)
                changes.push_back({section, key, line_of(cleared_->lines, key)});
        }
    }
    cleared_.reset();
    choices_.change(changes);
}

}  // namespace ivra
