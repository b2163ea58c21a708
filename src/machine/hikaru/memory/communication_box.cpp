/*
 * Keeps the words that the SH-4s exchange in one block of 64 bytes, where a value written to a
 * port stays until it is overwritten. Reads and writes both look up their port in a table first,
 * which decides whether anything answers.
 */
#include "machine/hikaru/memory/communication_box.h"

#include "base/bytes.h"
#include "machine/hikaru/memory/memories.h"

namespace ivra::hikaru {

namespace {

struct Port {
    uint32_t offset;
    uint32_t size;
    bool readable;
};
constexpr Port ports[] = {
    {0x00, 4, true},  {0x08, 4, true},  {0x0C, 4, true},  {0x10, 4, true}, {0x14, 4, true},
    {0x20, 4, false}, {0x24, 4, false}, {0x28, 4, false}, {0x2E, 2, true},
};

const Port* find_port(uint32_t address, uint32_t size, bool write) {
    for (const Port& port : ports) {
        // Only the lower six bits count, so the ports repeat every 64 bytes: 0x68 is port 0x28. A
        // read of that write-only port finds nothing, like an address between ports, and neither
        // reaches the size check.
        if (port.offset != (address & 0x3F) || !(write || port.readable)) continue;
        if (port.size != size) {
            memory_range_error(port.size == 2 ? "the port 2E of the master and slave box is 16 bits wide"
                                              : "a port of the master and slave box is 32 bits wide",
                               address, size);
        }
        return &port;
    }
    return nullptr;
}

}  // namespace

std::optional<uint64_t> CommunicationBox::read(uint32_t address, uint32_t size) const {
    const Port* port = find_port(address, size, false);
    if (!port) return {};
    return load_le_value(&bytes_[port->offset], port->size);
}

bool CommunicationBox::write(uint32_t address, uint32_t size, uint64_t value) {
    const Port* port = find_port(address, size, true);
    if (port) std::memcpy(&bytes_[port->offset], &value, port->size);
    return port != nullptr;
}

}  // namespace ivra::hikaru
