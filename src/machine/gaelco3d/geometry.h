// The TMS32031 computes the picture. Its memory map, in 32-bit words:
//
//   000000-007FFF  the RAM shared with the main processor. Each word has only 16 bits and is sign-extended
//   400000-7FFFFF  its data ROM
//   C00000-C00007  write-only: polygons for the video
//
// The main processor drives the interrupt line INT0. It also keeps the TMS32031 in reset until the shared RAM
// contains the TMS32031's program.
#pragma once

#include <cstdint>

#include "machine/chips/tms32031/tms32031.h"
#include "machine/gaelco3d/access_log.h"
#include "machine/gaelco3d/ram.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/video/video.h"

namespace ivra::gaelco3d {

class Geometry : private Tms32031Bus {
public:
    Geometry(const RomImages& roms, Ram& shared_ram, Video& video, AccessLog& log);

    Tms32031 core;

private:
    uint32_t read(uint32_t address) override;
    void write(uint32_t address, uint32_t value) override;
    void end_list(uint32_t) override { video_.end_list(); }

    Ram& ram_;
    Video& video_;
    AccessLog& log_;
};

}  // namespace ivra::gaelco3d
