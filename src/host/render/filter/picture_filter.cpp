#include "host/render/filter/picture_filter.h"

#include <cstdio>
#include <utility>

namespace ivra {

void PictureFilter::set_preset(const std::string& path) {
    if (path == preset_) return;
    preset_ = path;
    passes_.reset();
    if (path.empty()) return;
    std::optional<FilterPreset> preset = read_filter_preset(path);
    if (!preset) return;
    passes_ = FilterPasses::make(drawing_, plain_, std::move(*preset));
    is_logged_ = false;
}

void PictureFilter::show(const PictureInfo& picture, const Area& place, const WindowSize& window) {
    const bool is_seen = place.width > 0 && place.height > 0;  // some windows shrink to nothing
    if (is_seen && passes_) {
        if (passes_->show(picture, place, window)) return tell();
        passes_.reset();
    }
    plain_.show(picture, place, window);
}

// Logs that the preset works. Called after a frame, since some presets fail only when they first draw.
void PictureFilter::tell() {
    if (!std::exchange(is_logged_, true))
        std::printf("filter: '%s', %zu passes\n", preset_.c_str(), passes_->count());
}

}  // namespace ivra
