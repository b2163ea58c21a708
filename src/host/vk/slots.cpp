/*
 * Records what is bound to each slot and turns it into Vulkan descriptor sets when a draw needs
 * them. The public bind functions mostly store handles; bind_slots() then compares them with what
 * the current pass has bound and records commands for the differences. Sets with equal contents
 * are reused: block and store sets within one submission, texture sets until forget_texture_sets()
 * drops them. refresh_bound_buffers() has to run before the draws that follow a buffer write,
 * because it looks up the buffers' current memory again and resets the pass's blocks and textures
 * to defaults.
 */
#include <algorithm>
#include <bit>
#include <cstring>

#include "base/fingerprint.h"
#include "host/render/renderer_fatal.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

namespace {

// Callers index a fixed array with the slot right after this check, so a slot equal to the count
// is refused too.
void check_slot(uint32_t slot, uint32_t slots, const char* what) {
    if (slot >= slots) renderer_fatal("no slot %u for %s", slot, what);
}

// Calls `visit` with the number of each bit that is set.
template <class Visit>
void each_bit(uint32_t bits, Visit visit) {
    // Subtracting 1 and masking clears the lowest set bit. For bits 1010, the visits are 1 and
    // then 3: 10 & 9 is 8, and 8 & 7 is 0. A mask of zero visits nothing.
    for (; bits; bits &= bits - 1) visit(static_cast<uint32_t>(std::countr_zero(bits)));
}

// Null if this submission has no descriptor set with these contents.
template <class Things>
VkDescriptorSet* find_set(std::vector<std::pair<Things, VkDescriptorSet>>& sets, const Things& wanted) {
    // The result points into the vector, so it is valid only until the next set is added. Callers
    // copy the set out at once.
    const auto found = std::ranges::find(sets, wanted, &std::pair<Things, VkDescriptorSet>::first);
    return found == sets.end() ? nullptr : &found->second;
}

}  // namespace

size_t VkDrawing::TexturesHash::operator()(const Textures& textures) const {
    // Each pair becomes one 64-bit number with the texture in the upper half and the sampler in
    // the lower half. Multiplying after each pair makes the slot order count, so swapping two
    // textures normally gives another hash.
    uint64_t hash = 0;
    for (const auto& [texture, sampler] : textures)
        hash = (hash ^ (uint64_t{static_cast<uint32_t>(texture)} << 32 | static_cast<uint32_t>(sampler))) *
               0x9E3779B97F4A7C15;
    // Multiplication carries differences only towards the high bits. This folds them back into the
    // low bits, which a hash table may use to choose a bucket.
    return hash ^ hash >> 32;
}

void VkDrawing::make_layouts() {
    const auto bindings = [](VkDescriptorType type, uint32_t first, uint32_t count, VkShaderStageFlags stages,
                             std::vector<VkDescriptorSetLayoutBinding>& all) {
        for (uint32_t i = first; i < first + count; ++i) all.push_back({i, type, 1, stages, nullptr});
    };
    // The position in this array is the set number in the shaders: 0 for blocks, 1 for textures, 2
    // for storage buffers and images. The values of vk::Set and the indices in the make_set()
    // functions must agree with it.
    std::array<std::vector<VkDescriptorSetLayoutBinding>, 3> sets;
    constexpr VkShaderStageFlags everywhere = VK_SHADER_STAGE_ALL_GRAPHICS,
                                 fragments = VK_SHADER_STAGE_FRAGMENT_BIT,
                                 as_filters_do = VK_SHADER_STAGE_VERTEX_BIT | fragments;
    // Dynamic blocks take their offset when the set is bound, so moving within the same buffer
    // needs no new set.
    bindings(VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC, 0, uniform_block_slots, everywhere, sets[0]);
    bindings(VK_DESCRIPTOR_TYPE_COMBINED_IMAGE_SAMPLER, 0, texture_slots, as_filters_do, sets[1]);
    bindings(VK_DESCRIPTOR_TYPE_STORAGE_BUFFER, 0, storage_slots, fragments, sets[2]);
    // Images share set 2 with the storage buffers, so first_image_binding must not be below
    // storage_slots, or the bindings would overlap.
    bindings(VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, vk::first_image_binding, image_slots, fragments, sets[2]);
    std::array<VkDescriptorSetLayout, 3> layouts;
    for (size_t i = 0; i < sets.size(); ++i) {
        const VkDescriptorSetLayoutCreateInfo info = {
            .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
            .bindingCount = static_cast<uint32_t>(sets[i].size()),
            .pBindings = sets[i].data()};
        set_layouts_[i] = context_.make<VkDescriptorSetLayout>(
            vk_.vkCreateDescriptorSetLayout, info, vk_.vkDestroyDescriptorSetLayout, "a set layout");
        layouts[i] = set_layouts_[i].get();
    }
    const VkPipelineLayoutCreateInfo info = {.sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO,
                                             .setLayoutCount = static_cast<uint32_t>(layouts.size()),
                                             .pSetLayouts = layouts.data()};
    // All three sets go into this one layout, which bind_set() uses for every bind.
    layout_ = context_.make<VkPipelineLayout>(vk_.vkCreatePipelineLayout, info, vk_.vkDestroyPipelineLayout,
                                              "the layout of the pipelines");
}

// --- Bindings

void VkDrawing::bind_texture(uint32_t slot, HostTexture texture, HostSampler sampler) {
    check_slot(slot, texture_slots, "a texture");
    bound_textures_[slot] = {texture, sampler};
}

void VkDrawing::bind_uniform_block(uint32_t slot, HostBuffer buffer, size_t offset, size_t bytes) {
    check_slot(slot, uniform_block_slots, "a block");
    BoundBlock& block = blocks_[slot];
    // The memory is looked up only when another buffer is bound. The offset and size are replaced
    // on each call, and the offset stays outside `now` because it does not decide which set is
    // needed.
    if (block.buffer != buffer) block = {buffer, 0, {memory_of(buffer), 0}};
    block.offset = static_cast<uint32_t>(offset);
    block.now.bytes = bytes;
}

void VkDrawing::bind_storage(uint32_t slot, HostBuffer buffer) {
    check_slot(slot, storage_slots, "a storage buffer");
    // Only the handle is kept. bind_stores() looks up the memory for each draw, so these slots
    // need no refresh when a buffer moves.
    storages_[slot] = buffer;
}

void VkDrawing::bind_image(uint32_t slot, HostTexture picture) {
    check_slot(slot, image_slots, "an image");
    images_[slot] = picture;
}

void VkDrawing::bind_vertices(HostBuffer vertices, HostBuffer indices) {
    // Each pair joins one of the two fields with its new buffer. Binding None leaves a null handle
    // there, which bind_corners() skips.
    for (const auto& [bound, wanted] : {std::pair(&vertices_, vertices), std::pair(&indices_, indices)})
        if (bound->buffer != wanted) *bound = {wanted, memory_of(wanted)};
}

VkBuffer VkDrawing::memory_of(HostBuffer buffer) const {
    return buffer == HostBuffer::None ? VkBuffer{} : buffers_.at(buffer).get();
}

void VkDrawing::refresh_bound_buffers() {
    // Writing to a buffer between passes can move it to other memory.
    for (BoundBlock& block : blocks_) block.now.buffer = memory_of(block.buffer);
    vertices_.now = memory_of(vertices_.buffer);
    indices_.now = memory_of(indices_.buffer);
    // A set of blocks or textures is written for all slots at once, so slots that nothing is bound
    // to need valid contents as well.
    pass_.blocks.fill({zeros_.get(), largest_block});
    pass_.textures.fill({black_, HostSampler::None});
    // Block and store sets come from the commands' own pools and belong to one submission. A new
    // number means that the remembered sets must not be used again. Texture sets have separate
    // pools and stay.
    if (sets_of_ == commands_.number()) return;
    sets_of_ = commands_.number();
    block_sets_.clear();
    store_sets_.clear();
}

// Frees the sets as soon as the card is done with them.
void VkDrawing::forget_texture_sets() {
    // The map must be emptied together with the pools, since its sets belong to them. The old
    // pools go to the commands and a fresh SetPools takes their place, so new sets can be made
    // immediately.
    texture_sets_.clear();
    commands_.keep(std::exchange(texture_pools_, vk::SetPools(context_)));
}

// --- The slots that a draw's shaders read

void VkDrawing::bind_slots(const Program& program) {
    // A program that reads no slots of a kind leaves that set as it is. Vertex and index buffers
    // are checked for every draw.
    if (program.slots.blocks) bind_uniform_blocks(program);
    if (program.slots.textures) bind_textures(program);
    if (program.slots.storages || program.slots.images) bind_stores(program);
    bind_corners(program);
}

// Binds only the slots that the shaders read. If a buffer has become shorter, an unused slot may still refer
// to bytes after the buffer's end. Vulkan does not allow that.
void VkDrawing::bind_uniform_blocks(const Program& program) {
    // Without a set in this pass there is nothing to compare with, so the first draw that reads
    // blocks binds one even if all its values equal the defaults.
    bool other_set = !pass_.block_set, moved = other_set;
    const auto put = [&](uint32_t slot, const BlockRange& block, uint32_t offset) {
        other_set = other_set || pass_.blocks[slot] != block;
        moved = moved || pass_.offsets[slot] != offset;
        pass_.blocks[slot] = block;
        pass_.offsets[slot] = offset;
    };
    if (program.filter) {
        const std::vector<uint8_t>& values = program.filter->values;
        // A filter's values are copied to new upload memory for each draw, so changing them later
        // does not affect draws already recorded. The alignment is needed because the upload's
        // offset becomes a dynamic offset.
        const vk::Commands::Upload upload = commands_.upload(values.size(), uniform_block_alignment());
        std::memcpy(upload.bytes, values.data(), values.size());
        // The copy gets the height when the pass draws to the window and 0 otherwise, so a window
        // of 720 rows gives 720.0. The filter's own values stay unchanged.
        const float window_rows = pass_.window ? static_cast<float>(pass_.height) : 0;
        if (program.filter->window_rows)
            std::memcpy(upload.bytes + *program.filter->window_rows, &window_rows, sizeof window_rows);
        // A filter has all its values in slot 0. While uploads land in the same buffer with the
        // same size, only the offset differs and the set can stay.
        put(0, {upload.buffer, values.size()}, static_cast<uint32_t>(upload.offset));
    } else {
        each_bit(program.slots.blocks, [&](uint32_t slot) {
            const BoundBlock& block = blocks_[slot];
            if (block.buffer != HostBuffer::None) put(slot, block.now, block.offset);
        });
    }
    // Suppose two draws use the same buffer and size at offsets 0 and 256. The second leaves
    // `other_set` false and `moved` true, so the same set is bound again with new offsets and no
    // descriptor is written.
    if (!other_set && !moved) return;
    if (other_set) {
        const VkDescriptorSet* const known = find_set(block_sets_, pass_.blocks);
        pass_.block_set = known ? *known : make_set(pass_.blocks);
    }
    // Vulkan expects one offset for each dynamic descriptor in the set, so the offsets of all
    // slots are passed, including those that this program does not read.
    bind_set(vk::Set::Blocks, pass_.block_set, pass_.offsets);
}

void VkDrawing::bind_textures(const Program& program) {
    bool other_set = !pass_.texture_set;
    each_bit(program.slots.textures, [&](uint32_t slot) {
        // A filter numbers its textures itself, and its table translates them. If slots[0] is 3,
        // the shader's slot 0 gets what is bound to slot 3.
        const BoundTexture& bound = bound_textures_[program.filter ? program.filter->slots[slot] : slot];
        // This leaves only the lambda. An unbound slot keeps the texture that the pass already had
        // there.
        if (pass_.textures[slot] == bound || bound.first == HostTexture::None) return;
        if (std::ranges::count(pass_.pictures, bound.first)) return;  // a pass never reads its own pictures
        pass_.textures[slot] = bound;
        other_set = true;
    });
    if (!other_set) return;
    constexpr size_t most = 4096;
    // This has to happen before the lookup, because clearing the map would invalidate the
    // reference to the new entry. At 4096 combinations all sets are dropped and then rebuilt as
    // draws need them.
    if (texture_sets_.size() >= most) forget_texture_sets();
    // One lookup both finds and inserts. A new entry holds a null set until the next line fills
    // it.
    const auto [known, is_new] = texture_sets_.try_emplace(pass_.textures);
    if (is_new) known->second = make_set(pass_.textures);
    pass_.texture_set = known->second;
    bind_set(vk::Set::Textures, pass_.texture_set);
}

void VkDrawing::bind_stores(const Program& program) {
    Stores wanted;
    each_bit(program.slots.storages, [&](uint32_t slot) {
        const HostBuffer bound = storages_[slot];
        // The shader reads this slot, so an unbound one gets the spare buffer instead of an
        // invalid descriptor. Images below are treated the same way.
        wanted.buffers[slot] = buffers_.at(bound == HostBuffer::None ? spare_storage_ : bound).get();
    });
    each_bit(program.slots.images, [&](uint32_t slot) {
        const HostTexture bound = images_[slot];
        wanted.images[slot] = bound == HostTexture::None ? spare_image_ : bound;
    });
    // This comes before the early return, so it also runs for draws that keep their set.
    commands_.work_on_stores();
    if (pass_.store_set && wanted == pass_.stores) return;
    const VkDescriptorSet* const known = find_set(store_sets_, wanted);
    pass_.store_set = known ? *known : make_set(wanted, program.slots);
    pass_.stores = wanted;
    bind_set(vk::Set::Stores, pass_.store_set);
}

void VkDrawing::bind_corners(const Program& program) {
    constexpr VkDeviceSize start = 0;
    const VkCommandBuffer buffer = commands_.buffer();
    // A null handle means that nothing is bound, and an unchanged buffer needs no new command.
    if (vertices_.now && vertices_.now != pass_.vertices) {
        vk_.vkCmdBindVertexBuffers(buffer, 0, 1, &vertices_.now, &start);
        pass_.vertices = vertices_.now;
    }
    if (indices_.now && indices_.now != pass_.indices) {
        vk_.vkCmdBindIndexBuffer(buffer, indices_.now, 0, VK_INDEX_TYPE_UINT32);
        pass_.indices = indices_.now;
    }
    // Filters take a second vertex binding from no_input_. It is bound for each filter draw,
    // whatever was bound before.
    if (program.filter) {
        const VkBuffer no_input = no_input_.get();
        vk_.vkCmdBindVertexBuffers(buffer, 1, 1, &no_input, &start);
    }
}

// --- Sets

void VkDrawing::bind_set(vk::Set number, VkDescriptorSet set, std::span<const uint32_t> offsets) {
    // Sets of textures and stores have no dynamic descriptors, so their callers leave `offsets`
    // empty.
    vk_.vkCmdBindDescriptorSets(commands_.buffer(), VK_PIPELINE_BIND_POINT_GRAPHICS, layout_.get(),
                                static_cast<uint32_t>(number), 1, &set, static_cast<uint32_t>(offsets.size()),
                                offsets.data());
}

void VkDrawing::write_set(std::span<const VkWriteDescriptorSet> writes) {
    vk_.vkUpdateDescriptorSets(context_.device, static_cast<uint32_t>(writes.size()), writes.data(), 0,
                               nullptr);
}

VkDescriptorSet VkDrawing::make_set(const Blocks& blocks) {
    const VkDescriptorSet set = commands_.descriptor_set(set_layouts_[0].get());
    std::array<VkDescriptorBufferInfo, uniform_block_slots> infos;
    std::ranges::transform(blocks, infos.begin(), [](const BlockRange& block) {
        // The descriptor starts at 0 because the real offset is added when the set is bound. The
        // size stays part of the set, so another size needs another set.
        return VkDescriptorBufferInfo{block.buffer, 0, block.bytes};
    });
    const VkWriteDescriptorSet write = {.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                                        .dstSet = set,
                                        .descriptorCount = uniform_block_slots,
                                        .descriptorType = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC,
                                        .pBufferInfo = infos.data()};
    write_set({&write, 1});
    // Block and store sets are remembered here, inside make_set(). For textures, bind_textures()
    // does it.
    block_sets_.emplace_back(blocks, set);
    return set;
}

VkDescriptorSet VkDrawing::make_set(const Textures& textures) {
    // These pools are separate from the commands, so the set can serve later submissions too.
    const VkDescriptorSet set = texture_pools_.take(set_layouts_[1].get());
    std::array<VkDescriptorImageInfo, texture_slots> infos;
    std::ranges::transform(textures, infos.begin(), [this](const auto& bound) {
        Texture& texture = textures_.at(bound.first);
        // forget_textures() reads this mark to decide whether the texture sets must go.
        texture.is_in_sets = true;
        const vk::Image& read = texture.image;
        // The layout must be the one that the image has when a shader reads it. Images that are
        // also stored into use the general layout, the others the read-only one.
        return VkDescriptorImageInfo{samplers_.at(bound.second).get(), read.view.get(),
                                     read.layout_for_shaders()};
    });
    // One write fills all slots.
    const VkWriteDescriptorSet write = {.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                                        .dstSet = set,
                                        .descriptorCount = texture_slots,
                                        .descriptorType = VK_DESCRIPTOR_TYPE_COMBINED_IMAGE_SAMPLER,
                                        .pImageInfo = infos.data()};
    write_set({&write, 1});
    return set;
}

VkDescriptorSet VkDrawing::make_set(const Stores& stores, const vk::Shaders::Slots& slots) {
    const VkDescriptorSet set = commands_.descriptor_set(set_layouts_[2].get());
    std::vector<VkWriteDescriptorSet> writes;
    // The writes point into these arrays until write_set() has run, so the elements must stay in
    // place. Fixed arrays do not move them as slots are added.
    std::array<VkDescriptorBufferInfo, storage_slots> buffers;
    std::array<VkDescriptorImageInfo, image_slots> images;
    // Only slots that the program reads are written. Vulkan accepts unwritten descriptors as long
    // as the shaders do not use them, so a set made here must fit the slots of the program that it
    // is used with.
    each_bit(slots.storages, [&](uint32_t slot) {
        buffers[slot] = {stores.buffers[slot], 0, VK_WHOLE_SIZE};
        writes.push_back({.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                          .dstSet = set,
                          .dstBinding = slot,
                          .descriptorCount = 1,
                          .descriptorType = VK_DESCRIPTOR_TYPE_STORAGE_BUFFER,
                          .pBufferInfo = &buffers[slot]});
    });
    each_bit(slots.images, [&](uint32_t slot) {
        images[slot] = {{}, image(stores.images[slot]).view.get(), VK_IMAGE_LAYOUT_GENERAL};
        writes.push_back({.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                          .dstSet = set,
                          .dstBinding = vk::first_image_binding + slot,
                          .descriptorCount = 1,
                          .descriptorType = VK_DESCRIPTOR_TYPE_STORAGE_IMAGE,
                          .pImageInfo = &images[slot]});
    });
    write_set(writes);
    store_sets_.emplace_back(stores, set);
    return set;
}

}  // namespace ivra
