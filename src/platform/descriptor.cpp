#include "platform/descriptor.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace ivra {

Descriptor::Descriptor(int number) : number_(number) {
    if (number < 0 || number > standard_error) return;
    number_ = ::fcntl(number, F_DUPFD_CLOEXEC, standard_error + 1);
    ::close(number);
}

Descriptor::~Descriptor() {
    if (number_ >= 0) ::close(number_);
}

Descriptor Descriptor::create_file(const std::string& path) {
    return Descriptor(::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, S_IRUSR | S_IWUSR));
}

Descriptor Descriptor::duplicate(int number) {
    return Descriptor(::fcntl(number, F_DUPFD_CLOEXEC, standard_error + 1));
}

std::string_view Descriptor::read(char* buffer, size_t size) const {
    ssize_t count;
    do count = ::read(number_, buffer, size);
    while (count < 0 && errno == EINTR);
    return {buffer, count > 0 ? static_cast<size_t>(count) : 0};
}

bool Descriptor::write(std::string_view bytes) const {
    while (!bytes.empty()) {
        const ssize_t count = ::write(number_, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        bytes.remove_prefix(static_cast<size_t>(count));
    }
    return true;
}

bool Descriptor::duplicate_onto(int other) const {
    return number_ < 0 ? ::close(other) == 0 : ::dup2(number_, other) == other;
}

Pipe make_pipe() {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) return {};
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

}  // namespace ivra
