#include "base/state_file.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

bool Hikaru::save_state(StateFile&, const ScreenPictures*) {
    return false;
}

bool Hikaru::load_state(StateFile&, ScreenPictures*) {
    return false;
}

}  // namespace ivra
