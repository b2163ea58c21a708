/*
 * Reads typed values from JSON and words the messages about wrong ones. The readers report a bad
 * value through an empty optional or false, and leave it to the caller to print the text from
 * json_fault().
 */
#include "library/json.h"

#include <charconv>
#include <cstdlib>

#include "platform/c_pointer.h"

namespace ivra {

std::string_view json_text(const json_t* value) {
    if (!json_is_string(value)) return {};
    return {json_string_value(value), json_string_length(value)};
}

std::optional<std::vector<uint8_t>> hex_to_bytes(std::string_view text) {
    if (text.size() % 2 != 0) return {};
    std::vector<uint8_t> bytes(text.size() / 2);
    for (size_t i = 0; i < bytes.size(); ++i) {
        const char* pair = text.data() + 2 * i;
        // Both characters must be used up: for "1g" the parser stops after the "1", so the text is
        // refused.
        if (std::from_chars(pair, pair + 2, bytes[i], 16).ptr != pair + 2) return {};
    }
    return bytes;
}

std::optional<uint32_t> json_hex_member(const json_t* value, size_t bytes) {
    const auto read = hex_to_bytes(json_text(value));
    // A value that is not a string gives zero bytes and fails here too.
    if (!read || read->size() != bytes) return {};
    uint32_t number = 0;
    // The first byte is the highest: "0012" gives 0x00, then 0x00 << 8 | 0x12 = 18.
    for (const uint8_t byte : *read) number = number << 8 | byte;
    return number;
}

std::string json_fault(const json_t* object, const char* key, std::string_view right) {
    constexpr size_t longest = 60;
    const json_t* value = json_object_get(object, key);
    // JSON_ENCODE_ANY is needed because Jansson otherwise writes only lists and objects. With pure
    // ASCII, the cut below cannot split a character.
    const CPointer<char, std::free> text(value ? json_dumps(value, JSON_ENCODE_ANY | JSON_ENSURE_ASCII)
                                               : nullptr);
    std::string is = text ? "is " + std::string(text.get()) : "is missing";
    if (is.size() > longest) is = is.substr(0, longest) + "...";
    return "\"" + std::string(key) + "\" " + is + "; it can be " + std::string(right);
}

std::string name_choices(std::span<const char* const> names) {
    std::string choices;
    for (size_t i = 0; i < names.size(); ++i) {
        if (*names[i] == '\0') continue;
        choices += choices.empty() ? "" : i + 1 == names.size() ? " or " : ", ";
        choices += names[i];
    }
    return choices;
}

std::optional<uint32_t> json_int(const json_t* value, uint32_t maximum) {
    if (!json_is_integer(value)) return {};
    const json_int_t number = json_integer_value(value);
    if (number < 0 || number > maximum) return {};
    return static_cast<uint32_t>(number);
}

std::optional<uint32_t> json_int_member(const json_t* object, const char* key, uint32_t otherwise,
                                        uint32_t maximum) {
    const json_t* value = json_object_get(object, key);
    // A present but wrong value gives an empty result, not `otherwise`, so mistakes are not hidden
    // by the default.
    return value ? json_int(value, maximum) : otherwise;
}

bool json_texts_member(const json_t* object, const char* key, std::vector<std::string>& texts) {
    const json_t* list = json_object_get(object, key);
    texts.reserve(texts.size() + json_array_size(list));
    for (const json_t* text : JsonElements(list)) {
        // Texts before the bad one stay in `texts`: ["a", ""] returns false but has added "a".
        if (json_text(text).empty()) return false;
        texts.emplace_back(json_text(text));
    }
    // A member that is not a list has size 0, so it fails like an empty list.
    return !list || json_array_size(list) > 0;
}

}  // namespace ivra
