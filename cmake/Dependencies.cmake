# Defines a target named ivra_dep::NAME for each library that Ivra uses.

execute_process(COMMAND tools/setup --where WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
  OUTPUT_VARIABLE IVRA_DEPS OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
set(IVRA_DEPS "${IVRA_DEPS}" CACHE INTERNAL "What ./play compares")

function(ivra_missing NAME)
  message(FATAL_ERROR "${NAME} is missing: run tools/setup")
endfunction()

find_package(PkgConfig QUIET)
if(NOT PKG_CONFIG_FOUND)
  ivra_missing(pkgconf)
endif()

# Defines ivra_dep::NAME from packages that are installed on the system.
function(ivra_packages NAME)
  pkg_check_modules(IVRA_${NAME} QUIET IMPORTED_TARGET ${ARGN})
  if(NOT IVRA_${NAME}_FOUND)
    ivra_missing("One of ${ARGN}")
  endif()
  add_library(ivra_dep::${NAME} ALIAS PkgConfig::IVRA_${NAME})
endfunction()

# Defines ivra_dep::NAME from a static library that tools/setup has built.
function(ivra_built NAME)
  set(LIBRARY ${IVRA_DEPS}/${NAME}/lib/lib${NAME}.a)
  if(NOT EXISTS ${LIBRARY})
    ivra_missing(${NAME})
  endif()
  add_library(ivra_dep::${NAME} STATIC IMPORTED)
  set_target_properties(ivra_dep::${NAME} PROPERTIES
    IMPORTED_LOCATION ${LIBRARY} INTERFACE_INCLUDE_DIRECTORIES ${IVRA_DEPS}/${NAME}/include)
endfunction()

ivra_packages(zip libzip zlib)
ivra_packages(jansson jansson)
ivra_packages(glew glew gl)
ivra_packages(png libpng)
ivra_packages(udev libudev)
ivra_packages(fontconfig fontconfig)
ivra_packages(x11 x11)
ivra_packages(gtest gtest_main gmock)
ivra_built(sevenzip)

# glslang compiles the shaders for Vulkan.
find_package(Threads REQUIRED)
find_package(SPIRV-Tools-opt QUIET CONFIG)
find_package(glslang QUIET CONFIG)
if(NOT glslang_FOUND)
  ivra_missing(glslang)
endif()
add_library(ivra_dep::glslang INTERFACE IMPORTED)
target_link_libraries(ivra_dep::glslang INTERFACE
  glslang::glslang glslang::SPIRV glslang::glslang-default-resource-limits)

# tools/setup builds SDL with a patch. With the system's SDL, Ivra may freeze when a sound device is unplugged.
set(SDL3_DIR ${IVRA_DEPS}/sdl3/lib/cmake/SDL3)
find_package(SDL3 QUIET CONFIG NO_DEFAULT_PATH)
if(NOT SDL3_FOUND)
  ivra_missing(SDL3)
endif()
add_library(ivra_dep::sdl3 INTERFACE IMPORTED)
target_link_libraries(ivra_dep::sdl3 INTERFACE SDL3::SDL3)
target_include_directories(ivra_dep::sdl3 SYSTEM INTERFACE
  $<TARGET_PROPERTY:SDL3::Headers,INTERFACE_INCLUDE_DIRECTORIES>)

ivra_built(imgui)
set_target_properties(ivra_dep::imgui PROPERTIES INTERFACE_LINK_LIBRARIES ivra_dep::sdl3)

# The menu's font is in a different folder on each system.
file(GLOB_RECURSE IVRA_MENU_FONT /usr/share/fonts/*/DejaVuSans.ttf)
if(NOT IVRA_MENU_FONT)
  ivra_missing("The font DejaVu Sans")
endif()
list(GET IVRA_MENU_FONT 0 IVRA_MENU_FONT)
