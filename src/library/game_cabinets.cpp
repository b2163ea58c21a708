/*
 * Builds the list of a game's cabinets. A cabinet starts with the standard controls, applies its
 * own changes to them, and then reads its optional settings, which stay empty if the entry does
 * not have them. `game.controls` must already be complete and in the order of the entry's
 * "controls" list, because the two are matched by index. A cabinet joins `game.cabinets` only
 * after all its parts are read, and the first fault ends the whole list.
 */
#include <utility>

#include "library/game_entry.h"

namespace ivra {
namespace {

bool read_head(const json_t* entry, const Game& game, GameCabinet& cabinet, std::string& fault) {
    const json_t* controls = json_object_get(entry, "controls");
    const json_t* grounded = json_object_get(entry, "grounded");
    if (!name_and_id(entry, cabinet.name, cabinet.id, fault)) return false;
    // Cabinets are added one at a time, so this search finds the ids of the earlier cabinets in
    // the list. The second of two equal ids is the one that is refused.
    if (cabinet.id == "standard" || find_cabinet(game, cabinet.id))
        return wrong(fault, entry, "id", "a name that no other cabinet has; standard is the game itself");
    // `read_controls` counts the members of this object, so another type must be stopped here.
    // Without "controls", the cabinet gets the standard controls unchanged.
    if (controls && !json_is_object(controls))
        return wrong(fault, entry, "controls",
                     "changes by the controls' ids, as in {\"wheel\": {\"low\": \"right\"}}");
    if (!grounded) return true;
    auto switches = jvs_switches(grounded);
    if (!switches) return wrong(fault, entry, "grounded", "a list of switches, as in [\"1P PUSH3\"]");
    cabinet.grounded = std::move(*switches);
    return true;
}

// Copies the game's controls to a cabinet, with the cabinet's own changes. For example, `changes` can be
// {"wheel": {"low": "right"}}, which only replaces the member "low" of the control "wheel".
bool read_controls(const std::string& place, const json_t* game_entry, json_t* changes,
                   const std::vector<GameControl>& standard, GameCabinet& cabinet) {
    // Counts the changes that found their control. If `changes` has "wheel" and a misspelt "whel",
    // the count is 1 but the object has 2 members, and the cabinet is refused at the end.
    size_t changed = 0;
    for (size_t i = 0; i < standard.size(); ++i) {
        json_t* change = json_object_get(changes, standard[i].id.c_str());
        if (!change) {
            cabinet.controls.push_back(standard[i]);
            continue;
        }
        ++changed;
        // The copy keeps the game's own entry unchanged for the next cabinets. A shallow copy is
        // enough, as the update replaces whole members: a new "keys" list takes the place of the
        // old one and is not added to it.
        const JsonOwner control(json_copy(json_array_get(json_object_get(game_entry, "controls"), i)));
        const bool is_object = json_object_update(control.get(), change) == 0;
        std::string fault;
        // The merged entry goes through the same checks as a standard control. A change that is
        // valid alone can still fail here, such as a "span" for a control that already has a
        // "ball".
        auto read = control_entry(control.get(), fault);
        if (read && read->id != standard[i].id) fault = "a cabinet cannot change its \"id\"";
        if (!is_object) fault = "what changes is not an object, as {\"low\": \"right\"} is";
        // Both tests are needed: the two checks above can set a fault although the control itself
        // was read.
        if (!fault.empty() || !read) return refuse_part(place, "control " + std::to_string(i + 1), fault);
        cabinet.controls.push_back(std::move(*read));
    }
    return changed == json_object_size(changes) || refuse(place, "a control it changes is not in the list");
}

bool read_grounded_analog(const std::string& place, const json_t* list, GameCabinet& cabinet) {
    if (list && !json_is_array(list)) return refuse(place, "\"grounded_analog\" is not a list");
    for (const json_t* value : JsonElements(list)) {
        // The limit is 3 here, while `read_analog` accepts channels up to 7.
        const auto channel = json_int(value, 3);
        if (!channel) return refuse(place, "\"grounded_analog\" is not channels 0-3");
        cabinet.grounded_analog.push_back(static_cast<uint8_t>(*channel));
    }
    return true;
}

bool read_setting(const std::string& place, const json_t* entry, const char* key, uint32_t memory_bytes,
                  std::optional<SettingByte>& setting) {
    const json_t* object = json_object_get(entry, key);
    if (!object) return true;
    const auto byte = json_hex_member(json_object_get(object, "byte"), 2);
    const auto value = json_int(json_object_get(object, "value"), 0xFF);
    const auto standard = json_int(json_object_get(object, "standard"), 0xFF);
    // `memory_bytes` is the first index that is too high. With 0x10000, every index of two bytes
    // passes.
    if (!byte || *byte >= memory_bytes || !value || !standard)
        return refuse(place, "\"%s\" is not a byte, its value and the standard one", key);
    setting = {static_cast<uint16_t>(*byte), static_cast<uint8_t>(*value), static_cast<uint8_t>(*standard)};
    return true;
}

bool read_woofer(const Game& game, const json_t* entry, GameCabinet& cabinet) {
    // "woofer" is either the text "optional" or a flag. The text must be handled first, and it
    // also sets `woofer`, so an optional woofer counts as present.
    cabinet.woofer_optional = json_text(entry, "woofer") == "optional";
    if (!cabinet.woofer_optional) return read_flag(game, entry, "woofer", cabinet.woofer);
    cabinet.woofer = true;
    return true;
}

bool read_outputs(const std::string& place, const json_t* entry, GameCabinet& cabinet) {
    if (!json_object_get(entry, "outputs")) return true;
    // `emplace` creates the list before anything is read. Thus an empty "outputs" list differs
    // from a missing one, which leaves `cabinet.outputs` without a value.
    return read_list(place, entry, "outputs", "output", cabinet.outputs.emplace(), output_entry);
}

}  // namespace

// The pointer goes into `game.cabinets` and is no longer valid once that vector grows. The result
// is null for "standard" too, as that id is never in the list.
const GameCabinet* find_cabinet(const Game& game, std::string_view id) {
    for (const GameCabinet& cabinet : game.cabinets)
        if (cabinet.id == id) return &cabinet;
    return nullptr;
}

bool cabinets_entry(const json_t* entry, Game& game) {
    const json_t* list = json_object_get(entry, "cabinets");
    if (list && !json_is_array(list)) return refuse(place_of(game.name), "\"cabinets\" is not a list");
    for (const json_t* value : JsonElements(list)) {
        GameCabinet cabinet;
        std::string fault;
        // The id is not checked yet, so this error names the cabinet by its number in the list.
        // Later errors can use the id.
        if (!read_head(value, game, cabinet, fault))
            return refuse_part(place_of(game.name), "cabinet " + std::to_string(game.cabinets.size() + 1),
                               fault);
        const std::string place = place_of_cabinet(game.name, cabinet.id);
        if (!read_controls(place, entry, json_object_get(value, "controls"), game.controls, cabinet) ||
            !read_grounded_analog(place, json_object_get(value, "grounded_analog"), cabinet) ||
            !read_setting(place, value, "nand_setting", 0x10000, cabinet.nand_setting) ||
            !read_setting(place, value, "eeprom_setting", gaelco_eeprom_bytes, cabinet.eeprom_setting) ||
            !read_flag(game, value, "motion_platform", cabinet.motion_platform) ||
            !read_flag(game, value, "seated", cabinet.seated) ||
            !read_flag(game, value, "wheel_motor", cabinet.wheel_motor) ||
            !read_woofer(game, value, cabinet) || !read_outputs(place, value, cabinet))
            return false;
        game.cabinets.push_back(std::move(cabinet));
    }
    return true;
}

}  // namespace ivra
