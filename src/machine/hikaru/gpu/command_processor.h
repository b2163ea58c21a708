// Runs the game's command lists, one command per cycle. Some commands set state, jump or call. Others push
// vertices, which are collected in a display list. Command lists are in the command memory or in the slave
// SH-4's memory.
#pragma once

#include <cstdint>
#include <span>

#include "machine/hikaru/gpu/command.h"
#include "machine/hikaru/gpu/command_state.h"
#include "machine/hikaru/gpu/list_builder.h"

namespace ivra::hikaru {

class CommandProcessor {
public:
    struct Run {
        uint32_t executed = 0;  // the number of commands; each takes one cycle
        bool ended = false;     // the last command ended the list
    };

    CommandProcessor(std::span<uint8_t> command_memory, std::span<const uint8_t> slave_memory,
                     ListBuilder::List list, bool trace)
        : builder(std::move(list)),
          command_memory_(command_memory),
          slave_memory_(slave_memory),
          trace_(trace) {}

    void reset();
    void start(uint32_t address, uint32_t stack);
    Run run(uint32_t budget);

    CommandState state;
    ListBuilder builder;
    float widening = 0;  // how many columns a wide screen adds on each side of the picture

    // --- For commands
    void push_address(uint32_t address);
    uint32_t pop_address();
    void log_polygon_type(uint32_t address);  // logs an unusual type when it is first set
    // Ends Ivra with an error message. Call this if nobody knows what the graphics chips would do.
    [[noreturn]] void fatal(const char* message, uint32_t value) const;

private:
    void step();
    void stop();
    std::span<const uint8_t> memory_from(uint32_t address) const;
    uint8_t* stack_cell();

    std::span<uint8_t> command_memory_;
    std::span<const uint8_t> slave_memory_;
    bool trace_;
    // One bit for each polygon type that has occurred. The types that every game uses are marked from the
    // start, so they are never logged.
    uint8_t polygon_types_met_ = 0b0111'0010;
};

}  // namespace ivra::hikaru
