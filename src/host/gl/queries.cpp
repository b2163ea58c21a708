/*
 * Runs occlusion queries and time stamps on query objects that are used again and again. take()
 * hands out a name, and any_samples_passed() or forget_stamp() puts it back, after which the
 * caller must no longer use it.
 */
#include "host/gl/gl_drawing.h"

namespace ivra {

// `all` owns the objects, while `free` only lists the names that are not in use.
GLuint GlDrawing::Queries::take() {
    if (free.empty()) return all.emplace_back().name();
    const GLuint taken = free.back();
    free.pop_back();
    return taken;
}

void GlDrawing::begin_occlusion_query() {
    occlusion_query_ = occlusion_queries_.take();
    glBeginQuery(GL_ANY_SAMPLES_PASSED, occlusion_query_);
}

uint32_t GlDrawing::end_occlusion_query() {
    glEndQuery(GL_ANY_SAMPLES_PASSED);
    return occlusion_query_;
}

// Waits until the result is there. The query is free again afterwards, so its result can be read
// only once.
bool GlDrawing::any_samples_passed(uint32_t query) {
    GLuint any = 0;
    glGetQueryObjectuiv(query, GL_QUERY_RESULT, &any);
    occlusion_queries_.free.push_back(query);
    return any != 0;
}

void GlDrawing::draw_only_if_passed(std::optional<uint32_t> query) {
    // OpenGL does not allow conditional rendering to be nested, so the old condition ends first.
    // An empty `query` makes draws unconditional again.
    if (draws_conditionally_) glEndConditionalRender();
    if (query) glBeginConditionalRender(*query, GL_QUERY_WAIT);
    draws_conditionally_ = query.has_value();
}

bool GlDrawing::has_stamps() const {
    GLint bits = 0;
    glGetQueryiv(GL_TIMESTAMP, GL_QUERY_COUNTER_BITS, &bits);
    return bits > 0;
}

uint32_t GlDrawing::make_stamp() {
    const GLuint stamp = stamps_.take();
    glQueryCounter(stamp, GL_TIMESTAMP);
    return stamp;
}

// Does not wait, unlike stamp_time(), which blocks until the card has reached the stamp.
bool GlDrawing::stamp_ready(uint32_t stamp) {
    GLuint ready = 0;
    glGetQueryObjectuiv(stamp, GL_QUERY_RESULT_AVAILABLE, &ready);
    return ready != 0;
}

uint64_t GlDrawing::stamp_time(uint32_t stamp) {
    GLuint64 time = 0;
    glGetQueryObjectui64v(stamp, GL_QUERY_RESULT, &time);
    return time;
}

void GlDrawing::forget_stamp(uint32_t stamp) {
    stamps_.free.push_back(stamp);
}

void GlDrawing::flush() {
    glFlush();
}

void GlDrawing::check_errors(const char* step) {
    gl_check_error(step);
}

// OpenGL can hold several errors, and each call takes one, so the loop runs until none is left.
bool GlDrawing::take_errors() {
    bool any = false;
    while (glGetError()) any = true;
    return any;
}

}  // namespace ivra
