/*
 * Asks fontconfig for a font file for each language, and maps files into memory for reading.
 * find_fonts() loads one configuration for all languages. find_font() describes the wanted font,
 * takes the best match and rejects it if writes() says that it lacks the language.
 */
#include "platform/system_fonts.h"

#include <fcntl.h>
#include <fontconfig/fontconfig.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include <algorithm>

#include "platform/c_pointer.h"
#include "platform/descriptor.h"

namespace ivra {

namespace {

using Config = CPointer<FcConfig, FcConfigDestroy>;
using Pattern = CPointer<FcPattern, FcPatternDestroy>;

const FcChar8* fc_text(const char* text) {
    return reinterpret_cast<const FcChar8*>(text);
}

// True if the font has the language's letters. fontconfig always finds some font, even one without them.
bool writes(FcPattern& font, const char* language) {
    // Points into the font's pattern, so it must not be freed. A font for the same language in
    // another territory also passes, since only FcLangDifferentLang is refused.
    FcLangSet* languages = nullptr;
    return FcPatternGetLangSet(&font, FC_LANG, 0, &languages) == FcResultMatch &&
           FcLangSetHasLang(languages, fc_text(language)) != FcLangDifferentLang;
}

std::optional<SystemFont> find_font(FcConfig& config, const char* language) {
    const Pattern wanted(FcPatternCreate());
    FcPatternAddString(wanted.get(), FC_LANG, fc_text(language));
    FcPatternAddString(wanted.get(), FC_FAMILY, fc_text("sans-serif"));
    FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
    // FcFontMatch() needs both substitutions first: the configuration's rules, then defaults for
    // what is still unset.
    FcConfigSubstitute(&config, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result = FcResultNoMatch;
    const Pattern font(FcFontMatch(&config, wanted.get(), &result));
    FcChar8* file = nullptr;
    int number = 0;
    if (!font || !writes(*font, language) ||
        FcPatternGetString(font.get(), FC_FILE, 0, &file) != FcResultMatch)
        return {};
    // Without an index in the pattern, `number` stays 0. A value of 0x00020001 would give index 1.
    FcPatternGetInteger(font.get(), FC_INDEX, 0, &number);
    // The lower half is the font's index in the file. The upper half is the number of a variant.
    return SystemFont{reinterpret_cast<const char*>(file), static_cast<uint32_t>(number) & 0xFFFF};
}

}  // namespace

std::vector<SystemFont> find_fonts(std::span<const char* const> languages) {
    std::vector<SystemFont> fonts;
    const Config config(FcInitLoadConfigAndFonts());
    if (!config) return fonts;
    for (const char* const language : languages) {
        const std::optional<SystemFont> font = find_font(*config, language);
        if (font && std::ranges::find(fonts, *font) == fonts.end()) fonts.push_back(*font);
    }
    return fonts;
}

std::optional<MappedFile> MappedFile::open(const std::string& path) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat status {};
    // mmap() refuses a length of 0, so an empty file ends here.
    if (!file || ::fstat(file.number(), &status) != 0 || status.st_size <= 0) return {};
    const auto size = static_cast<size_t>(status.st_size);
    // The mapping stays valid after `file` is closed on return.
    void* const bytes = ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file.number(), 0);
    if (bytes == MAP_FAILED) return {};
    return MappedFile({static_cast<const uint8_t*>(bytes), size});
}

MappedFile::~MappedFile() {
    // A moved-from object has an empty span, so each mapping is released once.
    if (!bytes_.empty()) ::munmap(const_cast<uint8_t*>(bytes_.data()), bytes_.size());
}

}  // namespace ivra
