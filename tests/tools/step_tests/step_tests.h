// Public single-step test vectors: folders with a file for each instruction. Each file has many cases, with
// the processor's state before and after the instruction.
#pragma once

#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/fatal.h"

namespace ivra {

struct StepSummary {
    unsigned passed = 0;
    unsigned failed = 0;
    unsigned skipped = 0;
    std::string first_difference = {};
};

// Calls `run`. False if it stopped with a fatal error, which would normally end the whole program. The error
// message is not printed.
template <class Function>
bool runs_to_its_end(Function run) {
    struct Ended {};
    static std::FILE* const nowhere = std::fopen("/dev/null", "w");
    std::FILE* const errors = std::exchange(stderr, nowhere);
    set_fatal_hook([](const char*) { throw Ended{}; });
    bool ended = true;
    try {
        run();
    } catch (const Ended&) {
        ended = false;
    }
    set_fatal_hook(nullptr);
    stderr = errors;
    return ended;
}

// The test vectors for one processor, and the function that runs them.
struct StepTests {
    std::string_view processor;
    std::string_view ending;  // the ending of the vectors' file names
    StepSummary (*run_file)(const std::filesystem::path&);
};

// A damaged file counts as one failure.
inline StepSummary run_step_file(const StepTests& tests, const std::filesystem::path& file) {
    try {
        return tests.run_file(file);
    } catch (const std::exception& error) {
        return {.failed = 1, .first_difference = std::string("the file is damaged: ") + error.what()};
    }
}

// Runs all files, and adds up the results. Prints the name of each file that has failures.
inline StepSummary run_step_folder(const StepTests& tests, const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().string().ends_with(tests.ending)) files.push_back(entry.path());
    }
    std::ranges::sort(files);
    StepSummary all;
    for (const auto& file : files) {
        const StepSummary summary = run_step_file(tests, file);
        all.passed += summary.passed;
        all.failed += summary.failed;
        all.skipped += summary.skipped;
        if (summary.failed == 0) continue;
        std::printf("%s: %u failed, the first: %s\n", file.filename().c_str(), summary.failed,
                    summary.first_difference.c_str());
    }
    return all;
}

}  // namespace ivra
