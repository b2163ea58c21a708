// Leaks that are ignored in tests that use SDL.
#pragma once

// SDL talks to the desktop through the first library. The second checks calls of Vulkan, and the others draw.
// All keep some memory until the program ends. If Ivra forgets to free something of Vulkan's, the second
// library reports that itself.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() {
    return "leak:libdbus\nleak:libVkLayer_khronos_validation\nleak:libvulkan_lvp\n"
           "leak:libgallium\nleak:swrast_dri\nleak:libGLX_mesa\n";
}
