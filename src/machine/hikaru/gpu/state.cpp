/*
 * Passes the display list still being built, and the picture settings that go with it, through a
 * state file as one part. The check given along with the part rejects a builder that is not valid.
 */
#include <cstdio>

#include "machine/hikaru/gpu/gpu.h"

namespace ivra::hikaru {

struct Gpu::Unfinished {
    Gpu& gpu;

    template <class Visitor>
    void visit_state(Visitor& v) {
        Picture& shown = gpu.shown_;
        v(gpu.commands_.builder, gpu.list_begun_, shown.fb_blending, shown.fb_combiner, shown.clear_colour);
    }
};

bool Gpu::list_unfinished(StateFile& file) {
    Unfinished unfinished{*this};
    return file.part(unfinished, [&] {
        if (commands_.builder.is_valid()) return true;
        std::fprintf(stderr, "ERROR: state: display list that names what it does not hold\n");
        return false;
    });
}

}  // namespace ivra::hikaru
