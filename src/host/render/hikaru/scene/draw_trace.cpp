/*
 * Formats meshes and their state as text and prints them line by line. trace_mesh() looks up the
 * state through the indices in the mesh, so these must be valid for the given list. Each line goes
 * through draw_trace_line(), which adds the prefix and the line end.
 */
#include "host/render/hikaru/scene/draw_trace.h"

#include <cstdarg>
#include <cstdio>

#include "base/text.h"
#include "machine/hikaru/gpu/describe.h"

namespace ivra::hikaru {

namespace {

std::string describe_material(const Material& m) {
    return format_text(
        "#%02X%02X%02X #%02X%02X%02X #%02X%02X%02X,%02X #%04X,%04X,%04X 081=%08X 881=%08X A81=%08X C81=%08X",
        m.diffuse[0], m.diffuse[1], m.diffuse[2], m.ambient[0], m.ambient[1], m.ambient[2], m.specular[0],
        m.specular[1], m.specular[2], m.shininess, m.extra[0], m.extra[1], m.extra[2], m.word_081, m.word_881,
        m.word_A81, m.word_C81);
}

}  // namespace

// Puts each row between bars, with a space between rows but none before the first.
std::string describe_modelview(const Modelview& modelview) {
    std::string text;
    for (const auto& row : modelview.rows)
        text += format_text("%s|%f %f %f %f|", text.empty() ? "" : " ", row[0], row[1], row[2], row[3]);
    return text;
}

// The arguments must match the format exactly as for printf, so a std::string has to be passed as
// c_str().
void draw_trace_line(const char* format, ...) {
    std::fputs("\tdraw: ", stdout);
    std::va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::fputc('\n', stdout);
}

// The address serves only as a label that ties the first two lines together. The state lines carry
// the serial number instead. A mesh with 12 triangles is shown with 36 vertices.
void trace_mesh(const DisplayList& list, const Mesh& mesh) {
    const auto* const address = static_cast<const void*>(&mesh);
    draw_trace_line("==== DRAWING MESH @%p (#vertices=%u #instances=%u 103alpha=%.3f addr=%08X) ====",
                    address, mesh.triangles * 3, mesh.instances, mesh.alpha, mesh.open_address);
    draw_trace_line("MESH @%p #instances = %u", address, mesh.instances);
    const auto state = [&](const char* name, const std::string& text) {
        draw_trace_line("MESH %u %s %s", mesh.serial, name, text.c_str());
    };
    state("vp: ", describe_viewport(list.viewports[mesh.viewport]));
    // A mesh with several instances has one modelview for each, in a row. This prints the first.
    state("mv: ", describe_modelview(list.modelviews[mesh.modelview]));
    state("mat:", describe_material(list.materials[mesh.material]));
    state("tex:", describe_texhead(list.texheads[mesh.texhead]));
    state("ls: ", describe_light(list.lightsets[mesh.lightset]));
}

}  // namespace ivra::hikaru
