/*
 * Executes command lists in portions. start() sets the program counter and clears what must not
 * carry over from the last list, and run() then calls step() until the budget is used up or the
 * list ends. step() fetches a command, finds its row, closes or opens a mesh as the row's flags
 * demand, and calls the row's function. stop() clears state.running, which run() checks after each
 * step.
 */
#include "machine/hikaru/gpu/command_processor.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/bytes.h"
#include "base/fatal.h"
#include "base/log.h"

namespace ivra::hikaru {

void CommandProcessor::reset() {
    state = {};
    builder.reset();
}

void CommandProcessor::start(uint32_t address, uint32_t stack) {
    if (trace_) std::printf(" ==== CP BEGIN ==== \n");
    // This must come before state.pc changes: a mesh left open by the previous list is closed with
    // that list's address.
    builder.close_mesh(state.pc);
    builder.forget_vertices();

    state.pc = address;
    state.sp = stack;
    state.pattern_stack = 0;
    state.running = true;
    state.condition = state.size_mode = false;
    state.bid = 0xFFFF;
    state.lod_vector[3] = state.lod_threshold = 0;
    state.polygon_type = 0;
    state.polygon_alpha = 0;
    state.viewport_depth = 0;

    // Only the flags are cleared. The values themselves stay, as do the matrices and the stored
    // tables.
    state.edited_viewport.set_flags = 0;
    state.current_material.set_flags = 0;
    state.current_texhead.set_flags = 0;
    state.current_light.flags = 0;
    state.current_lightset.valid_mask = 0;
    state.material_base = state.texhead_base = state.lightset_base = 0;
}

CommandProcessor::Run CommandProcessor::run(uint32_t budget) {
    // state.running is tested only after a step, so call this only while a list is running. A step
    // that fails to fetch a command also counts as executed.
    for (uint32_t executed = 0; executed < budget;) {
        step();
        ++executed;
        if (state.running) continue;
        if (trace_) std::printf(" ==== CP END ==== \n");
        return {executed, true};
    }
    return {budget, false};
}

void CommandProcessor::step() {
    const std::span<const uint8_t> memory = memory_from(state.pc);
    if (memory.size() < 4) {
        log_once_printf(stderr, "ERROR: CP %08X: invalid PC, skipping CS\n", state.pc);
        return stop();
    }
    Command command{state.pc};
    // Near the end of the memory fewer than 32 bytes are left. The words that are not copied stay
    // 0.
    std::memcpy(command.words.data(), memory.data(), std::min(memory.size(), sizeof command.words));

    const CommandRow* row = find_command(command[0]);
    if (!row) {
        log_once_printf(stderr, "ERROR: CP @%08X: invalid instruction [%08X]\n", state.pc, command[0]);
        return stop();
    }
    // Closing comes first, so a row with OpensMesh alone starts a new mesh each time, while one
    // that also has KeepsMesh continues the open mesh.
    if (!(row->flags & CommandRow::KeepsMesh)) builder.close_mesh(state.pc);
    if (row->flags & CommandRow::OpensMesh && !builder.mesh_open()) builder.open_mesh(state.pc, state);
    if (trace_) {
        const CommandText line = describe_command(command, builder.mesh_open());
        std::printf("%s\n", line.text.c_str());
        if (line.odd) log_once_printf(stderr, "ERROR: CP @%08X : unhandled instruction\n", state.pc);
    }
    if (row->run) row->run(*this, command);
    if (!(row->flags & CommandRow::SetsPc)) state.pc += command.size() * 4;
}

void CommandProcessor::stop() {
    builder.close_mesh(state.pc);
    state.running = false;
}

// Returns the bytes from `address` to the end of the memory there. Empty if there is no memory at `address`.
std::span<const uint8_t> CommandProcessor::memory_from(uint32_t address) const {
    const auto from = [](std::span<const uint8_t> memory, size_t offset) {
        // subspan() must not start beyond the end, so a larger offset is cut to the size and gives
        // an empty span.
        return memory.subspan(std::min(offset, memory.size()));
    };
    switch (address >> 24) {
        case 0x48:
        case 0x4C: return from(command_memory_, address & 0x3FFFFF);
        case 0x40:
        case 0x41: return from(slave_memory_, address & 0x1FFFFFF);
        default: return {};
    }
}

uint8_t* CommandProcessor::stack_cell() {
    // Keeps 24 bits of the address where memory_from() keeps 22, so a stack pointer beyond the
    // command memory ends in the error below instead of wrapping around.
    const size_t offset = state.sp & 0xFFFFFF;
    if (state.sp >> 24 != 0x48 || offset + 4 > command_memory_.size())
        fatal("stack out of the command RAM", state.sp);
    return &command_memory_[offset];
}

void CommandProcessor::push_address(uint32_t address) {
    // The stack pointer names the next free cell. With sp = 0x48001000, a push writes there and
    // leaves 0x48000FFC; pop_address() adds 4 first and reads the same cell.
    store_le<uint32_t>(stack_cell(), address);
    state.sp -= 4;
}

uint32_t CommandProcessor::pop_address() {
    state.sp += 4;
    return load_le<uint32_t>(stack_cell());
}

void CommandProcessor::log_polygon_type(uint32_t address) {
    const uint32_t type = state.polygon_type;
    if (bit(uint32_t{polygon_types_met_}, type)) return;
    polygon_types_met_ |= static_cast<uint8_t>(1 << type);
    log_once_printf(stderr, "ERROR: CP @%08X : polygon type %u, never met\n", address, type);
}

void CommandProcessor::fatal(const char* message, uint32_t value) const {
    ivra::fatal("antarctic: %s (%08X) at %08X", message, value, state.pc);
}

}  // namespace ivra::hikaru
