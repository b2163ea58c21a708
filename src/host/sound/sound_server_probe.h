// Finds out when the player's sound server is running again. SDL would block the whole program until then.
#pragma once

#include "platform/descriptor.h"

namespace ivra {

// Tries to connect to the sound server on this computer, which is PulseAudio or PipeWire.
class SoundServerProbe {
public:
    // True if the server has answered. This can take a moment, so call this function repeatedly. Never
    // blocks.
    bool is_answered();

private:
    Descriptor probe_;  // empty if no server was found
};

}  // namespace ivra
