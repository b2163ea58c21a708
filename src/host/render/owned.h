// Owns something on the graphics card, and frees it when destroyed:
//
//     Owned block(drawing, drawing.make_buffer(BufferUse::Blocks, sizeof(Block)));
//     drawing.bind_uniform_block(0, block, 0, sizeof(Block));
//
// Destroy the owner between passes, and before the Drawing.
#pragma once

#include <utility>

#include "host/render/drawing.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

template <class Handle>
class Owned {
public:
    Owned() = default;  // empty
    Owned(Drawing& drawing, Handle handle) : drawing_(&drawing), handle_(handle) {}
    ~Owned() {
        try {
            reset();
        } catch (const RendererFailed&) {
            // The error is already printed, and the next draw will fail as well.
        }
    }
    Owned(Owned&& other) noexcept
        : drawing_(other.drawing_), handle_(std::exchange(other.handle_, Handle::None)) {}
    Owned& operator=(Owned&& other) {
        reset();
        drawing_ = other.drawing_;
        handle_ = std::exchange(other.handle_, Handle::None);
        return *this;
    }

    operator Handle() const& { return handle_; }
    operator Handle() const&& = delete;  // a temporary Owned would free the handle at once

    void reset() {
        if (handle_ != Handle::None) forget(std::exchange(handle_, Handle::None));
    }

private:
    void forget(HostTexture texture) { drawing_->forget_textures({&texture, 1}); }
    void forget(HostSampler sampler) { drawing_->forget_sampler(sampler); }
    void forget(HostBuffer buffer) { drawing_->forget_buffer(buffer); }
    void forget(HostProgram program) { drawing_->forget_program(program); }

    Drawing* drawing_ = nullptr;
    Handle handle_ = Handle::None;
};

}  // namespace ivra
