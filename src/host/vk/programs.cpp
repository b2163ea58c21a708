/*
 * Makes programs from shader texts and gives filters their uniforms. make_program and
 * make_filter_program compile in different ways but both end in keep_program, which creates the
 * modules and hands out a handle. A filter's uniforms are not sent to the card here: set_uniform
 * stores them in the program's FilterProgram, as bytes in `values` or as texture slots.
 */
#include <algorithm>
#include <cstdio>

#include "base/bytes.h"
#include "host/render/filter/source.h"
#include "host/render/renderer_fatal.h"
#include "host/shaders/shader_texts.h"
#include "host/vk/filter_text.h"
#include "host/vk/vk_drawing.h"

namespace ivra {

using Kind = vk::FilterShaders::Kind;

void VkDrawing::set_program_cache(const std::string& folder) {
    store_.set_folder(folder);
    pipeline_cache_.set_folder(folder);
}

HostProgram VkDrawing::make_program(const ProgramText& text) {
    between_passes("making a program");
    const auto whole = [&](const std::string& shader) {
        // GLSL wants the version before anything else but comments and blanks, so it goes in front
        // of the defines.
        return "#version 450\n" + whole_shader(shader, text.defines);
    };
    const vk::Shaders shaders = store_.shaders(
        text.name,
        {whole(text.vertex), whole(text.fragment), text.geometry.empty() ? "" : whole(text.geometry)});
    if (!shaders.objection.empty())
        renderer_fatal("the program %s %s", text.name.c_str(), shaders.objection.c_str());
    return keep_program(shaders, nullptr);
}

HostProgram VkDrawing::keep_program(const vk::Shaders& shaders, std::unique_ptr<FilterProgram> filter) {
    Program made = {.slots = shaders.slots, .stages = {}, .filter = std::move(filter)};
    for (size_t i = 0; i < made.stages.size(); ++i) {
        const std::vector<uint32_t>& words = shaders.stages[i];
        // An empty stage, such as a missing geometry shader, keeps a null module, which
        // make_pipeline skips.
        if (words.empty()) continue;
        const VkShaderModuleCreateInfo info = {.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                               .codeSize = words.size() * sizeof(uint32_t),
                                               .pCode = words.data()};
        made.stages[i] = context_.make<VkShaderModule>(vk_.vkCreateShaderModule, info,
                                                       vk_.vkDestroyShaderModule, "a shader");
    }
    // Handles count up and are not given out again, so a key in pipelines_ cannot come to mean
    // another program.
    const HostProgram handle{++last_handle_};
    programs_.emplace(handle, std::move(made));
    return handle;
}

void VkDrawing::forget_program(HostProgram program) {
    const auto found = programs_.find(program);
    if (found == programs_.end()) return;
    // The pipelines of this program are handed to commands_ and not destroyed on the spot, because
    // commands already recorded may still use them. The modules can go with the program, as
    // finished pipelines no longer need them.
    for (auto entry = pipelines_.begin(); entry != pipelines_.end();) {
        const bool is_its = entry->first.program == program;
        if (is_its) commands_.keep(std::move(entry->second));
        entry = is_its ? pipelines_.erase(entry) : std::next(entry);
    }
    programs_.erase(found);
}

// --- Players' filters. An error in a filter must not end Ivra.

HostProgram VkDrawing::make_filter_program(const std::string& name, const std::string& vertex,
                                           const std::string& fragment) {
    between_passes("making a program");
    vk::FilterShaders shaders = vk::compile_filter({vertex, fragment, {}});
    if (shaders.block_bytes > limits_.maxUniformBufferRange)
        shaders.objection = "does not link: its uniforms are more than the card takes";
    // A location holds 4 components. With a limit of 64 there are 16 locations, so 15 varyings and
    // gl_Position just fit, while 16 varyings are refused.
    if (shaders.varying_locations + 1 >  // 1 more for gl_Position
        std::min(limits_.maxVertexOutputComponents, limits_.maxFragmentInputComponents) / 4)
        shaders.objection = "does not link: its vertices hand on more than the card takes";
    if (!shaders.objection.empty()) {
        std::fprintf(stderr, "ERROR: filter: %s %s\n", name.c_str(), shaders.objection.c_str());
        return HostProgram::None;
    }
    auto filter = std::make_unique<FilterProgram>();
    filter->uniforms = shaders.uniforms;
    // The new bytes are zero, so a uniform that nobody sets reads as 0.
    filter->values.resize(shaders.block_bytes);
    const auto rows =
        std::ranges::find(shaders.uniforms, vk::filter_window_rows, &vk::FilterShaders::Uniform::name);
    if (rows != shaders.uniforms.end()) filter->window_rows = rows->at;
    // The two corner inputs are recorded under the attribute numbers 0 and 1 that make_pipeline
    // looks up. A missing one stays empty, and the others get constant values.
    for (const vk::FilterShaders::Input& input : shaders.inputs) {
        if (input.name == "VertexCoord")
            filter->corners[0] = input.location;
        else if (input.name == "TexCoord")
            filter->corners[1] = input.location;
        else
            filter->other_inputs.push_back(input.location);
    }
    return keep_program(shaders, std::move(filter));
}

const vk::FilterShaders::Uniform* VkDrawing::uniform(HostProgram program, const std::string& name) const {
    const auto found = programs_.find(program);
    if (found == programs_.end() || !found->second.filter) return nullptr;
    const auto& uniforms = found->second.filter->uniforms;
    // A uniform may be declared under its plain name or with filter_set_prefix before it. The
    // result points into the filter's own list and is valid only while the program lives.
    const auto known = std::ranges::find_if(uniforms, [&](const vk::FilterShaders::Uniform& uniform) {
        return uniform.name == name || uniform.name == vk::filter_set_prefix + name;
    });
    return known == uniforms.end() ? nullptr : &*known;
}

bool VkDrawing::has_uniform(HostProgram program, const std::string& name) const {
    return uniform(program, name) != nullptr;
}

bool VkDrawing::set_uniform(HostProgram program, const std::string& name, std::span<const float> values) {
    const vk::FilterShaders::Uniform* const known = uniform(program, name);
    // An unknown name counts as success. False means that the uniform exists but its type or size
    // does not fit.
    if (!known) return true;
    if (known->kind != Kind::Floats || values.empty() || known->floats != values.size()) return false;
    write_uniform(program, name, *known, bytes_of(values));
    return true;
}

bool VkDrawing::set_uniform(HostProgram program, const std::string& name, int32_t value) {
    const vk::FilterShaders::Uniform* const known = uniform(program, name);
    if (!known) return true;
    if (known->kind == Kind::Floats) return false;
    // For a texture, `at` is an index into slots and not a byte offset. The remainder keeps the
    // slot below texture_slots, for negative values too, as they become large unsigned numbers
    // first.
    if (known->kind == Kind::Texture)
        programs_.at(program).filter->slots.at(known->at) = static_cast<uint32_t>(value) % texture_slots;
    else
        write_uniform(program, name, *known, bytes_of(std::span(&value, 1)));
    return true;
}

void VkDrawing::write_uniform(HostProgram program, const std::string& name,
                              const vk::FilterShaders::Uniform& uniform, std::span<const uint8_t> value) {
    std::vector<uint8_t>& values = programs_.at(program).filter->values;
    std::ranges::copy(value, values.begin() + uniform.at);
    // The names differ only if the uniform was found through filter_set_prefix. Then a flag named
    // with filter_has_prefix, if the shader declares one, is set to 1 to tell it that a value has
    // arrived. The nested call normally ends here, because the flag is found under its plain name.
    if (uniform.name == name) return;
    constexpr int32_t is_set = 1;
    const std::string has = vk::filter_has_prefix + name;
    if (const vk::FilterShaders::Uniform* const flag = this->uniform(program, has))
        write_uniform(program, has, *flag, bytes_of(std::span(&is_set, 1)));
}

}  // namespace ivra
