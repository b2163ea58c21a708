#include "machine/gaelco3d/link.h"

namespace ivra::gaelco3d {

LinkPort::LinkPort(const Game&, const NetLinkSettings&) {}

uint8_t LinkPort::read_status() {
    return 3;
}
uint8_t LinkPort::read_data() {
    return 0;
}
void LinkPort::write_data(uint8_t) {}
void LinkPort::set_loopback(bool) {}
void LinkPort::hold_line_low(bool) {}
bool LinkPort::interrupt() const {
    return false;
}

void LinkPort::begin_frame() {}
void LinkPort::begin_slice() {}
void LinkPort::end_frame(uint32_t) {}
LinkStatus LinkPort::status() const {
    return {};
}

}  // namespace ivra::gaelco3d
