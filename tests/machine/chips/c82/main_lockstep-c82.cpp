// Runs COUNT random programs on a TMS320C82 with and without shortcuts. Stops at the first program that gives
// different results:
//
//     lockstep-c82 KIND SEED COUNT [SHORTCUTS]
//
// KIND is pps, mp, all or waiting. SEED is the first program's number. SHORTCUTS contains the letters of the
// shortcuts to use: w (waiting), m (translated MP) and p (translated PPs). The program with different results
// is shortened as far as possible, and printed.
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "machine/chips/c82/random_programs.h"
#include "machine/chips/c82/smaller_programs.h"

using namespace ivra;

int main(int count, char** arguments) {
    if (count < 4) return 2;
    constexpr std::string_view kinds[] = {"pps", "mp", "all", "waiting"};
    const auto kind = std::ranges::find(kinds, arguments[1]) - std::begin(kinds);
    const uint64_t first = std::strtoull(arguments[2], nullptr, 0),
                   cases = std::strtoull(arguments[3], nullptr, 0);
    const std::string_view chosen = count > 4 ? arguments[4] : "wmp";
    const C82::Shortcuts shortcuts{chosen.find('w') != chosen.npos, chosen.find('m') != chosen.npos,
                                   chosen.find('p') != chosen.npos};
    const auto program = [&](uint64_t seed) {
        return C82RandomPrograms::make(static_cast<C82RandomPrograms::Kind>(kind), seed);
    };
    C82Lockstep lockstep(shortcuts);
    uint64_t cycles = 0;
    for (uint64_t seed = first; seed < first + cases; ++seed) {
        const LockstepCase c = program(seed);
        for (const auto& step : c.steps) cycles += step.cycles;
        const LockstepDifference found = lockstep.run(c);
        if (found.text.empty()) continue;
        std::printf("seed %llu differs after step %zu:%s\n", static_cast<unsigned long long>(seed),
                    found.step, found.text.c_str());
        std::fflush(stdout);
        // The difference may depend on programs that were translated before.
        LockstepPrograms programs{c};
        while (first_difference(programs, shortcuts).text.empty()) {
            const uint64_t before = programs.size(), more = std::min(seed - first + 1 - before, 3 * before);
            if (more == 0) return 1;
            LockstepPrograms earlier;
            for (uint64_t n = before + more; n-- > before;) earlier.push_back(program(seed - n));
            programs.insert(programs.begin(), earlier.begin(), earlier.end());
        }
        make_smaller(programs, shortcuts);
        std::fputs(describe(programs, shortcuts).c_str(), stdout);
        return 1;
    }
    std::printf("%llu programs ran for %llu cycles: no difference\n", static_cast<unsigned long long>(cases),
                static_cast<unsigned long long>(cycles));
}
