// Simulates a disk that hangs: opening the file blocks while this object exists, for at most 45 seconds.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <string>
#include <thread>

namespace ivra {

class FileLease {
public:
    explicit FileLease(const std::string& path) : file_(open(path.c_str(), O_RDWR | O_CLOEXEC)) {
        std::signal(SIGIO, SIG_IGN);  // sent when another program tries to open the file
        while (fcntl(file_, F_SETLEASE, F_WRLCK) != 0 && errno == EAGAIN) std::this_thread::yield();
    }
    ~FileLease() { close(file_); }
    FileLease(const FileLease&) = delete;
    FileLease& operator=(const FileLease&) = delete;

    // True until somebody tries to open the file.
    bool is_untouched() const { return fcntl(file_, F_GETLEASE) == F_WRLCK; }

private:
    const int file_;
};

}  // namespace ivra
