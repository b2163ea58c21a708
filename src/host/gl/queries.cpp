#include "host/gl/gl_drawing.h"

namespace ivra {

GLuint GlDrawing::Queries::take() {
    if (free.empty()) return all.emplace_back().name();
    const GLuint taken = free.back();
    free.pop_back();
    return taken;
}

void GlDrawing::begin_sample_count() {
    sample_count_ = sample_counts_.take();
    glBeginQuery(GL_ANY_SAMPLES_PASSED, sample_count_);
}

uint32_t GlDrawing::end_sample_count() {
    glEndQuery(GL_ANY_SAMPLES_PASSED);
    return sample_count_;
}

bool GlDrawing::any_samples(uint32_t sample_count) {
    GLuint any = 0;
    glGetQueryObjectuiv(sample_count, GL_QUERY_RESULT, &any);
    sample_counts_.free.push_back(sample_count);
    return any != 0;
}

void GlDrawing::draw_only_after(std::optional<uint32_t> sample_count) {
    if (draws_conditionally_) glEndConditionalRender();
    if (sample_count) glBeginConditionalRender(*sample_count, GL_QUERY_WAIT);
    draws_conditionally_ = sample_count.has_value();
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

bool GlDrawing::take_errors() {
    bool any = false;
    while (glGetError()) any = true;
    return any;
}

}  // namespace ivra
