// An Arm7Watcher sees every instruction, memory access and unusual event of an ARM7, in order.
#pragma once

#include <cstdint>
#include <cstdio>

namespace ivra {

class Arm7Core;

class Arm7Watcher {
public:
    virtual ~Arm7Watcher() = default;

    // Called before each instruction, even if it is skipped because its condition does not hold.
    virtual void fetched(uint32_t address, uint32_t word, bool condition_holds) = 0;
    virtual void read(uint32_t address, unsigned bytes, uint32_t value) = 0;
    // Called before memory changes.
    virtual void writes(uint32_t address, unsigned bytes, uint32_t value) = 0;
    // Reports something that no program should do, or the reason for an exception.
    virtual void notice(const char* message, uint32_t value) = 0;
};

// Writes a line for each event, for example "arm7 00001004 r 00800400 1 7f".
class Arm7Trace : public Arm7Watcher {
public:
    Arm7Trace(const Arm7Core& arm, std::FILE* file) : arm_(arm), file_(file) {}

    void fetched(uint32_t address, uint32_t word, bool) override { access('f', address, 4, word); }
    void read(uint32_t address, unsigned bytes, uint32_t value) override {
        access('r', address, bytes, value);
    }
    void writes(uint32_t address, unsigned bytes, uint32_t value) override {
        access('w', address, bytes, value);
    }
    void notice(const char* message, uint32_t value) override;

private:
    void access(char kind, uint32_t address, unsigned bytes, uint32_t value);
    uint32_t instruction() const;

    const Arm7Core& arm_;
    std::FILE* file_;
};

}  // namespace ivra
