// A stand-in for the graphics card that draws nothing and only counts calls. Benchmarks use it to leave out
// the driver. Tests use it to check what the card is asked to do.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

// Handles for textures, samplers, buffers and programs are numbered by one shared counter that
// starts at 1, so no two of them have the same number and 0 is never given out. A user sets the
// public fields first, runs the code under test and then reads the counts.
class CountingDrawing : public Drawing {
public:
    // What the card can do.
    bool fragment_lists = true, stamps = false;
    // 128 << 20 is 134,217,728 bytes. A lower value shows how code copes with a card that offers
    // less storage.
    uint32_t storage_bytes = 128 << 20;

    // What the card was asked to do.
    struct Counts {
        // Window passes count as passes and pictures as textures. A bind is a call for a texture,
        // image, uniform block, storage buffer or vertices. Nothing here resets the counts, so
        // assign an empty Counts to start again.
        uint32_t passes = 0, draws = 0, binds = 0, textures = 0;
        uint64_t bytes = 0;  // bytes written to buffers
    } counts;
    std::vector<size_t> storage_sizes;  // bytes of each storage buffer that was made
    std::vector<std::string> programs;  // the names of the programs that were made
    SamplerDesc sampler;                // the last sampler that was made

    // Results for readback_result(), stamp_time() and stamp_ready().
    uint32_t next_readback_result = 0;
    uint64_t stamp_step = 1000;  // nanoseconds from one stamp to the next
    bool stamps_ready = true;

    bool has_fragment_lists() const override { return fragment_lists; }
    uint32_t max_texture_size() const override { return 16384; }
    uint32_t max_storage_bytes() const override { return storage_bytes; }
    uint32_t uniform_block_alignment() const override { return 256; }

    HostTexture make_texture(TexelFormat, std::span<const TextureLevel>) override { return new_texture(); }
    HostTexture make_picture(TexelFormat, uint32_t, uint32_t) override { return new_texture(); }
    HostTexture make_filter_picture(TexelFormat, uint32_t, uint32_t) override { return new_texture(); }
    void write_texture(HostTexture, const void*) override {}
    void forget_textures(std::span<const HostTexture>) override {}
    HostSampler make_sampler(const SamplerDesc& desc) override {
        sampler = desc;
        return HostSampler{++made_};
    }
    void forget_sampler(HostSampler) override {}
    void copy_picture(HostTexture, const Area&, HostTexture, const Area&, Filter) override {}
    std::vector<uint8_t> read_picture(HostTexture) override { return {}; }

    // Only storage buffers leave their size behind. Forgetting a buffer does not remove its entry,
    // so the list may hold more than the buffers in use.
    HostBuffer make_buffer(BufferUse use, size_t bytes) override {
        if (use == BufferUse::Storage) storage_sizes.push_back(bytes);
        return HostBuffer{++made_};
    }
    void write_buffer(HostBuffer, std::span<const uint8_t> bytes) override { counts.bytes += bytes.size(); }
    void forget_buffer(HostBuffer) override {}
    void storage_barrier() override {}
    uint32_t request_readback(HostBuffer, size_t) override { return 0; }
    // The request's number is ignored, so a test changes next_readback_result between calls to get
    // different answers.
    uint32_t readback_result(uint32_t) override { return next_readback_result; }

    void set_program_cache(const std::string&) override {}
    // The name is added on each call, even if it is already in the list, and programs_compiled()
    // returns the length of that list.
    HostProgram make_program(const ProgramText& text) override {
        programs.push_back(text.name);
        return HostProgram{++made_};
    }
    // Filter programs get a handle but no entry in programs, so programs_compiled() leaves them
    // out.
    HostProgram make_filter_program(const std::string&, const std::string&, const std::string&) override {
        return HostProgram{++made_};
    }
    // Every name is accepted here and in has_uniform(), so code that looks for a uniform behaves
    // as if the program had it.
    bool set_uniform(HostProgram, const std::string&, std::span<const float>) override { return true; }
    bool set_uniform(HostProgram, const std::string&, int32_t) override { return true; }
    bool has_uniform(HostProgram, const std::string&) const override { return true; }
    void forget_program(HostProgram) override {}
    uint32_t programs_read_back() const override { return 0; }
    uint32_t programs_compiled() const override { return static_cast<uint32_t>(programs.size()); }

    void begin_pass(const Pass&) override { ++counts.passes; }
    void begin_window_pass(uint32_t, uint32_t, LoadOp) override { ++counts.passes; }
    void end_pass() override {}
    void set_viewport(const Area&) override {}
    void set_scissor(const std::optional<Area>&) override {}
    void clear(const Area&, const std::array<float, 4>&) override {}
    void bind_texture(uint32_t, HostTexture, HostSampler) override { ++counts.binds; }
    void bind_uniform_block(uint32_t, HostBuffer, size_t, size_t) override { ++counts.binds; }
    void bind_storage(uint32_t, HostBuffer) override { ++counts.binds; }
    void bind_image(uint32_t, HostTexture) override { ++counts.binds; }
    void bind_vertices(HostBuffer, HostBuffer) override { ++counts.binds; }
    void draw(const Pipeline&, uint32_t, uint32_t) override { ++counts.draws; }
    void draw_indexed(const Pipeline&, uint32_t, uint32_t, uint32_t) override { ++counts.draws; }

    void begin_occlusion_query() override {}
    uint32_t end_occlusion_query() override { return 0; }
    // Queries report that nothing was seen, yet draws that depend on draw_only_if_passed() are
    // counted all the same.
    bool any_samples_passed(uint32_t) override { return false; }
    void draw_only_if_passed(std::optional<uint32_t>) override {}

    bool has_stamps() const override { return stamps; }
    uint32_t make_stamp() override { return ++stamp_; }
    bool stamp_ready(uint32_t) override { return stamps_ready; }
    // The time follows from the stamp's number alone. With the default step, stamps 1 and 3 are at
    // 1000 and 3000, so they lie 2000 nanoseconds apart on every run.
    uint64_t stamp_time(uint32_t stamp) override { return stamp * stamp_step; }
    void forget_stamp(uint32_t) override {}
    void flush() override {}
    void check_errors(const char*) override {}
    bool take_errors() override { return false; }

private:
    HostTexture new_texture() {
        ++counts.textures;
        return HostTexture{++made_};
    }

    uint32_t made_ = 0, stamp_ = 0;
};

}  // namespace ivra
