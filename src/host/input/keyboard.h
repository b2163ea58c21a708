// The keys of the player's keyboard, by SDL's keycodes.
#pragma once

#include "host/input/buttons.h"

namespace ivra {

class Keyboard : public Buttons {};

}  // namespace ivra
