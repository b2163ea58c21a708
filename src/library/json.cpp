#include "library/json.h"

#include <algorithm>
#include <charconv>
#include <string>

namespace ivra {

namespace {

// Reads plain JSON several times as fast as jansson, which gets only the words that are out of the ordinary.
// Null for a text that is wrong or very deep.
class PlainJsonReader {
public:
    explicit PlainJsonReader(std::string_view text) : rest_(text) {}

    JsonOwner document() {
        JsonOwner root = next_is('{') ? object() : nullptr;
        skip_blanks();
        return rest_.empty() ? std::move(root) : nullptr;
    }

private:
    static constexpr int deepest = 32;

    JsonOwner value() {
        if (next_is('{')) return object();
        if (next_is('[')) return array();
        if (const auto text = plain_string()) {
            return JsonOwner(json_stringn_nocheck(text->data(), text->size()));
        }
        return word();
    }

    JsonOwner object() {
        JsonOwner object(json_object());
        const auto read_member = [&] {
            const auto key = plain_string();
            return key && next_is(':') &&
                   json_object_set_new_nocheck(object.get(), std::string(*key).c_str(), value().release()) ==
                       0;
        };
        return read_items('}', read_member) ? std::move(object) : nullptr;
    }

    JsonOwner array() {
        JsonOwner array(json_array());
        const auto read_element = [&] { return json_array_append_new(array.get(), value().release()) == 0; };
        return read_items(']', read_element) ? std::move(array) : nullptr;
    }

    template <class Reader>
    bool read_items(char end, Reader read) {
        if (next_is(end)) return true;
        if (++depth_ > deepest) return false;
        do {
            if (!read()) return false;
        } while (next_is(','));
        --depth_;
        return next_is(end);
    }

    // A string whose characters all stand for themselves. Any other is left where it is.
    std::optional<std::string_view> plain_string() {
        const auto is_plain = [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; };
        skip_blanks();
        if (!rest_.starts_with('"')) return {};
        size_t end = 1;
        while (end < rest_.size() && is_plain(rest_[end])) ++end;
        if (end == rest_.size() || rest_[end] != '"') return {};
        return take(end + 1).substr(1, end - 1);
    }

    // A number, true, false, null, or a string that is not plain.
    JsonOwner word() {
        const std::string_view text = take(rest_.starts_with('"') ? quoted_length() : bare_length());
        uint32_t number = 0;
        const char* const end = text.data() + text.size();
        const bool is_number = std::from_chars(text.data(), end, number).ptr == end;
        if (is_number && std::to_string(number) == text) return JsonOwner(json_integer(number));
        return JsonOwner(json_loadb(text.data(), text.size(), JSON_DECODE_ANY, nullptr));
    }

    size_t bare_length() const { return std::min(rest_.find_first_of(",]} \t\r\n"), rest_.size()); }

    size_t quoted_length() const {
        size_t end = 1;
        while (end < rest_.size() && rest_[end] != '"') end += rest_[end] == '\\' ? 2 : 1;
        return std::min(end + 1, rest_.size());
    }

    std::string_view take(size_t length) {
        const std::string_view taken = rest_.substr(0, length);
        rest_.remove_prefix(length);
        return taken;
    }

    void skip_blanks() {
        while (!rest_.empty() &&
               (rest_[0] == ' ' || rest_[0] == '\n' || rest_[0] == '\r' || rest_[0] == '\t')) {
            rest_.remove_prefix(1);
        }
    }

    bool next_is(char c) {
        skip_blanks();
        if (!rest_.starts_with(c)) return false;
        rest_.remove_prefix(1);
        return true;
    }

    std::string_view rest_;
    int depth_ = 0;
};

}  // namespace

JsonOwner parse_json(std::string_view text, json_error_t& error) {
    if (JsonOwner plain = PlainJsonReader(text).document()) return plain;
    return JsonOwner(json_loadb(text.data(), text.size(), 0, &error));
}

std::string_view json_text(const json_t* value) {
    if (!json_is_string(value)) return {};
    return {json_string_value(value), json_string_length(value)};
}

std::optional<std::vector<uint8_t>> hex_to_bytes(std::string_view text) {
    if (text.size() % 2 != 0) return {};
    std::vector<uint8_t> bytes(text.size() / 2);
    for (size_t i = 0; i < bytes.size(); ++i) {
        const char* pair = text.data() + 2 * i;
        if (std::from_chars(pair, pair + 2, bytes[i], 16).ptr != pair + 2) return {};
    }
    return bytes;
}

std::optional<uint32_t> json_hex_member(const json_t* value, size_t bytes) {
    const auto read = hex_to_bytes(json_text(value));
    if (!read || read->size() != bytes) return {};
    uint32_t number = 0;
    for (const uint8_t byte : *read) number = number << 8 | byte;
    return number;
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
    return value ? json_int(value, maximum) : otherwise;
}

bool json_texts_member(const json_t* object, const char* key, std::vector<std::string>& texts) {
    const json_t* list = json_object_get(object, key);
    texts.reserve(texts.size() + json_array_size(list));
    for (const json_t* text : JsonElements(list)) {
        if (json_text(text).empty()) return false;
        texts.emplace_back(json_text(text));
    }
    return !list || json_array_size(list) > 0;
}

}  // namespace ivra
