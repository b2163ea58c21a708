/*
 * Returns a program's compiled shaders, from a file in the store's folder if one was kept for the
 * same texts, and otherwise from the compiler. For saving, the slots and all stages are flattened
 * into one list of 32-bit words, and a checksum of them goes into the file's format field. A file
 * that fails the checksum or has the wrong length counts as absent, so the shaders are compiled
 * and written again.
 */
#include "host/vk/shader_store.h"

#include <algorithm>
#include <optional>

#include "base/bytes.h"
#include "base/checksum.h"
#include "base/folders.h"
#include "host/render/program_file.h"

namespace ivra::vk {

namespace {

// Packs the slots, then all stages. Each stage begins with its number of words.
std::vector<uint32_t> pack(const Shaders& shaders) {
    const Shaders::Slots& slots = shaders.slots;
    std::vector<uint32_t> words = {slots.textures, slots.blocks, slots.storages, slots.images, slots.targets};
    for (const std::vector<uint32_t>& stage : shaders.stages) {
        words.push_back(static_cast<uint32_t>(stage.size()));
        words.insert(words.end(), stage.begin(), stage.end());
    }
    return words;
}

// Empty if the packed data is damaged. Drivers would not notice the damage.
std::optional<Shaders> unpack(const ProgramBinary& binary) {
    if (crc32c(binary.bytes) != binary.format) return {};  // ShaderStore saves a checksum as the format
    size_t at = 0;
    // Past the end this returns 0 but still moves `at` forward, so the length test at the end
    // fails instead of a read going out of bounds.
    const auto next = [&] {
        at += sizeof(uint32_t);
        return at <= binary.bytes.size() ? load_le<uint32_t>(&binary.bytes[at - sizeof(uint32_t)]) : 0;
    };
    Shaders shaders;
    Shaders::Slots& slots = shaders.slots;
    for (uint32_t* const part :
         {&slots.textures, &slots.blocks, &slots.storages, &slots.images, &slots.targets})
        *part = next();
    for (std::vector<uint32_t>& stage : shaders.stages) {
        // A stage cannot have more words than the whole file, so a wrong count cannot ask for a
        // huge allocation.
        stage.resize(std::min<size_t>(next(), binary.bytes.size() / sizeof(uint32_t)));
        std::ranges::generate(stage, next);
    }
    // Words left over are refused just like missing ones.
    return at == binary.bytes.size() ? std::optional(std::move(shaders)) : std::nullopt;
}

}  // namespace

Shaders ShaderStore::shaders(const std::string& name, const StageTexts& texts) {
    const std::string path = path_join(folder_, name + ".spv");
    const std::string joined = texts.vertex + texts.geometry;
    // The compiler's name takes one of the three texts, so the vertex and geometry texts share
    // another.
    const ProgramTexts all = {compiler_name(), joined, texts.fragment};
    const std::optional<ProgramBinary> kept = path.empty() ? std::nullopt : read_program_file(path, all);
    if (std::optional<Shaders> shaders = kept ? unpack(*kept) : std::nullopt) {
        ++from_cache_;
        return std::move(*shaders);
    }
    ++compiled_;
    Shaders shaders = compile_shaders(texts);
    // pack() does not store an objection, so shaders that have one are not saved and are compiled
    // again on the next request.
    if (!path.empty() && shaders.objection.empty()) {
        const std::vector<uint32_t> words = pack(shaders);
        write_program_file(path, all, crc32c(bytes_of(words)), bytes_of(words));
    }
    return shaders;
}

}  // namespace ivra::vk
