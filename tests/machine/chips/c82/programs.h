// Programs for all processors of a TMS320C82, for tests and benchmarks.
#pragma once

#include <bit>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/chips/c82/c82.h"
#include "machine/chips/c82/mp/assembler.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/assembler.h"
#include "machine/chips/c82/pp/pp.h"

namespace ivra::c82_programs {

constexpr uint32_t memory_address = 0x40000000;  // start of the boards' memory

inline void put(C82& chip, uint32_t address, uint32_t value) {
    store_be<uint32_t>(chip.writable_at(address, C82::mp_reach), value);
}

// assemble_mp() and assemble_pp() return the address after the program.
template <class Program = std::initializer_list<std::string>>
uint32_t assemble_mp(C82& chip, uint32_t address, const Program& program) {
    for (const auto& instruction : program) {
        for (const uint32_t word : C82MpAssembler::assemble(instruction, address)) {
            put(chip, address, word);
            address += 4;
        }
    }
    return address;
}
template <class Program = std::initializer_list<std::string>>
uint32_t assemble_pp(C82& chip, uint32_t address, const Program& program) {
    for (const auto& instruction : program) {
        const uint64_t word = C82PpAssembler::assemble(instruction);
        put(chip, address, static_cast<uint32_t>(word >> 32));
        put(chip, address + 4, static_cast<uint32_t>(word));
        address += 8;
    }
    return address;
}

// --- Programs that are always busy

// The master processor transforms the points of a scene, divides them by their distance and stores them.
inline void divide_points(C82& chip) {
    constexpr uint32_t start = memory_address, points = start + 0x1000, matrix = start + 0x2000,
                       results = start + 0x3000;
    const std::string program[] = {
        "or r1, " + hex(points) + ", r0",          // again:
        "or r2, " + hex(results) + ", r0",         //
        "or r3, 64, r0",                           //
        "or r4, " + hex(matrix) + ", r0",          // next:
        "or r5, 3, r0",                            //
        "ld.w r10, [r1 + 0]",                      //
        "ld.w r11, [r1 + 4]",                      //
        "ld.w r12, [r1 + 8]",                      //
        "addu r1, 12, r1",                         //
        "ld.w r6, [r4 + 0]",                       // row:
        "ld.w r7, [r4 + 4]",                       //
        "ld.w r8, [r4 + 8]",                       //
        "ld.w r9, [r4 + 12]",                      //
        "fmpy.sss r6, r6, r10",                    //
        "fmpy.sss r7, r7, r11",                    //
        "fmpy.sss r8, r8, r12",                    //
        "fadd.sss r6, r6, r7",                     //
        "fadd.sss r8, r8, r9",                     //
        "fadd.sss r6, r6, r8",                     //
        "st.w r6, [r2 + 0]",                       //
        "addu r2, 4, r2",                          //
        "addu r5, -1, r5",                         //
        "bcnd gt0.w, r5, " + hex(start + 0x30),    // row
        "addu r4, 16, r4",                         //
        "ld.w r7, [r2 + -12]",                     //
        "ld.w r8, [r2 + -8]",                      //
        "fdiv.sss r7, r7, r6",                     //
        "fdiv.sss r8, r8, r6",                     //
        "fcvt.si0 r7, r7",                         //
        "fcvt.si0 r8, r8",                         //
        "rot6 r8, 16, 0, r8",                      // rotates to the left by 16 bits
        "or r7, r8, r7",                           //
        "st.w r7, [r2 + -4]",                      //
        "addu r3, -1, r3",                         //
        "bcnd.a gt0.w, r3, " + hex(start + 0x14),  // next
        "bsr.a r0, " + hex(start),                 // again
    };
    assemble_mp(chip, start, program);
    const auto put_float = [&](uint32_t address, float value) {
        put(chip, address, std::bit_cast<uint32_t>(value));
    };
    for (uint32_t i = 0; i < 192; ++i)
        put_float(points + 4 * i, static_cast<float>((i * 2654435761u >> 8) % 2000) - 1000.0f);
    for (uint32_t i = 0; i < 12; ++i)
        put_float(matrix + 4 * i, i % 5 == 0 ? 0.8f : 0.1f * static_cast<float>(i) - 0.6f);
    chip.mp().jump(start);
    chip.mp().regs.ie = 1;  // switches floating point on
}

// A parallel processor draws a line of pixels with a texture and lighting. Each pixel takes ten cycles.
inline void light_texels(C82& chip, unsigned number) {
    const uint32_t start = memory_address + 0x8000 + (number << 12), loop = start + 7 * 8;
    const uint32_t memory = number << 12;
    const std::string program[] = {
        "set a0, " + hex(memory),
        "set a1, " + hex(memory + 0x400),
        "set a8, " + hex(memory + 0x8000),
        "set le0, " + hex(loop + 9 * 8),
        "set lrs0, 99",
        "nop",
        "nop",
        "add d1, d1, d2 || ld.h d3, [a0] + 1 *",
        "shr d4, d1, 16 || ld.w d5, [a8] + 1 *",
        "mul0 d6, d3, d5, d4, d4, d2",
        "shr d7, d6, 24",
        "and d7, d7, 31",
        "sub d0, d4, d7 || ext.b d3, d5, 1",
        "bool3.0C d3, d3, 5 || if nn:r",
        "add d7, d7, d3",
        "or d6, d7, d4 || st.h d7, [a1] + 1 * || ld.h d4, [a8 + 2]",
        "xor d2, d6, 1",
        "jump " + hex(start),
        "nop",
        "nop",
    };
    assemble_pp(chip, start, program);
    chip.pp(number).start(start);
}

// A parallel processor transforms the corners of triangles in nested loops. It skips corners that are behind
// the eye.
inline void turn_corners(C82& chip, unsigned number) {
    const uint32_t start = memory_address + 0x8000 + (number << 12), row = start + 14 * 8,
                   behind = row + 12 * 8;
    const uint32_t memory = number << 12, matrix = memory + 0x8000;
    const std::string program[] = {
        "set a0, " + hex(memory),          // points of three halfwords
        "set a1, " + hex(memory + 0x800),  // results
        "set d7, 0",
        "set le1, " + hex(behind + 2 * 8),
        "set lrs1, 63",
        "set x0, 0x400",
        "nop",
        // corner:
        "set a8, " + hex(matrix) + "",
        "nop || lds.h d1, [a0] + 1 *",
        "set le0, " + hex(row + 7 * 8) + "",
        "set lrs0, 2",
        "nop || lds.h d2, [a0] + 1 *",
        "nop || lds.h d3, [a0] + 1 *",
        "set d0, 0",
        // row:
        "nop || lds.h d4, [a8] + 1 *",
        "mul0 d5, d1, d4, d6, d0, d7 || lds.h d4, [a8] + 1 *",
        "mul0 d5, d2, d4, d6, d6, d5 || lds.h d4, [a8] + 1 *",
        "mul0 d5, d3, d4, d6, d6, d5",
        "add d6, d6, d5",
        "shr d0, d6, 24",
        "and d0, d0, 31 || st.h d6, [a1 + x0]",
        "sub d7, d6, d0 || st.w d6, [a1] + 4",
        // Is the corner visible?
        "sub d5, d6, d1",
        "jump " + hex(behind) + " || if lt",
        "nop",
        "add d7, d7, 1",
        // behind:
        "add d6, d6, d7 || ext.h d4, d6, 1",
        "xor d4, d4, d6 || st.w d4, [a1 + 2]",
        "nop",
        "jump " + hex(start),
        "nop",
        "nop",
    };
    assemble_pp(chip, start, program);
    for (uint32_t i = 0; i < 0x800; i += 4) put(chip, memory + i, (i + 1) * 2654435761u);
    for (uint32_t i = 0; i < 32; i += 4) put(chip, matrix + i, (i + 7) * 2246822519u);
    chip.pp(number).start(start);
}

// A parallel processor keeps a counter inside one of its instructions, so its program changes all the time.
inline void change_program(C82& chip, unsigned number) {
    const uint32_t start = memory_address + 0x8000 + (number << 12), loop = start + 2 * 8,
                   changing = loop + 4 * 8;
    const std::string program[] = {
        "set a0, " + hex(changing + 4),  // the address of the 0 in "set d2, 0" below
        "nop",
        "add d1, d1, 1",  // loop:
        "nop || st.w d1, [a0] + 0",
        "nop",
        "nop",
        "set d2, 0",  // at `changing`: the program changes the 0
        "jump " + hex(loop),
        "add d3, d3, d2",
        "nop",
    };
    assemble_pp(chip, start, program);
    chip.pp(number).start(start);
}

inline void change_programs(C82& chip) {
    for (const unsigned number : {0, 1}) change_program(chip, number);
}

inline void keep_all_busy(C82& chip) {
    divide_points(chip);
    light_texels(chip, 0);
    turn_corners(chip, 1);
}

// --- The idle loops of the game Rolling Extreme. PP1 wakes the MP, and the MP wakes PP0. Each processor then
// goes back to its idle loop.

// The words at mp_task and mp_event are 0 while the MP waits.
constexpr uint32_t mp_task = memory_address + 0x4100, mp_event = mp_task + 4;
constexpr uint32_t pp0_packet = 0x88;  // if this isn't 0, PP0 sends a packet as soon as the 3D chip is idle
// How many tasks PP0 has finished, and how many it was given.
constexpr uint32_t pp0_done = 0x94, pp0_asked = 0x90;
// How far PP1's samples have been sent to the sound latch. PP1 waits for this number to change.
constexpr uint32_t pp1_taken = 0x1010;

inline void wait_on_mp(C82& chip) {
    constexpr uint32_t start = memory_address + 0x3F348;
    const std::string program[] = {
        "ld.w r3, [r21 + 0]",                      // again:
        "bcnd.a eq0.w, r3, " + hex(start + 0x14),  //
        "or r2, r30, r0",                          //
        "jsr.a r31, r3, r0",                       //
        "addu r30, 1, r30",                        //
        "ld.w r2, [r20 + 0]",                      //
        "bcnd.a eq0.w, r2, " + hex(start),         // again
        "st.w r0, [r20 + 0]",                      // The wait is over.
        "addu r29, 1, r29",                        //
        "st.w r29, [r0 + " + std::to_string(pp0_asked) + "]",
        "bsr.a r0, " + hex(start),  // again
        "st.w r0, [r21 + 0]",       // mp_task_program: a task that only clears mp_task
        "jsr.a r0, 0, r31",         //
    };
    assemble_mp(chip, start, program);
    chip.mp().regs.r[21] = mp_task;
    chip.mp().regs.r[20] = mp_event;
    chip.mp().jump(start);
}
constexpr uint32_t mp_task_program = memory_address + 0x3F374;

inline void wait_on_pp0(C82& chip) {
    constexpr uint32_t start = memory_address + 0x2A0, tasks = start + 16 * 8, send = memory_address + 0xA00;
    const std::string program[] = {
        "bool7.88 d1, comm, 29",             // again:
        "jump " + hex(tasks) + " || if nz",  // A packet is still being sent.
        "nop",                               //
        "nop",                               //
        "nop || lds.w d1, [dba + 34 *]",     // pp0_packet
        "sum1.3 d1, d0, 0",                  //
        "jump " + hex(tasks) + " || if z",   //
        "nop",                               //
        "nop",                               //
        "sum1.3.4 a0, d0, ##0x5ffffffe",     // Is the 3D chip idle?
        "nop",                               //
        "nop || lds.h d1, [a0 + 0 *]",       //
        "bool7.88 d1, d1, 10",               //
        "call " + hex(send) + " || if nz",   //
        "nop",                               //
        "nop",                               //
        "set a0, " + hex(pp0_done),          // tasks:
        "set a8, " + hex(pp0_asked),         //
        "nop || lds.w d1, [a0 + 0 *]",       //
        "nop || lds.w d2, [a8 + 0 *]",       //
        "sum1.3 d1, d0, d2",                 //
        "jump " + hex(start) + " || if ge",  // again
        "nop",                               //
        "nop",                               //
        "jump " + hex(start),                // The wait is over.
        "nop || st.w d2, [a0 + 0 *]",        //
        "nop",                               //
    };
    const std::string sends[] = {
        "set comm, 0x10000000",          //
        "set d3, 0",                     //
        "nop || mv ipa, iprs",           //
        "nop || st.w d3, [dba + 34 *]",  //
        "nop",                           //
    };
    assemble_pp(chip, start, program);
    assemble_pp(chip, send, sends);
    chip.pp(0).start(start);
}

inline void wait_on_pp1(C82& chip) {
    constexpr uint32_t start = memory_address + 0x4C080;
    const std::string program[] = {
        "set a0, " + hex(pp1_taken),        // again:
        "nop",                              //
        "nop || ld.w d2, [a0 + 0 *]",       //
        "sum1.3 d2, d0, d7",                //
        "sum3.8.4 d2, d2, 29",              //
        "sub d2, d1, d2",                   //
        "jump " + hex(start) + " || if z",  // again
        "nop",                              //
        "nop",                              //
        "sub d1, d1, d2",                   // The wait is over.
        "set a1, " + hex(mp_event),         //
        "jump " + hex(start),               // again
        "add d5, d5, 1",                    //
        "nop || st.w d5, [a1 + 0 *]",       //
    };
    assemble_pp(chip, start, program);
    chip.pp(1).start(start);
}

inline void wait_with_all(C82& chip) {
    wait_on_mp(chip);
    wait_on_pp0(chip);
    wait_on_pp1(chip);
}

}  // namespace ivra::c82_programs
