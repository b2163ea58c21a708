// Leaks that are ignored in tests that use SDL.
#pragma once

// Some libraries keep memory until the program ends: D-Bus (which SDL uses), Vulkan's validation layer and
// Mesa's drivers. If Ivra itself forgets to free a Vulkan object, the validation layer reports that.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() {
    return "leak:libdbus\nleak:libVkLayer_khronos_validation\nleak:libvulkan_lvp\n"
           "leak:libgallium\nleak:swrast_dri\nleak:libGLX_mesa\n";
}
