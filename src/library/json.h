// Functions that read values from the games list.
#pragma once

#include <jansson.h>

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct JsonRelease {
    void operator()(json_t* value) const { json_decref(value); }
};
using JsonOwner = std::unique_ptr<json_t, JsonRelease>;

// The elements of a JSON list, for range-based loops. There are none if `list` is null or not a list.
class JsonElements {
public:
    explicit JsonElements(const json_t* list) : list_(list) {}

    struct Iterator {
        const json_t* list;
        size_t index;
        json_t* operator*() const { return json_array_get(list, index); }
        Iterator& operator++() { return ++index, *this; }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {list_, 0}; }
    Iterator end() const { return {list_, json_array_size(list_)}; }

private:
    const json_t* list_;
};

// The text of a string, valid as long as `value` exists. Empty for any other kind of value.
std::string_view json_text(const json_t* value);
inline std::string_view json_text(const json_t* object, const char* key) {
    return json_text(json_object_get(object, key));
}

// Converts a text such as "0012abcd" to bytes. Empty if the text is not hexadecimal, or has an odd number of
// digits.
std::optional<std::vector<uint8_t>> hex_to_bytes(std::string_view text);

// Reads a number from a hexadecimal text, for example 0x12 from "0012". The text must have two digits for
// each byte. `bytes` can be 1 to 4.
std::optional<uint32_t> json_hex_member(const json_t* value, size_t bytes);

// Returns the message for a wrong or missing value. `right` names the valid values, for example "2 or 4":
//
//     "eprom_mb" is 3; it can be 2 or 4
std::string json_fault(const json_t* object, const char* key, std::string_view right);

// Joins the names that can be chosen: "left, right or up". Leaves out empty names.
std::string name_choices(std::span<const char* const> names);

// Reads an integer. Empty if `value` is not an integer from 0 to `maximum`.
std::optional<uint32_t> json_int(const json_t* value, uint32_t maximum);

// Reads an integer member like json_int(). Returns `otherwise` if the key is missing.
std::optional<uint32_t> json_int_member(const json_t* object, const char* key, uint32_t otherwise,
                                        uint32_t maximum);

// Reads a member into a bool or an optional bool. Changes nothing if the key is missing. Returns false if the
// value is neither true nor false.
template <class Bool>
bool json_bool_member(const json_t* object, const char* key, Bool& flag) {
    const json_t* value = json_object_get(object, key);
    if (value && !json_is_boolean(value)) return false;
    if (value) flag = json_is_true(value);
    return true;
}

// Adds a member's texts to `texts`, if the key exists. Returns false if the member is not a list of texts, or
// if the list or one of its texts is empty.
bool json_texts_member(const json_t* object, const char* key, std::vector<std::string>& texts);

// The enumerator with that name. An enumerator whose name is empty cannot be chosen.
template <class Enum, size_t Count>
std::optional<Enum> json_choice(const json_t* value, const std::array<const char*, Count>& names) {
    const std::string_view text = json_text(value);
    for (size_t i = 0; i < Count && !text.empty(); ++i)
        if (text == names[i]) return static_cast<Enum>(i);
    return {};
}

}  // namespace ivra
