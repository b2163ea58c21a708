// A folder for a test's files, which is deleted when the test ends.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

namespace ivra {

// Owns the folder. It cannot be copied, because the first copy to go would delete the files of the
// other.
class TemporaryFolder {
public:
    TemporaryFolder() : path_(testing::TempDir() + "ivra-test-XXXXXX") {
        // mkdtemp replaces the six X in place with a unique ending, so tests that run at once get
        // separate folders.
        if (!mkdtemp(path_.data())) std::abort();
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path_); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& path() const { return path_; }
    std::string operator/(std::string_view name) const { return path_ + "/" + std::string(name); }

    // Replaces an existing file. The stream is a temporary, so the file is closed before its path
    // is returned.
    std::string write(std::string_view name, std::string_view text) const {
        std::ofstream(*this / name, std::ios::binary) << text;
        return *this / name;
    }
    // Returns an empty text for a missing file as well as for an empty one.
    std::string read(std::string_view name) const {
        std::ostringstream text;
        text << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return text.str();
    }
    // Counts direct entries only, not what subfolders hold.
    size_t entries() const {
        const std::filesystem::directory_iterator all(path_);
        return static_cast<size_t>(std::distance(begin(all), end(all)));
    }

private:
    std::string path_;
};

}  // namespace ivra
