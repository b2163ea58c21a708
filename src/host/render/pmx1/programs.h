// Builds the shader programs that draw batches.
//
// Many drivers finish compiling a program only when something is drawn with it, and compile it again for each
// new blending. During a game, this would cause stutter. So before the game starts, something is drawn with
// each combination of program and blending that the game is known to need.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>

#include "host/render/owned.h"
#include "host/render/program_lists.h"
#include "machine/pmx1/scene.h"

namespace ivra::pmx1 {

// A program's key. Bit 0: blended; bits 1 to 3: source factor; bits 4 to 6: target factor; bit 7: native 2D;
// bit 8: sorted. If bit 8 is set, bits 0 to 6 are 0.
constexpr uint32_t key_bits = 9;
uint64_t program_key(const Batch& batch);
bool is_program_key(uint64_t key);
Batch batch_with_key(uint64_t key);

class Programs {
public:
    explicit Programs(Drawing& drawing);

    // Calls `draw` with a batch for each known combination of program and blending.
    void prepare(const ProgramLists& lists, const BoardPicture::Progress& progress,
                 const std::function<void(const Batch& batch)>& draw);

    Pipeline pipeline(const Batch& batch);  // call this between passes

private:
    bool can_have(uint64_t key) const;

    Drawing& drawing_;
    ListedPrograms listed_;
    std::bitset<1 << key_bits> seen_;
    std::array<Owned<HostProgram>, 4> programs_;  // indexed by the key's bits 7 and 8
};

}  // namespace ivra::pmx1
