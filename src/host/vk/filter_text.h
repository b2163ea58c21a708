// Rewrites players' filters for Vulkan. Filters are written for OpenGL, sometimes with very old keywords.
// They may also give a uniform an initial value, which Vulkan forbids.
//
//     attribute vec2 place;         in vec2 place;
//     varying vec2 at;              out vec2 at;      (in the fragment shader: in)
//     texture2D(picture, at)        texture(picture, at)
//     uniform float glow = 0.5;     uniform float ivra_set_glow; uniform int ivra_has_glow;
//                                   float glow = ivra_has_glow != 0 ? ivra_set_glow : 0.5;
//
// gl_FragColor and gl_FragData become outputs. Vulkan counts the window's rows from the top, but OpenGL
// counts them from the bottom. So gl_FragCoord becomes ivra_place, and dFdy becomes ivra_dFdy.
#pragma once

#include <string>

namespace ivra::vk {

// A uniform with an initial value becomes two uniforms. ivra_set_NAME holds the value, and ivra_has_NAME says
// whether the value was set.
constexpr const char* filter_set_prefix = "ivra_set_";
constexpr const char* filter_has_prefix = "ivra_has_";

// This uniform is a float: the window's height, or 0 if the pass draws into a picture.
constexpr const char* filter_window_rows = "ivra_rows";

std::string with_new_version(std::string text);  // raises GLSL versions before 140 to 140

// Rewrites a shader as shown at the top of this file. The shader must already be preprocessed.
std::string with_new_words(const std::string& text, bool is_vertex);

}  // namespace ivra::vk
