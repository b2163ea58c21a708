// Serial ports, which Ivra uses to make light guns shake. No function here waits for the device.
#pragma once

#include <string>
#include <string_view>

#include "platform/descriptor.h"

namespace ivra {

// Opens a port at 9600 baud, with eight data bits and one stop bit, and keeps other programs from opening it.
// Empty if the system refuses; errno says why.
Descriptor serial_open(const std::string& node);

// Never waits. If the port cannot take all bytes at once, the rest is dropped.
void serial_send(const Descriptor& port, std::string_view bytes);

bool serial_is_plugged(const Descriptor& port);

}  // namespace ivra
