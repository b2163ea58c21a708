// Draws through Vulkan.
//
// Each call immediately records Vulkan commands. The card gets these commands when the window's next picture
// is complete, or earlier if a result is needed.
//
// Shaders read their slots through three descriptor sets: one for uniform blocks, one for textures, and one
// for storage buffers and images ("stores"). If nothing has changed in the slots that a draw needs, it uses
// the previous draw's sets again.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "host/render/drawing.h"
#include "host/vk/compiler.h"
#include "host/vk/pipeline_cache.h"
#include "host/vk/shader_store.h"
#include "host/vk/window.h"

namespace ivra {

class VkDrawing final : public Drawing {
public:
    VkDrawing(const vk::Context& context, vk::Memory& memory, vk::Commands& commands, vk::Window& window);
    ~VkDrawing() override;

    bool has_fragment_lists() const override { return true; }
    uint32_t max_texture_size() const override { return limits_.maxImageDimension2D; }
    uint32_t max_storage_bytes() const override { return context_.card.largest_storage; }
    uint32_t uniform_block_alignment() const override {
        return static_cast<uint32_t>(limits_.minUniformBufferOffsetAlignment);
    }

    // --- textures.cpp
    HostTexture make_texture(TexelFormat format, std::span<const TextureLevel> levels) override;
    HostTexture make_picture(TexelFormat format, uint32_t width, uint32_t height) override;
    HostTexture make_filter_picture(TexelFormat format, uint32_t width, uint32_t height) override;
    void write_texture(HostTexture texture, const void* texels) override;
    void forget_textures(std::span<const HostTexture> textures) override;
    HostSampler make_sampler(const SamplerDesc& desc) override;
    void forget_sampler(HostSampler sampler) override;
    void copy_picture(HostTexture from, const Area& from_area, HostTexture to, const Area& to_area,
                      Filter filter) override;
    std::vector<uint8_t> read_picture(HostTexture picture) override;

    // --- buffers.cpp
    HostBuffer make_buffer(BufferUse use, size_t bytes) override;
    void write_buffer(HostBuffer buffer, std::span<const uint8_t> bytes) override;
    void forget_buffer(HostBuffer buffer) override;
    void storage_barrier() override {}  // every pass begins with a barrier
    uint32_t request_readback(HostBuffer buffer, size_t offset) override;
    uint32_t readback_result(uint32_t readback) override;

    // --- programs.cpp
    void set_program_cache(const std::string& folder) override;
    HostProgram make_program(const ProgramText& text) override;
    HostProgram make_filter_program(const std::string& name, const std::string& vertex,
                                    const std::string& fragment) override;
    bool set_uniform(HostProgram program, const std::string& name, std::span<const float> values) override;
    bool set_uniform(HostProgram program, const std::string& name, int32_t value) override;
    bool has_uniform(HostProgram program, const std::string& name) const override;
    void forget_program(HostProgram program) override;
    uint32_t programs_read_back() const override { return store_.from_cache(); }
    uint32_t programs_compiled() const override { return store_.compiled(); }

    // --- passes.cpp
    void begin_pass(const Pass& pass) override;
    void begin_window_pass(uint32_t width, uint32_t height, LoadOp load_op) override;
    void end_pass() override;
    void set_viewport(const Area& area) override;
    void set_scissor(const std::optional<Area>& area) override;
    void clear(const Area& area, const std::array<float, 4>& colour) override;
    void draw(const Pipeline& pipeline, uint32_t first, uint32_t count) override;
    void draw_indexed(const Pipeline& pipeline, uint32_t first_index, uint32_t count,
                      uint32_t instances) override;

    // --- slots.cpp
    void bind_texture(uint32_t slot, HostTexture texture, HostSampler sampler) override;
    void bind_uniform_block(uint32_t slot, HostBuffer buffer, size_t offset, size_t bytes) override;
    void bind_storage(uint32_t slot, HostBuffer buffer) override;
    void bind_image(uint32_t slot, HostTexture picture) override;
    void bind_vertices(HostBuffer vertices, HostBuffer indices) override;

    // --- queries.cpp
    void begin_occlusion_query() override;
    uint32_t end_occlusion_query() override;
    bool any_samples_passed(uint32_t query) override;
    void draw_only_if_passed(std::optional<uint32_t> query) override;
    bool has_stamps() const override { return context_.card.stamp_bits > 0; }
    uint32_t make_stamp() override;
    bool stamp_ready(uint32_t stamp) override;
    uint64_t stamp_time(uint32_t stamp) override;
    void forget_stamp(uint32_t stamp) override;
    void flush() override { commands_.submit(); }
    void check_errors(const char* step) override;
    bool take_errors() override { return std::exchange(filter_failed_, false); }

private:
    static constexpr uint64_t largest_block = 16384;

    struct Buffer {
        // A buffer can have several versions, each with its own memory. While the card still reads one
        // version, new contents are written to another version.
        struct Version {
            vk::Buffer memory;
            uint64_t read_until = 0;  // the last submission that may read this version
        };
        BufferUse use;
        std::vector<Version> versions;
        size_t now = 0;

        VkBuffer get() const { return versions[now].memory.get(); }
    };
    struct Readback {
        vk::Buffer copy;
        uint64_t submission = 0;
    };
    // Additional data for a filter's program.
    struct FilterProgram {
        std::vector<vk::FilterShaders::Uniform> uniforms;
        std::vector<uint8_t> values;                     // the contents of block 0
        std::optional<uint32_t> window_rows;             // offset of filter_window_rows in block 0
        std::array<uint32_t, texture_slots> slots{};     // the slot that each texture is bound to
        std::array<std::optional<uint32_t>, 2> corners;  // locations of "VertexCoord" and "TexCoord"
        std::vector<uint32_t> other_inputs;              // locations of all other inputs; they read no_input_
    };
    struct Program {
        vk::Shaders::Slots slots;
        std::array<vk::Owner<VkShaderModule>, 3> stages;
        std::unique_ptr<FilterProgram> filter;
    };
    using Targets = std::array<VkFormat, 3>;  // first and second colour, depth
    struct PipelineKey {
        HostProgram program;
        const VertexLayout* vertices;
        Blending blending;
        bool strip, write_colour, write_alpha;
        Targets targets;
        bool operator==(const PipelineKey&) const = default;
        struct Hash {
            size_t operator()(const PipelineKey& key) const;
        };
    };
    // `Blocks`, `Textures` and `Stores` are the contents of the three descriptor sets. Draws that need the
    // same contents can share a set.
    struct BlockRange {
        VkBuffer buffer{};
        uint64_t bytes = 0;
        bool operator==(const BlockRange&) const = default;
    };
    using Blocks = std::array<BlockRange, uniform_block_slots>;
    using BoundTexture = std::pair<HostTexture, HostSampler>;
    using Textures = std::array<BoundTexture, texture_slots>;
    struct TexturesHash {
        size_t operator()(const Textures& textures) const;
    };
    struct Stores {
        std::array<VkBuffer, storage_slots> buffers{};
        std::array<HostTexture, image_slots> images{};
        bool operator==(const Stores&) const = default;
    };

    // --- textures.cpp
    vk::Image& image(HostTexture texture);
    VkFormat format_of(TexelFormat format);
    HostTexture keep_texture(vk::Image image, TexelFormat format);
    void write_levels(vk::Image& image, TexelFormat format, std::span<const TextureLevel> levels);

    // --- buffers.cpp
    vk::Buffer make_memory(BufferUse use, uint64_t bytes);
    void write_storage(Buffer& buffer, std::span<const uint8_t> bytes);
    Buffer::Version& unread_version(Buffer& buffer, uint64_t bytes);

    // --- programs.cpp
    HostProgram keep_program(const vk::Shaders& shaders, std::unique_ptr<FilterProgram> filter);
    const vk::FilterShaders::Uniform* uniform(HostProgram program, const std::string& name) const;
    void write_uniform(HostProgram program, const std::string& name,
                       const vk::FilterShaders::Uniform& uniform, std::span<const uint8_t> value);

    // --- pipelines.cpp
    VkPipeline pipeline(const PipelineKey& key, const Program& program);
    vk::Owner<VkPipeline> make_pipeline(const PipelineKey& key, const Program& program);

    // --- passes.cpp
    void between_passes(const char* step) const;  // ends the program if a pass is open
    struct Attachment {
        vk::Image* image = nullptr;
        LoadOp load_op = LoadOp::Load;
        VkClearValue clear{};
        bool keep = true;
    };
    void begin_drawing(const std::array<Attachment, 3>& attachments, bool window);
    bool prepare_draw(const Pipeline& pipeline);
    bool set_pipeline(const Pipeline& pipeline, const Program& program);
    Area whole_pass() const;
    Area within_pass(const Area& area) const;

    // --- slots.cpp
    void make_layouts();
    void refresh_bound_buffers();  // called when a pass begins
    void forget_texture_sets();
    void bind_slots(const Program& program);
    void bind_uniform_blocks(const Program& program);
    void bind_textures(const Program& program);
    void bind_stores(const Program& program);
    void bind_corners(const Program& program);
    void bind_set(vk::Set number, VkDescriptorSet set, std::span<const uint32_t> offsets = {});
    VkDescriptorSet make_set(const Blocks& blocks);
    VkDescriptorSet make_set(const Textures& textures);
    VkDescriptorSet make_set(const Stores& stores, const vk::Shaders::Slots& slots);
    void write_set(std::span<const VkWriteDescriptorSet> writes);
    VkBuffer memory_of(HostBuffer buffer) const;

    const vk::Context& context_;
    const vk::Functions& vk_;
    const VkPhysicalDeviceLimits& limits_;
    vk::Memory& memory_;
    vk::Commands& commands_;
    vk::Window& window_;
    vk::ShaderStore store_;
    vk::PipelineCache pipeline_cache_;

    // --- All objects, with their handles. Handles are unique, even between different kinds of objects.
    uint32_t last_handle_ = 0;
    struct Texture {
        vk::Image image;
        TexelFormat format;
        bool is_in_sets;
    };
    std::unordered_map<HostTexture, Texture> textures_;
    std::unordered_map<HostSampler, vk::Owner<VkSampler>> samplers_;
    std::unordered_map<HostBuffer, Buffer> buffers_;
    std::unordered_map<HostProgram, Program> programs_;
    std::unordered_map<PipelineKey, vk::Owner<VkPipeline>, PipelineKey::Hash> pipelines_;
    std::optional<VkFormat> wide_floats_;  // the format for Rgba32F; empty until it is needed

    // --- Defaults for slots and vertex inputs that have no binding
    HostTexture black_ = HostTexture::None, spare_image_ = HostTexture::None;
    HostBuffer spare_storage_ = HostBuffer::None;
    vk::Buffer zeros_;     // a uniform block of zeros
    vk::Buffer no_input_;  // the default value of a vertex input: 0, 0, 0, 1

    std::vector<Readback> readbacks_;
    std::vector<uint32_t> free_readbacks_;
    vk::Owner<VkQueryPool> stamps_;
    std::vector<uint32_t> free_stamps_;
    std::vector<uint64_t> stamped_by_;  // the submission that writes each stamp
    bool filter_failed_ = false;

    // --- Bindings
    struct BoundBlock {
        HostBuffer buffer = HostBuffer::None;
        uint32_t offset = 0;
        BlockRange now;  // the buffer's range in this pass
    };
    std::array<BoundBlock, uniform_block_slots> blocks_;
    Textures bound_textures_{};
    std::array<HostBuffer, storage_slots> storages_{};
    std::array<HostTexture, image_slots> images_{};
    struct BoundCorners {
        HostBuffer buffer = HostBuffer::None;
        VkBuffer now{};
    };
    BoundCorners vertices_, indices_;

    // --- Descriptor sets. Texture sets are kept from one submission to the next. All other sets are only
    // used for one submission.
    std::array<vk::Owner<VkDescriptorSetLayout>, 3> set_layouts_;
    vk::Owner<VkPipelineLayout> layout_;
    uint64_t sets_of_ = 0;
    std::vector<std::pair<Blocks, VkDescriptorSet>> block_sets_;
    std::unordered_map<Textures, VkDescriptorSet, TexturesHash> texture_sets_;
    vk::SetPools texture_pools_;
    std::vector<std::pair<Stores, VkDescriptorSet>> store_sets_;

    // --- The open pass, with the bindings of its last draw
    struct OpenPass {
        bool open = false, window = false, draws_nothing = false;
        uint32_t width = 0, height = 0;
        std::array<HostTexture, 3> pictures{};  // the pictures that the pass draws into
        Targets formats{};
        std::optional<Area> scissor;

        std::optional<Pipeline> pipeline;
        const Program* program = nullptr;
        VkPipeline bound_pipeline{};
        VkDescriptorSet block_set{}, texture_set{}, store_set{};
        Blocks blocks{};
        std::array<uint32_t, uniform_block_slots> offsets{};
        Textures textures{};
        Stores stores{};
        VkBuffer vertices{}, indices{};
    };
    OpenPass pass_;
};

}  // namespace ivra
