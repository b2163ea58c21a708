#include "fragment_lists.glsl"
#include "translucent_blending.glsl"

#include "sort.glsl"
