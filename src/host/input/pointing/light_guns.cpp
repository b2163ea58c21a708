/*
 * Recognises light guns by their names and supplies default bindings for them. A gun's kind
 * selects one row of the binding table, and the row's texts are parsed into bindings. A device
 * that is only the mouse of a gun's software gets the row for unknown guns instead, whatever its
 * kind. XGunner guns also have a number from 1 to 4, which becomes their start key.
 */
#include "host/input/pointing/light_guns.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "base/text.h"

namespace ivra {

namespace {

using Kind = LightGunKind;

// Recognises a kind of gun by its name. The first matching row decides.
struct KindRow {
    Kind kind;
    std::string_view name;             // a part of the gun's name, in lower case
    std::string_view model_name = {};  // a gun with exactly this model name matches, too
};
constexpr KindRow kinds[] = {
    {Kind::Sinden, "sinden"},          {Kind::XGunner, "xgunner"},
    {Kind::GunCon2, "guncon2"},        {Kind::GunCon2, "guncon 2", "vidpid:0b9a:016a"},
    {Kind::GunCon3, "guncon3"},        {Kind::GunCon3, "guncon 3", "vidpid:0b9a:0800"},
    {Kind::AeLightgun, "ae lightgun"}, {Kind::Aimtrak, "aimtrak"},
    {Kind::Aimtrak, "atrak"},
};

// Indexed by LightGunKind.
constexpr std::array<std::string_view, 11> binding_texts[] = {
    {"mouse:left", "mouse:right", "mouse:middle"},
    {"mouse:left", "joy:button1", "joy:button0"},
    {"mouse:left", "", "key:1", "key:5", "mouse:right", "mouse:middle", "", "key:Up", "key:Down", "key:Left",
     "key:Right"},
    {"mouse:left", "mouse:middle", "", "", "mouse:right"},
    {"mouse:left", "mouse:right", "key:1", "key:5", "mouse:middle", "", "", "key:Up", "key:Down", "key:Left",
     "key:Right"},
    {"mouse:left", "mouse:right", "mouse:middle", "key:1", "key:2", "key:3", "key:4", "key:Up", "key:Down"},
    {"mouse:left", "mouse:right", "", "key:5", "mouse:middle", "key:Q", "key:E", "key:D", "key:A", "key:W",
     "key:S"},
};

// Some guns appear as two devices: the gun itself, and a mouse. The gun's own software moves this mouse.
bool is_mouse_of_gun_software(std::string_view display_name) {
    constexpr std::string_view names[] = {"Sinden lightgun", "AE lightgun", "GunCon2-Gun", "GunCon3-Gun",
                                          "Aimtrak ATRAK"};
    // Cuts off the IDs, so "GunCon2-Gun [0B9A:016A]" is compared as "GunCon2-Gun". Without IDs,
    // rfind() returns npos and the whole name stays.
    const std::string_view name = display_name.substr(0, display_name.rfind(" ["));
    return std::ranges::count(names, name) != 0 || name.starts_with("XGunner P") ||
           name.ends_with(" calibrated");
}

}  // namespace

LightGunKind light_gun_kind(std::string_view display_name, std::string_view model_name) {
    const std::string name = lower_ascii(display_name);
    for (const KindRow& row : kinds) {
        // Only the display name is lowered. The model name must match exactly, with its hex digits
        // in lower case, as PointerDevice::model_name() writes them.
        if (name.find(row.name) != std::string::npos ||
            (!row.model_name.empty() && model_name == row.model_name))
            return row.kind;
    }
    return Kind::Other;
}

// The parameters are in the opposite order to those of light_gun_kind(). Both are string views, so
// the compiler accepts swapped arguments.
std::optional<uint16_t> xgunner_number(std::string_view model_name, std::string_view display_name) {
    uint32_t vendor = 0, product = 0;
    // If the model name contains IDs, they alone decide: "vidpid:1209:0003" gives 3, and another
    // vendor gives no number, whatever the display name says.
    if (std::sscanf(std::string(model_name).c_str(), "vidpid:%x:%x", &vendor, &product) == 2) {
        if (vendor != xgunner_vendor || product < 1 || product > 4) return {};
        return static_cast<uint16_t>(product);
    }
    for (const std::string_view start : {"XGUNNER-P", "XGunner P"}) {
        const size_t found = display_name.find(start);
        if (found == std::string_view::npos) continue;
        const std::string_view rest = display_name.substr(found + start.size());
        if (!rest.empty() && rest[0] >= '1' && rest[0] <= '4') return static_cast<uint16_t>(rest[0] - '0');
    }
    return {};
}

LightGunBindings light_gun_bindings(LightGunKind kind, std::string_view display_name,
                                    std::string_view model_name) {
    const bool is_mouse = is_mouse_of_gun_software(display_name);
    // The kind is used as an index, so a new LightGunKind needs a row at the same position.
    const auto& texts = binding_texts[static_cast<size_t>(is_mouse ? Kind::Other : kind)];
    LightGunBindings bindings;
    // Shorter rows are filled up with empty texts, so this sets all 11 bindings.
    std::ranges::transform(texts, bindings.begin(), parse_binding);
    if (kind == Kind::XGunner && !is_mouse) {
        constexpr size_t start_button = 2;
        // The table has no text for this button. Gun 3 gets "key:3", and a gun without a known
        // number gets "key:1".
        const uint16_t number = xgunner_number(model_name, display_name).value_or(1);
        bindings[start_button] = parse_binding("key:" + std::to_string(number));
    }
    return bindings;
}

}  // namespace ivra
