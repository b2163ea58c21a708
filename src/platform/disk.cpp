#include "platform/disk.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <thread>

namespace ivra {

namespace {

bool may_be_replaced(const std::string& path, const struct stat& old) {
    // The system lets its administrator write where no one may, but a write-protected file is meant to stay.
    const bool is_protected = (old.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0;
    return S_ISREG(old.st_mode) && !is_protected && ::access(path.c_str(), W_OK) == 0;
}

void take_owner_and_permissions(const Descriptor& file, const struct stat& old) {
    mode_t permissions = old.st_mode & 07777;
    const bool has_group = ::fchown(file.number(), old.st_uid, old.st_gid) == 0 ||
                           ::fchown(file.number(), static_cast<uid_t>(-1), old.st_gid) == 0;
    if (!has_group) permissions &= ~static_cast<mode_t>(S_IRWXG);  // they were another group's
    ::fchmod(file.number(), permissions);
}

}  // namespace

bool write_over(const std::string& path, std::string_view bytes) {
    struct stat old;
    const bool has_old = ::stat(path.c_str(), &old) == 0;
    if (has_old ? !may_be_replaced(path, old) : errno != ENOENT) return false;

    Descriptor file;
    std::string beside;
    for (int number = 0; !file; ++number) {
        beside = path + ".new-" + std::to_string(::getpid()) + "-" + std::to_string(number);
        const mode_t permissions = has_old ? S_IRUSR | S_IWUSR : 0666;
        file = Descriptor(::open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions));
        if (!file && errno != EEXIST) return false;
    }
    if (has_old) take_owner_and_permissions(file, old);
    if (file.write(bytes) && ::fsync(file.number()) == 0 && std::rename(beside.c_str(), path.c_str()) == 0)
        return true;
    ::unlink(beside.c_str());
    return false;
}

FolderLock::FolderLock(const std::string& folder, std::chrono::milliseconds patience)
    : folder_(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    const auto end = std::chrono::steady_clock::now() + patience;
    // A file system that knows no locks gives the folder to everybody.
    while (folder_ && ::flock(folder_.number(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (std::chrono::steady_clock::now() >= end)
            folder_ = {};
        else
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace ivra
