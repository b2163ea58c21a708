// Tells when this player's sound server serves again. SDL would have the whole program wait for that.
#pragma once

#include "platform/descriptor.h"

namespace ivra {

// PulseAudio, or PipeWire in its place, where it listens on this computer.
class SoundServerProbe {
public:
    // To be asked now and then, as an answer takes the server a moment. Never waits.
    bool is_answered();

private:
    Descriptor probe_;  // none: nobody was there
};

}  // namespace ivra
