// Finds out when the player's sound server is running again. SDL would block the whole program until then.
#pragma once

#include "platform/descriptor.h"

namespace ivra {

// Tries to connect to the sound server on this computer, which is PulseAudio or PipeWire.
class SoundServerProbe {
public:
    // True if the server has answered, which can take a moment. Never blocks, so call this repeatedly.
    bool is_answered();

private:
    Descriptor probe_;  // empty if no server was found
};

}  // namespace ivra
