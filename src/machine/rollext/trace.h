// A text file that records what a part of the board received.
#pragma once

#include <cstdio>
#include <string>

#include "platform/c_pointer.h"

namespace ivra::rollext {

class Trace {
public:
    // Records nothing if `path` is empty. If the file cannot be written, prints an error line that names
    // `part`.
    Trace(const std::string& path, const char* part) {
        if (path.empty()) return;
        file_.reset(std::fopen(path.c_str(), "w"));
        if (!file_) std::fprintf(stderr, "ERROR: %s: cannot write '%s'\n", part, path.c_str());
    }

    explicit operator bool() const { return file_ != nullptr; }
    template <class... Values>
    void print(const char* format, Values... values) const {
        if (file_) std::fprintf(file_.get(), format, values...);
    }

private:
    CPointer<std::FILE, std::fclose> file_;
};

}  // namespace ivra::rollext
