#include "host/render/program_lists.h"

#include <filesystem>

#include "base/folders.h"

namespace ivra {

ProgramLists program_lists(const std::string& game) {
    const std::string name = "shaders/" + game + ".txt";
    ProgramLists lists{find_data(name), path_join(cache_dir(), name)};
    std::error_code ignored;
    if (!lists.user.empty())
        std::filesystem::create_directories(std::filesystem::path(lists.user).parent_path(), ignored);
    return lists;
}

}  // namespace ivra
