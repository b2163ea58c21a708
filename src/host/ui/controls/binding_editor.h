// Reads and changes any game's bindings. It draws nothing.
//
//     BindingEditor editor(world.edited, world.choices, world.cleared);
//     ...
//     const BoundControl& bound = editor.table()[place.control];
//     editor.bind(place, binding);  // applies at once, and is written at once
//     editor.clear_all(player);
//     if (editor.can_undo(now)) editor.undo();
//
// BindingCapture asks the player for a binding, and ControlTest shows what is held right now.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/ui/edited_game.h"
#include "options/bound_controls.h"
#include "options/choices.h"

namespace ivra {

// Identifies a list of bindings. A control can have several lists, for example for left and right. The menu
// shows each list as a row.
struct BindingPlace {
    size_t control = 0;  // index in the table
    size_t list = MainList;
    bool operator==(const BindingPlace&) const = default;
};

// A player's bindings before "Clear all".
struct ClearedBindings {
    std::string game;
    size_t player = 0;
    SettingPairs lines;         // all lines of the game's section
    uint64_t offered_from = 0;  // ns
};

class BindingEditor {
public:
    // `cleared` outlives the editor, so that another editor can still undo "Clear all".
    BindingEditor(EditedGame& game, Choices& choices, std::optional<ClearedBindings>& cleared)
        : game_(game), choices_(choices), cleared_(cleared) {}

    // The controls of the edited game with their current bindings. Empty if there is no game.
    const BindingTable& table();

    // --- Edits, which are saved at once. After any edit, "Clear all" can no longer be undone.

    // Adds the binding to the list, and removes the old binding of the same kind. Bindings for other
    // joysticks stay.
    void bind(const BindingPlace& place, const Binding& binding);
    using Kinds = std::vector<Binding::Kind>;
    void set_default(const BindingPlace& place, const Kinds& kinds);  // only bindings of these kinds
    void clear(const BindingPlace& place, const Kinds& kinds);
    void set_defaults(size_t player);

    // --- Clears all of a player's bindings, which can be undone for a few seconds. `now` in ns.
    void clear_all(size_t player, uint64_t now);
    bool can_undo(uint64_t now) const;
    void undo();

private:
    std::string section() { return "controls." + game_.game().name; }
    std::vector<BindingPlace> places_of(size_t player);
    void reset(const std::vector<BindingPlace>& places, const Kinds& kinds, bool take_defaults);
    bool keep(const BindingTable& changed, std::span<const BindingPlace> places);

    EditedGame& game_;
    Choices& choices_;
    std::optional<ClearedBindings>& cleared_;

    BindingTable table_;
    std::string table_game_;
    uint32_t version_ = 0;  // Choices::version() when the table was read
};

}  // namespace ivra
