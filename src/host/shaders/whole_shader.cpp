/*
 * Joins the parts so that the prelude and the defines come before the shader code that uses them.
 */
#include "host/shaders/shader_texts.h"

namespace ivra {

std::string whole_shader(std::string_view file_or_text, std::string_view defines) {
    const bool is_text = file_or_text.find('\n') != std::string_view::npos;
    std::string whole(shader_text("prelude.glsl"));
    whole += defines;
    // Restarts the line count, so errors refer to the shader's own lines. `defines` must end with
    // a line end, or this directive would join its last line.
    whole += "#line 1\n";
    whole += is_text ? file_or_text : shader_text(file_or_text);
    return whole;
}

}  // namespace ivra
