#include "base/log.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdarg>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <unordered_set>

#include "platform/descriptor.h"

#ifdef __SANITIZE_ADDRESS__
// If a sanitizer finds an error, these options make it end the program with a signal. log_fatal_signal() then
// waits a moment, so that the sanitizer's report still reaches the log.
extern "C" const char* __asan_default_options() {
    return "abort_on_error=1:handle_segv=2";
}
extern "C" const char* __ubsan_default_options() {
    return "abort_on_error=1";
}
#endif

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr uint64_t largest_log = 64 << 20;
constexpr std::string_view end_line = "\n[ivra.log stops here, at its largest; the terminal has all]\n";

// Standard output or standard error. A pipe sends the printed text to a thread, which copies it to the
// terminal and the log file.
struct Stream {
    int target;
    std::FILE* stdio;
    Descriptor pipe;
    Descriptor terminal;
    std::thread thread;
    bool done = false;
};

class Log {
public:
    bool start(const std::string& path);
    void stop();

private:
    void attach(Stream& stream);
    void tee(Stream& stream);
    void write(std::string_view bytes);

    std::mutex lock_;  // guards `file_`, `room_`, `full_` and each stream's `done`
    std::condition_variable changed_;
    Descriptor file_;
    uint64_t room_ = largest_log;
    bool full_ = false;
    bool running_ = false;
    std::array<Stream, 2> streams_{Stream{standard_output, stdout, {}, {}, {}},
                                   Stream{standard_error, stderr, {}, {}, {}}};
};

// Never destroyed: a thread may still print while the program ends.
Log& the_log() {
    static Log& log = *new Log;
    return log;
}

void log_fatal_signal(int signal) {
    std::this_thread::sleep_for(300ms);  // gives the last lines time to reach the file
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void keep_previous(const std::string& path) {
    constexpr std::string_view ending = ".log";
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(path, ignored)) return;
    const std::string previous = path.ends_with(ending)
                                     ? path.substr(0, path.size() - ending.size()) + "-previous.log"
                                     : path + ".previous";
    std::filesystem::rename(path, previous, ignored);
}

bool Log::start(const std::string& path) {
    if (path.empty() || running_) return false;
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    keep_previous(path);
    file_ = Descriptor::create_file(path);
    if (!file_) {
        std::fprintf(stderr, "ERROR: log: '%s' cannot be written\n", path.c_str());
        return false;
    }
    for (Stream& stream : streams_) attach(stream);
    // Writes each line in one piece. Otherwise, an error line could appear in the middle of another line.
    std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
    running_ = true;
    for (const auto at_end : {std::atexit, std::at_quick_exit}) at_end([] { the_log().stop(); });
    for (const int signal : {SIGABRT, SIGSEGV, SIGFPE, SIGILL}) std::signal(signal, log_fatal_signal);
    return true;
}

void Log::attach(Stream& stream) {
    std::fflush(stream.stdio);
    Pipe pipe = make_pipe();
    Descriptor terminal = Descriptor::duplicate(stream.target);
    if (!pipe.write_end || !pipe.write_end.duplicate_onto(stream.target)) return;
    stream.pipe = std::move(pipe.read_end);
    stream.terminal = std::move(terminal);
    stream.thread = std::thread([this, &stream] { tee(stream); });
}

void Log::tee(Stream& stream) {
    char buffer[4096];
    while (true) {
        const std::string_view bytes = stream.pipe.read(buffer, sizeof buffer);
        if (bytes.empty()) break;
        if (stream.terminal) stream.terminal.write(bytes);
        write(bytes);
    }
    const std::lock_guard hold(lock_);
    stream.done = true;
    changed_.notify_all();
}

void Log::write(std::string_view bytes) {
    const std::lock_guard hold(lock_);
    if (!file_ || full_) return;
    full_ = bytes.size() > room_;
    const std::string_view fits = bytes.substr(0, room_);
    file_.write(fits);
    room_ -= fits.size();
    if (full_) file_.write(end_line);
}

void Log::stop() {
    std::fflush(stdout);
    std::fflush(stderr);
    for (const Stream& stream : streams_) {
        if (stream.pipe) stream.terminal.duplicate_onto(stream.target);
    }
    // Waits until the threads have copied the last lines. A thread cannot end while a child process keeps its
    // pipe open, so the wait has a time limit.
    std::unique_lock hold(lock_);
    changed_.wait_for(hold, 500ms, [this] {
        return std::ranges::all_of(streams_, [](const Stream& s) { return s.done || !s.thread.joinable(); });
    });
    for (Stream& stream : streams_) {
        if (!stream.thread.joinable()) continue;
        stream.done ? stream.thread.join() : stream.thread.detach();
    }
    file_ = {};
}

// Filters out repeated texts. Also limits the number of different texts per format.
class RepeatFilter {
public:
    bool tells(const char* format, std::string_view text) {
        const std::lock_guard hold(lock_);
        if (tell_all_) return true;
        unsigned& texts = per_format_[format];
        if (texts == most_texts || !logged_.emplace(text).second) {
            ++left_out_;
            return false;
        }
        ++texts;
        return true;
    }
    bool shows_repeats() {
        const std::lock_guard hold(lock_);
        if (!tell_all_) ++left_out_;
        return tell_all_;
    }
    void reset(bool tell_all) {
        const std::lock_guard hold(lock_);
        tell_all_ = tell_all;
        logged_.clear();
        per_format_.clear();
        left_out_ = 0;
    }
    bool tells_all() {
        const std::lock_guard hold(lock_);
        return tell_all_;
    }
    uint32_t take_left_out() {
        const std::lock_guard hold(lock_);
        return std::exchange(left_out_, 0);
    }

private:
    static constexpr unsigned most_texts = 8;
    std::mutex lock_;
    bool tell_all_ = false;
    std::unordered_set<std::string> logged_;
    std::unordered_map<const char*, unsigned> per_format_;
    uint32_t left_out_ = 0;
};

RepeatFilter& repeat_filter() {
    static RepeatFilter& filter = *new RepeatFilter;
    return filter;
}

}  // namespace

bool log_start(const std::string& path) {
    return the_log().start(path);
}

int log_once_printf(std::FILE* stream, const char* format, ...) {
    char text[512];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return log_once_check(format, text) ? std::fprintf(stream, "%s", text) : 0;
}

bool log_once_check(const char* format, std::string_view text) {
    return repeat_filter().tells(format, text);
}
bool log_shows_repeats() {
    return repeat_filter().shows_repeats();
}
void log_once_reset(bool tell_all) {
    repeat_filter().reset(tell_all);
}
bool log_is_verbose() {
    return repeat_filter().tells_all();
}
uint32_t log_once_take_left_out() {
    return repeat_filter().take_left_out();
}

}  // namespace ivra
