/*
 * Looks for a sound server through its socket on this computer. is_answered() keeps one probe
 * across calls and drops it after an answer, so that a later call starts a new one.
 */
#include "host/sound/sound_server_probe.h"

#include <array>
#include <string>
#include <string_view>

#include "base/environment.h"
#include "platform/sockets.h"

namespace ivra {

namespace {

// Empty if the server is on another computer.
std::string server_path() {
    constexpr std::string_view local = "unix:";
    const std::string server = env_text("PULSE_SERVER"), folder = env_text("XDG_RUNTIME_DIR");
    if (server.starts_with(local)) return server.substr(local.size());
    if (!server.empty()) return server.starts_with('/') ? server : "";
    return folder.empty() ? "" : folder + "/pulse/native";
}

}  // namespace

bool SoundServerProbe::is_answered() {
    std::array<uint8_t, 1> none;
    if (!probe_) probe_ = socket_probe(server_path());
    // As long as socket_receive() returns true, there is no answer yet, and probe_ stays for the
    // next call.
    if (!probe_ || socket_receive(probe_, none)) return false;
    probe_ = {};
    return true;
}

}  // namespace ivra
