// Simulates a disk that hangs. Opening the file blocks until this object is destroyed, or for 45 seconds at
// most. is_untouched() is true until somebody tries to open the file.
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

    bool is_untouched() const { return fcntl(file_, F_GETLEASE) == F_WRLCK; }

private:
    const int file_;
};

}  // namespace ivra
