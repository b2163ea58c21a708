// Finds out when the player's sound server is running again. SDL would block the whole program until then.
#pragma once

#include "platform/descriptor.h"

namespace ivra {

// Tries to connect to the sound server on this computer: PulseAudio, or PipeWire in its place.
class SoundServerProbe {
public:
    // Call this now and then: the server takes a moment to answer. Never blocks.
    bool is_answered();

private:
    Descriptor probe_;  // empty if no server was found
};

}  // namespace ivra
