// Serial ports, over which light guns are told to shake. Nothing here waits for the device.
#pragma once

#include <string>
#include <string_view>

#include "platform/descriptor.h"

namespace ivra {

// At 9600 baud, with eight data bits and one stop bit. Nobody else may open the port meanwhile. None when the
// system refuses; errno tells why.
Descriptor serial_open(const std::string& node);

// What the port does not take at once is thrown away.
void serial_send(const Descriptor& port, std::string_view bytes);

bool serial_is_plugged(const Descriptor& port);

}  // namespace ivra
