// The connection to the next cabinet. Tries again whenever connecting fails or the connection is closed.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "machine/link/connection_logger.h"
#include "machine/link/messages.h"
#include "options/setting_values.h"
#include "platform/sockets.h"

namespace ivra {

class NextCabinet {
public:
    NextCabinet(Hello own_hello, HostPort address, LinkClock clock);

    bool is_connected() const { return connected_; }
    // True if `accepted` is the other end of this connection, which means that the cabinet is linked to
    // itself.
    bool is_other_end_of(const Descriptor& accepted) const;
    void send(NetFrame frame);                // never blocks; the frame is lost while there is no connection
    void run(const std::atomic<bool>& stop);  // call this on a thread of its own
    void wake() const { wake_up_.call(); }    // makes run() notice at once that it has to stop

private:
    Descriptor connect(const std::atomic<bool>& stop);
    bool stay_connected(const Descriptor& socket, const std::atomic<bool>& stop);
    void send_frames(const Descriptor& socket, ConnectionLogger& logger, const std::atomic<bool>& stop);
    std::vector<NetFrame> take_frames();
    void pause(const std::atomic<bool>& stop) const;

    const Hello own_hello_;
    const HostPort address_;
    const LinkClock clock_;
    std::atomic<bool> connected_ = false;
    const WakeUpCall wake_up_;

    mutable std::mutex lock_;  // guards the members below
    SocketEnds ends_;          // both ends of the newest connection
    std::vector<NetFrame> frames_;
};

}  // namespace ivra
