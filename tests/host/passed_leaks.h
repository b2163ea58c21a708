// What the search for leaks is to pass over, in tests that use SDL.
#pragma once

// SDL talks to the desktop through the first library, and the others check Vulkan and draw. They keep some
// memory to the end; what Ivra forgets to give back to Vulkan is told by its checks.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() {
    return "leak:libdbus\nleak:libVkLayer_khronos_validation\nleak:libvulkan_lvp\n"
           "leak:libgallium\nleak:swrast_dri\nleak:libGLX_mesa\n";
}
