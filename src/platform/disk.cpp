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
    // root can write to any file, but must not replace a write-protected file.
    const bool is_protected = (old.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0;
    return S_ISREG(old.st_mode) && !is_protected && ::access(path.c_str(), W_OK) == 0;
}

void take_owner_and_permissions(const Descriptor& file, const struct stat& old) {
    mode_t permissions = old.st_mode & 07777;
    const bool has_group = ::fchown(file.number(), old.st_uid, old.st_gid) == 0 ||
                           ::fchown(file.number(), static_cast<uid_t>(-1), old.st_gid) == 0;
    if (!has_group) permissions &= ~static_cast<mode_t>(S_IRWXG);  // these permissions were for the old group
    ::fchmod(file.number(), permissions);
}

// A new version of the file at `path`. It is written beside the old file, and replaces it when complete.
class NewFile {
public:
    NewFile(const std::string& path, mode_t permissions) : path_(path) {
        // Tries to create a file without a name. The system deletes such a file if the program is killed.
        const std::string folder = path.substr(0, path.rfind('/') + 1) + ".";
        file_ = Descriptor(::open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, permissions));
        if (file_) return;
        take_name([&] {
            file_ = Descriptor(::open(name_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, permissions));
            return static_cast<bool>(file_);
        });
    }
    ~NewFile() {
        const int reason = errno;
        if (!name_.empty()) ::unlink(name_.c_str());
        errno = reason;
    }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const Descriptor& file() const { return file_; }

    bool take_place() {
        if (name_.empty()) {
            const std::string itself = "/proc/self/fd/" + std::to_string(file_.number());
            take_name([&] {
                return ::linkat(AT_FDCWD, itself.c_str(), AT_FDCWD, name_.c_str(), AT_SYMLINK_FOLLOW) == 0;
            });
        }
        if (name_.empty() || std::rename(name_.c_str(), path_.c_str()) != 0) return false;
        name_.clear();
        return true;
    }

private:
    // Tries names until one is free. `name_` stays empty if `make` fails for another reason.
    template <class Make>
    void take_name(Make make) {
        for (int number = 0;; ++number) {
            name_ = path_ + ".new-" + std::to_string(::getpid()) + "-" + std::to_string(number);
            if (make()) return;
            if (errno != EEXIST) break;
        }
        name_.clear();
    }

    const std::string path_;
    std::string name_;
    Descriptor file_;
};

}  // namespace

bool write_over(const std::string& path, std::string_view bytes) {
    struct stat old;
    const bool has_old = ::stat(path.c_str(), &old) == 0;
    if (!has_old && errno != ENOENT) return false;
    if (has_old && !may_be_replaced(path, old)) {
        errno = EACCES;
        return false;
    }
    NewFile written(path, has_old ? S_IRUSR | S_IWUSR : 0666);
    if (!written.file()) return false;
    if (has_old) take_owner_and_permissions(written.file(), old);
    return written.file().write(bytes) && ::fsync(written.file().number()) == 0 && written.take_place();
}

FolderLock::FolderLock(const std::string& folder, std::chrono::milliseconds patience)
    : folder_(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    const auto end = std::chrono::steady_clock::now() + patience;
    // If the file system doesn't support locks, every FolderLock succeeds.
    while (folder_ && ::flock(folder_.number(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (std::chrono::steady_clock::now() >= end)
            folder_ = {};
        else
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace ivra
