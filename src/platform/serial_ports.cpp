#include "platform/serial_ports.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>

namespace ivra {

static bool set_up(int port) {
    termios line{};
    if (::tcgetattr(port, &line) != 0) return false;
    ::cfmakeraw(&line);
    ::cfsetspeed(&line, B9600);
    line.c_cflag = (line.c_cflag & ~static_cast<tcflag_t>(CSTOPB | CRTSCTS)) | CLOCAL | CREAD;
    return ::tcsetattr(port, TCSANOW, &line) == 0 && ::ioctl(port, TIOCEXCL) == 0;
}

Descriptor serial_open(const std::string& node) {
    // O_NOCTTY: if the port became the program's terminal, unplugging it would end the program.
    Descriptor port(::open(node.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    if (!port || set_up(port.number())) return port;
    const int reason = errno;
    port = {};
    errno = reason;
    return port;
}

void serial_send(const Descriptor& port, std::string_view bytes) {
    const ssize_t sent = ::write(port.number(), bytes.data(), bytes.size());
    // Drops the unsent bytes, because closing the port would otherwise wait for a silent device.
    if (sent < 0 && errno == EAGAIN) ::tcflush(port.number(), TCOFLUSH);
}

bool serial_is_plugged(const Descriptor& port) {
    pollfd watched{port.number(), 0, 0};
    return ::poll(&watched, 1, 0) == 0;
}

}  // namespace ivra
