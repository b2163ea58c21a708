#include "host/ui/library/games.h"

#include <algorithm>
#include <utility>

#include "base/folders.h"
#include "base/text.h"
#include "host/render/image.h"
#include "library/artwork.h"
#include "library/rom_sections.h"

namespace ivra {

namespace {

constexpr uint32_t largest_file = 16384, largest_shown = 1280;  // pixels a side

std::shared_ptr<const MenuImage> title_picture(const std::string& folder, const LibraryGame& game) {
    for (const auto& [place, kind] :
         {std::pair{folder, "logo"}, {folder, "title"}, {own_data("artwork"), "title"}}) {
        const std::string file = find_artwork(place, game.name, kind, game.parent);
        if (file.empty()) continue;
        auto image = read_png(file, largest_file, "library");
        while (image && std::max(image->width, image->height) > largest_shown) image = half_size(*image);
        if (image) return std::make_shared<const MenuImage>(MenuImage{std::move(*image), Filter::Trilinear});
    }
    return {};
}

std::string chip_line(const ChipEntry& chip) {
    return format_text("%s (%llu bytes)", chip.name.c_str(), static_cast<unsigned long long>(chip.size));
}

}  // namespace

LibraryGames::LibraryGames(const GameList& list, LibraryFolders folders)
    : list_(list), folders_(std::move(folders)) {
    for (const GameList::Row& row : list.rows())
        games_.push_back({row.name, row.title, row.mach, row.parent, {}, {}});
    std::ranges::stable_sort(games_, {}, [](const LibraryGame& game) { return name_fold(game.title); });
    thread_ = std::thread([this, games = games_] { look(games); });
}

LibraryGames::~LibraryGames() {
    stops_ = true;
    thread_.join();
}

void LibraryGames::look(const std::vector<LibraryGame>& games) {
    RomFinder finder(folders_.roms, folders_.bios);
    for (size_t i = 0; i < games.size() && !stops_; ++i) {
        News news = {i, {}, {}};
        for (const ChipEntry& chip : game_missing_chips(list_, finder, games[i].name))
            news.missing.push_back(chip_line(chip));
        news.picture = title_picture(folders_.artwork, games[i]);
        const std::lock_guard hold(lock_);
        news_.push_back(std::move(news));
    }
}

bool LibraryGames::take_news() {
    std::vector<News> news;
    {
        const std::lock_guard hold(lock_);
        news.swap(news_);
    }
    for (News& found : news) {
        games_[found.game].missing = std::move(found.missing);
        games_[found.game].picture = std::move(found.picture);
    }
    return !news.empty();
}

std::vector<const LibraryGame*> LibraryGames::shown(const LibrarySettings& settings) const {
    std::vector<const LibraryGame*> shown;
    for (const LibraryGame& game : games_) {
        const bool is_missing = game.missing && !game.missing->empty();
        const bool is_hidden =
            (settings.owned_only && is_missing) || (!settings.variants && !game.parent.empty()) ||
            (!settings.systems.empty() && !std::ranges::count(settings.systems, game.system));
        if (!is_hidden) shown.push_back(&game);
    }
    return shown;
}

}  // namespace ivra
