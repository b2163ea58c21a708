/*
 * Turns the GLSL texts of a program's stages into SPIR-V and reads from the linked program which
 * slots, uniforms and locations it uses. The constructor of Program does the compiling and linking
 * and stops at the first mistake, so its results count only while objection() is empty. Ivra's own
 * shaders are parsed as they stand. Filters are first rewritten for Vulkan and get bindings and
 * locations from the compiler; describe_filter() and stage_needs() then decide whether the result
 * is acceptable.
 */
#include "host/vk/compiler.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <glslang/build_info.h>
#if GLSLANG_VERSION_MAJOR < 15
#include <glslang/MachineIndependent/iomapper.h>
#endif

#include <algorithm>
#include <memory>
#include <optional>

#include "host/render/drawing.h"
#include "host/render/filter/source.h"
#include "host/vk/filter_text.h"
#include "host/vk/stage_needs.h"

namespace ivra::vk {

namespace {

// Keep this order in step with stage_names, in_order() and Shaders::stages, because one index
// serves them all.
constexpr std::array<EShLanguage, 3> languages = {EShLangVertex, EShLangFragment, EShLangGeometry};
constexpr int version = 140;  // the GLSL version of shaders without a #version line
constexpr std::array<const char*, 3> stage_names = {"vertex", "fragment", "geometry"};

// The compiler uses OpenGL's numbers for types.
constexpr int float_1 = 0x1406, float_2 = 0x8B50, float_4 = 0x8B52, matrix_4 = 0x8B5C;
constexpr int whole = 0x1404, truth = 0x8B56, flat_texture = 0x8B5E;
constexpr int first_image = 0x904C, last_image = 0x906C;

// The compiler puts all uniforms that are declared outside of blocks into a block with this name. A texture
// with the same name would crash the compiler, so the name contains a space.
constexpr const char* loose_uniforms = "loose uniforms";

constexpr uint32_t no_location = 0xFFF;
constexpr uint32_t most_inputs = 16, most_outputs = 4;  // every card has at least this many

// Before version 15 of glslang, these functions need its internal headers.
#if GLSLANG_VERSION_MAJOR < 15
uint32_t location_of(const glslang::TObjectReflection& variable) {
    return variable.getType()->getQualifier().layoutLocation;
}

// Must run after linking and before reflection. The resolver starts from the vertex stage, so a
// filter needs one.
bool number_inputs_and_outputs(glslang::TProgram& program) {
    glslang::TDefaultGlslIoResolver resolver(*program.getIntermediate(EShLangVertex));
    glslang::TGlslIoMapper mapper;
    return program.mapIO(&resolver, &mapper);
}
#else
uint32_t location_of(const glslang::TObjectReflection& variable) {
    return variable.layoutLocation();
}

bool number_inputs_and_outputs(glslang::TProgram& program) {
    const std::unique_ptr<glslang::TIoMapResolver> resolver(program.getGlslIoResolver(EShLangVertex));
    const std::unique_ptr<glslang::TIoMapper> mapper(glslang::GetGlslIoMapper());
    return program.mapIO(resolver.get(), mapper.get());
}
#endif

std::array<const std::string*, 3> in_order(const StageTexts& texts) {
    return {&texts.vertex, &texts.fragment, &texts.geometry};
}

enum class Source { Own, Filter };

// Compiles and links the shaders of a program.
class Program {
public:
    Program(const StageTexts& texts, Source source) : source_(source) {
        static const Compiler compiler;
        // The program is made here and not with the other members, so that the compiler's setup,
        // which runs once for the whole process, comes before the first TProgram.
        program_.emplace();
        // A stage without text is left out. getIntermediate() is then null for it, and stages()
        // leaves its vector empty.
        for (size_t i = 0; i < languages.size() && objection_.empty(); ++i)
            if (const std::string& text = *in_order(texts)[i]; !text.empty()) add(i, text);
        if (objection_.empty() && !link()) object("does not link: ", program_->getInfoLog());
    }

    const std::string& objection() const { return objection_; }
    glslang::TProgram& linked() { return *program_; }

    std::array<std::vector<uint32_t>, 3> stages() {
        std::array<std::vector<uint32_t>, 3> made;
        for (size_t i = 0; i < languages.size(); ++i)
            if (const glslang::TIntermediate* const stage = program_->getIntermediate(languages[i]))
                glslang::GlslangToSpv(*stage, made[i]);
        return made;
    }

private:
    struct Compiler {
        Compiler() { glslang::InitializeProcess(); }
        ~Compiler() { glslang::FinalizeProcess(); }
    };

    // Translates the shader into Vulkan's GLSL. Returns an empty text if the shader has a mistake.
    // `objection_` then describes the mistake.
    std::string preprocessed(size_t stage, const std::string& text) {
        glslang::TShader shader(languages[stage]);
        const std::string whole_text = with_new_version(text);
        // setStrings() keeps only the pointer, so the text needs a variable that lives until
        // preprocess() is done.
        const char* start = whole_text.c_str();
        shader.setStrings(&start, 1);
        std::string result;
        glslang::TShader::ForbidIncluder no_includes;
        if (!shader.preprocess(GetDefaultResources(), version, ENoProfile, false, false, EShMsgDefault,
                               &result, no_includes)) {
            object(stage, shader);
            return {};
        }
        // Works on the preprocessed text, in which macros are expanded, so that words from a macro
        // are changed too.
        result = with_new_words(result, languages[stage] == EShLangVertex);
        // Checks the shader by OpenGL's rules first. With Vulkan's rules, some mistakes crash the compiler.
        glslang::TShader checked(languages[stage]);
        start = result.c_str();
        checked.setStrings(&start, 1);
        if (checked.parse(GetDefaultResources(), version, false, EShMsgDefault)) return result;
        object(stage, checked);
        return {};
    }

    // Keeps only the first error of a filter, but all errors of Ivra's own shaders.
    void object(const std::string& what, const std::string& log) {
        objection_ = what + (source_ == Source::Filter ? filter_first_error(log) : log);
    }
    // For stage 1, the objection begins with "(fragment) does not build: ", followed by the
    // compiler's log.
    void object(size_t stage, glslang::TShader& shader) {
        object(std::string("(") + stage_names[stage] + ") does not build: ", shader.getInfoLog());
    }

    void add(size_t stage, const std::string& given) {
        const std::string text = source_ == Source::Filter ? preprocessed(stage, given) : given;
        if (text.empty()) return;
        const EShLanguage language = languages[stage];
        glslang::TShader& shader = *shaders_.emplace_back(std::make_unique<glslang::TShader>(language));
        const char* const start = text.c_str();
        shader.setStrings(&start, 1);
        shader.setEnvInput(glslang::EShSourceGlsl, language, glslang::EShClientVulkan, 100);
        // Vulkan 1.1 accepts SPIR-V up to version 1.3, so these two targets belong together.
        shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_1);
        shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_3);
        if (source_ == Source::Filter) {
            // Vulkan's GLSL forbids numbers outside of blocks. The relaxed rules accept them and
            // gather them in one block, here at binding 0 of Set::Blocks. Bindings and locations
            // that a filter leaves out are filled in when the inputs and outputs are mapped.
            shader.setEnvInputVulkanRulesRelaxed();
            shader.setAutoMapBindings(true);
            shader.setAutoMapLocations(true);
            shader.setGlobalUniformBlockName(loose_uniforms);
            shader.setGlobalUniformSet(static_cast<unsigned>(Set::Blocks));
            shader.setGlobalUniformBinding(0);
            // A list with a single entry gives the descriptor set for resources that name none.
            // Set::Textures is 1, so the entry is "1".
            shader.setResourceSetBinding({std::to_string(static_cast<int>(Set::Textures))});
        }
        constexpr auto rules = static_cast<EShMessages>(EShMsgSpvRules | EShMsgVulkanRules);
        if (!shader.parse(GetDefaultResources(), version, false, rules)) object(stage, shader);
        program_->addShader(&shader);
    }

    // The order matters: mapping needs the linked stages, and reflection comes last because
    // slots_of() and describe_filter() read the chosen bindings and locations from it.
    bool link() {
        if (!program_->link(EShMsgDefault)) return false;
        // Chooses the locations of all inputs and outputs together, so that each input gets the same location
        // as the matching output of the previous stage.
        if (source_ == Source::Filter && !number_inputs_and_outputs(*program_)) return false;
        // Separate buffers keep storage blocks out of the list of uniform blocks, so that
        // slots_of() can tell them apart. With all variables reflected, an output that the shader
        // declares but doesn't use is listed too.
        return program_->buildReflection(EShReflectionDefault | EShReflectionSeparateBuffers |
                                         EShReflectionAllIOVariables);
    }

    const Source source_;
    // The program keeps only bare pointers to its shaders. They are owned here, each at an address
    // that stays the same when the vector grows.
    std::vector<std::unique_ptr<glslang::TShader>> shaders_;
    std::optional<glslang::TProgram> program_;  // must come after the shaders, so that it is destroyed first
    std::string objection_;
};

Shaders::Slots slots_of(glslang::TProgram& program) {
    Shaders::Slots slots;
    for (int i = 0; i < program.getNumUniformVariables(); ++i) {
        const glslang::TObjectReflection& variable = program.getUniform(i);
        if (variable.getBinding() < 0) continue;  // a member of a block
        const auto binding = static_cast<uint32_t>(variable.getBinding());
        // Images count from first_image_binding: one at binding 6 sets bit 6 - 4 = 2 of `images`.
        // A texture at binding 6 sets bit 6 of `textures`. An image below binding 4 would make the
        // shift negative.
        if (variable.glDefineType >= first_image && variable.glDefineType <= last_image)
            slots.images |= 1u << (binding - first_image_binding);
        else
            slots.textures |= 1u << binding;
    }
    for (int i = 0; i < program.getNumUniformBlocks(); ++i)
        slots.blocks |= 1u << program.getUniformBlock(i).getBinding();
    for (int i = 0; i < program.getNumBufferBlocks(); ++i)
        slots.storages |= 1u << program.getBufferBlock(i).getBinding();
    // These are the outputs of the last stage, normally the fragment shader. Locations 0 and 2
    // give targets = 1 + 4 = 5. An output such as gl_FragDepth has no location and must be
    // skipped, because a shift by 0xFFF is undefined.
    for (int i = 0; i < program.getNumPipeOutputs(); ++i) {
        const uint32_t location = location_of(program.getPipeOutput(i));
        if (location != no_location) slots.targets |= 1u << location;
    }
    return slots;
}

// The numbers of the vector types follow each other: a vec3 is 0x8B51, which gives 0x8B51 - 0x8B50
// + 2 = 3. Types not handled here, such as int or mat3, give 0, and add_uniform() still accepts
// them.
uint32_t floats_of(int type) {
    if (type == float_1) return 1;
    if (type >= float_2 && type <= float_4) return static_cast<uint32_t>(type - float_2 + 2);
    return type == matrix_4 ? 16 : 0;
}

// Adds a filter's uniform. Returns an error message if filters can't have such a uniform.
std::string add_uniform(const glslang::TObjectReflection& uniform, FilterShaders& shaders) {
    const int type = uniform.glDefineType;
    // Ignores unused textures, which have no slot.
    if (type == flat_texture && uniform.getBinding() < 0) return {};
    // All types up to `matrix_4` are numbers, vectors or matrices. The only other type that filters can have
    // is a 2D texture.
    if (type > matrix_4 && type != flat_texture)
        return uniform.name + " is neither a number nor a flat texture";
    using Kind = FilterShaders::Kind;
    const Kind kind = type == flat_texture             ? Kind::Texture
                      : type == whole || type == truth ? Kind::Whole
                                                       : Kind::Floats;
    const auto at = static_cast<uint32_t>(kind == Kind::Texture ? uniform.getBinding() : uniform.offset);
    if (kind == Kind::Texture && uniform.size > 1) return uniform.name + " is a list of textures";
    if (kind == Kind::Texture && at >= Drawing::texture_slots)
        return uniform.name + " has none of the 16 places for textures";
    // A vec4 at offset 16 of the block is stored with 4 floats and at = 16. A texture in slot 2
    // has 0 floats and at = 2.
    shaders.uniforms.push_back({uniform.name, kind, floats_of(type), at});
    return {};
}

std::string describe_filter(glslang::TProgram& program, FilterShaders& shaders) {
    if (program.getNumBufferBlocks() || program.getNumUniformBlocks() > 1)
        return "a filter has loose uniforms only";
    // Without loose numbers there is no block, and block_bytes stays 0. A name in GLSL can't
    // contain a space, so only the compiler's own block passes the test of the name.
    if (program.getNumUniformBlocks() == 1) {
        const glslang::TObjectReflection& block = program.getUniformBlock(0);
        if (block.name != loose_uniforms) return "a filter has loose uniforms only";
        shaders.block_bytes = static_cast<uint32_t>(block.size);
    }
    for (int i = 0; i < program.getNumUniformVariables(); ++i)
        if (const std::string why = add_uniform(program.getUniform(i), shaders); !why.empty()) return why;
    for (int i = 0; i < program.getNumPipeInputs(); ++i) {
        const glslang::TObjectReflection& input = program.getPipeInput(i);
        const uint32_t location = location_of(input);
        if (location == no_location) continue;
        if (location >= most_inputs) return input.name + " has none of the 16 places for inputs";
        shaders.inputs.push_back({input.name, location});
    }
    for (int i = 0; i < program.getNumPipeOutputs(); ++i) {
        const glslang::TObjectReflection& output = program.getPipeOutput(i);
        const uint32_t location = location_of(output);
        // no_location is itself greater than most_outputs, so without the first test, gl_FragDepth
        // would be refused.
        if (location != no_location && location >= most_outputs)
            return output.name + " has none of the 4 places for outputs";
    }
    return {};
}

}  // namespace

Shaders compile_shaders(const StageTexts& texts) {
    Program program(texts, Source::Own);
    if (!program.objection().empty()) return {{}, {}, program.objection()};
    return {slots_of(program.linked()), program.stages(), {}};
}

FilterShaders compile_filter(const StageTexts& texts) {
    FilterShaders shaders;
    Program program(texts, Source::Filter);
    shaders.objection = program.objection();
    if (!shaders.objection.empty()) return shaders;
    if (const std::string why = describe_filter(program.linked(), shaders); !why.empty()) {
        shaders.objection = "does not link: " + why;
        return shaders;
    }
    // Must follow describe_filter(), which has limited the texture slots and output locations that
    // slots_of() uses as shift distances.
    shaders.slots = slots_of(program.linked());
    shaders.stages = program.stages();
    // From here on, an objection no longer ends the function: slots and stages stay filled, so
    // callers must look at `objection`. A later check replaces the message of an earlier one.
    if (!stage_needs(shaders.stages[1]).sets_colour)
        shaders.objection = "does not link: it puts out no colour";
    for (const std::vector<uint32_t>& stage : shaders.stages) {
        const StageNeeds needs = stage_needs(stage);
        if (needs.uses_rare_features) shaders.objection = "does not link: it uses what not every card has";
        if (needs.has_texture_in_struct) shaders.objection = "does not link: it has a texture in a struct";
    }
    shaders.varying_locations = stage_needs(shaders.stages[0]).outputs;
    return shaders;
}

const char* compiler_name() {
// Two steps are needed because # takes its argument unexpanded: IVRA_TEXT_OF alone would give the
// text "GLSLANG_VERSION_MAJOR" instead of its number. The neighbouring texts then join into one
// constant, which callers don't free.
#define IVRA_TEXT_OF(number) #number
#define IVRA_NUMBER(number) IVRA_TEXT_OF(number)
    return "glslang " IVRA_NUMBER(GLSLANG_VERSION_MAJOR) "." IVRA_NUMBER(
        GLSLANG_VERSION_MINOR) "." IVRA_NUMBER(GLSLANG_VERSION_PATCH);
#undef IVRA_NUMBER
#undef IVRA_TEXT_OF
}

}  // namespace ivra::vk
