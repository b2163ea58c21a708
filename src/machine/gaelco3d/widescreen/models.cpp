#include "machine/gaelco3d/widescreen/models.h"

#include <algorithm>
#include <cmath>

#include "machine/chips/tms32031/float_format.h"

namespace ivra::gaelco3d {

namespace {

struct PolygonFormat {
    size_t colour_words;
    size_t texture;  // the index of the texture among these words
};
constexpr PolygonFormat format_of(ModelLayout layout) {
    switch (layout) {
        case ModelLayout::References: return {8, 0};
        case ModelLayout::Numbers: return {11, 2};
        default: return {7, 1};
    }
}
constexpr size_t most_corners = 8, packed_corners = 5;

// The address of the current model's vertices in the TMS32031's RAM, and the size of each vertex.
constexpr uint32_t vertex_place = 0x809803, vertex_words = 6;

// Reads words from the ROM. After the end of the ROM, all words are 0.
class Reader {
public:
    Reader(std::span<const uint32_t> rom, size_t place) : rom_(rom), place_(place) {}

    uint32_t word() { return place_ < rom_.size() ? rom_[place_++] : 0; }
    std::vector<uint32_t> words(size_t count) {
        std::vector<uint32_t> read(count);
        for (uint32_t& value : read) value = word();
        return read;
    }
    // Returns `count` half words. Reads whole words, and takes the upper half of each word first.
    std::vector<uint16_t> halves(size_t count) {
        std::vector<uint16_t> read;
        while (read.size() < count) {
            const uint32_t both = word();
            read.insert(read.end(), {static_cast<uint16_t>(both >> 16), static_cast<uint16_t>(both)});
        }
        read.resize(count);
        return read;
    }

private:
    std::span<const uint32_t> rom_;
    size_t place_;
};

void put(std::vector<uint32_t>& words, const std::vector<uint32_t>& more) {
    words.insert(words.end(), more.begin(), more.end());
}
void put_halves(std::vector<uint32_t>& words, std::vector<uint16_t> halves) {
    halves.resize((halves.size() + 1) / 2 * 2);
    for (size_t i = 0; i < halves.size(); i += 2) words.push_back(uint32_t{halves[i]} << 16 | halves[i + 1]);
}

// --- Vertices

std::vector<Model::Vertex> read_vertices(Reader& from, size_t count, ModelLayout layout) {
    std::vector<float> numbers;
    if (layout == ModelLayout::Packed) {
        for (const uint16_t half : from.halves(3 * count)) numbers.push_back(static_cast<int16_t>(half));
    } else {
        for (const uint32_t word : from.words(3 * count)) numbers.push_back(tms_to_ieee(word));
    }
    std::vector<Model::Vertex> vertices(count);
    for (size_t i = 0; i < count; ++i) vertices[i] = {numbers[3 * i], numbers[3 * i + 1], numbers[3 * i + 2]};
    return vertices;
}

void write_vertices(std::vector<uint32_t>& words, const std::vector<Model::Vertex>& vertices,
                    ModelLayout layout) {
    std::vector<uint16_t> halves;
    for (const Model::Vertex& vertex : vertices) {
        for (const float number : {vertex.x, vertex.y, vertex.z}) {
            if (layout == ModelLayout::Packed)
                halves.push_back(static_cast<uint16_t>(static_cast<int32_t>(number)));
            else
                words.push_back(ieee_to_tms(number));
        }
    }
    put_halves(words, std::move(halves));
}

// --- Polygons

Model::Polygon read_polygon(Reader& from, ModelLayout layout) {
    Model::Polygon polygon{};
    if (layout == ModelLayout::Packed) {
        const auto halves = from.halves(1 + packed_corners);
        polygon.header = halves[0];
        const size_t corners = polygon.header < packed_corners ? polygon.header + 1 : 0;
        polygon.corners.assign(&halves[1], &halves[1] + corners);
    } else {
        polygon.header = from.word();
        const size_t corners = polygon.header % most_corners + (layout == ModelLayout::Numbers ? 1 : 0);
        polygon.corners = from.words(corners);
        if (layout == ModelLayout::References)
            for (uint32_t& corner : polygon.corners) corner = (corner - vertex_place) / vertex_words;
    }
    polygon.colours = from.words(format_of(layout).colour_words);
    return polygon;
}

void write_polygon(std::vector<uint32_t>& words, const Model::Polygon& polygon, ModelLayout layout) {
    if (layout == ModelLayout::Packed) {
        std::vector<uint16_t> halves = {static_cast<uint16_t>(polygon.header)};
        halves.insert(halves.end(), polygon.corners.begin(), polygon.corners.end());
        halves.resize(1 + packed_corners);
        put_halves(words, std::move(halves));
    } else {
        words.push_back(polygon.header);
        for (const uint32_t corner : polygon.corners)
            words.push_back(layout == ModelLayout::References ? vertex_place + vertex_words * corner
                                                              : corner);
    }
    put(words, polygon.colours);
}

}  // namespace

std::optional<Model> read_model(std::span<const uint32_t> rom, size_t place, ModelLayout layout) {
    Reader from(rom, place);
    Model model;
    uint32_t vertices = from.word(), polygons = 0;
    if (layout == ModelLayout::Packed) {
        polygons = vertices & 0xFFFF;
        vertices >>= 16;
    } else {
        polygons = from.word();
        model.flags = vertices & 0xFFFF0000;
        vertices &= 0xFFFF;
    }
    if (vertices > Model::most_vertices || polygons > Model::most_polygons) return {};
    model.vertices = read_vertices(from, vertices, layout);
    for (uint32_t i = 0; i < polygons; ++i) model.polygons.push_back(read_polygon(from, layout));

    const bool is_whole = std::ranges::all_of(model.polygons, [&](const Model::Polygon& polygon) {
        return (layout != ModelLayout::Numbers || polygon.header < most_corners) &&
               std::ranges::all_of(polygon.corners, [&](uint32_t corner) { return corner < vertices; });
    });
    const std::vector<uint32_t> written = write_model(model, layout);
    if (!is_whole || written != Reader(rom, place).words(written.size())) return {};
    return model;
}

std::vector<uint32_t> write_model(const Model& model, ModelLayout layout) {
    const auto vertices = static_cast<uint32_t>(model.vertices.size());
    const auto polygons = static_cast<uint32_t>(model.polygons.size());
    std::vector<uint32_t> words;
    if (layout == ModelLayout::Packed)
        words = {vertices << 16 | polygons};
    else
        words = {model.flags | vertices, polygons};
    write_vertices(words, model.vertices, layout);
    for (const Model::Polygon& polygon : model.polygons) write_polygon(words, polygon, layout);
    return words;
}

uint32_t texture_of(const Model::Polygon& polygon, ModelLayout layout) {
    return polygon.colours[format_of(layout).texture];
}

// --- Longer strips

uint32_t Model::number_of(const Vertex& vertex) {
    const auto found = std::ranges::find(vertices, vertex);
    const auto number = static_cast<uint32_t>(found - vertices.begin());
    if (found == vertices.end()) vertices.push_back(vertex);
    return number;
}

// The strip is cyclic. So the new tile at its left end is a copy of the last tile, and the new tile at its
// right end is a copy of the first tile.
bool Model::add_tiles(float strip_width, float tile_width) {
    if (vertices.empty()) return false;
    const auto [least, greatest] = std::ranges::minmax(vertices, {}, &Vertex::x);
    const struct {
        float left, shift;
    } ends[] = {{least.x + strip_width - tile_width, -strip_width}, {greatest.x - strip_width, strip_width}};

    const std::vector<Polygon> strip = polygons;
    for (const auto& [left, shift] : ends) {
        for (const Polygon& polygon : strip) {
            if (polygon.corners.empty()) continue;
            const auto x_of = [this](uint32_t corner) { return vertices[corner].x; };
            const auto [first, last] = std::ranges::minmax(polygon.corners, {}, x_of);
            if (x_of(first) != left || x_of(last) != left + tile_width) continue;
            Polygon copy = polygon;
            for (uint32_t& corner : copy.corners) {
                Vertex vertex = vertices[corner];
                vertex.x += shift;
                corner = number_of(vertex);
            }
            polygons.push_back(std::move(copy));
        }
    }
    return polygons.size() != strip.size();
}

}  // namespace ivra::gaelco3d
