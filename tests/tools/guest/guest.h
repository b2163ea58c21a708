// A test program that runs on an emulated processor without an operating system. It can only use memory and
// print text. All processors share this code.
#pragma once

#include <elf.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/files.h"
#include "platform/c_pointer.h"

namespace ivra {

// The address space of a processor's guest programs.
struct GuestMap {
    uint16_t processor;     // the processor's number in ELF files
    uint32_t memory_bytes;  // the size of the memory, which starts at address 0
    // A program prints a character by storing it at this address, and ends by storing its exit status in the
    // next word.
    uint32_t output;
    uint32_t address_mask = 0xFFFFFFFF;  // the address bits that memory uses; all others are ignored
};

class Guest {
public:
    // Prints an error and returns empty if the file is not a static program for this processor.
    static std::optional<Guest> load(const GuestMap& map, const std::string& path,
                                     std::span<char* const> arguments) {
        const auto file = read_file(path);
        Guest guest(map);
        if (file && guest.load_program(*file) && guest.put_arguments(path, arguments)) return guest;
        std::fprintf(stderr, "Error: %s %s\n", path.c_str(),
                     file ? "is no static program that fits this processor" : "cannot be read");
        return {};
    }

    std::span<uint8_t> memory() const { return {memory_.get(), map_.memory_bytes}; }
    uint32_t entry() const { return entry_; }
    uint32_t argument_count() const { return argument_count_; }
    uint32_t argument_pointers() const { return argument_pointers_; }

    // Carries out a 32-bit store to an output address. False if `address` is not an output address.
    bool store(uint32_t address, uint32_t value) {
        if (address == map_.output)
            print(static_cast<char>(value));
        else if (address == map_.output + 4)
            status_ = static_cast<int>(value);
        else
            return false;
        return true;
    }
    std::optional<int> status() const { return status_; }  // empty until the program has ended

    std::function<void(char)> print = [](char c) { std::putchar(c); };

private:
    explicit Guest(const GuestMap& map)
        : map_(map),
          memory_(static_cast<uint8_t*>(std::calloc(map.memory_bytes, 1))),
          big_endian_(map.processor == EM_68K) {}

    template <class T>
    T number(T value) const {
        return big_endian_ ? swap_bytes(value) : value;
    }

    bool load_program(std::span<const uint8_t> file) {
        if (file.size() < sizeof(Elf32_Ehdr)) return false;
        const auto header = load_le<Elf32_Ehdr>(file.data());
        if (std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0 || header.e_ident[EI_CLASS] != ELFCLASS32 ||
            header.e_ident[EI_DATA] != (big_endian_ ? ELFDATA2MSB : ELFDATA2LSB) ||
            number(header.e_type) != ET_EXEC || number(header.e_machine) != map_.processor)
            return false;
        entry_ = number(header.e_entry);
        for (size_t i = 0; i < number(header.e_phnum); ++i) {
            const size_t at = number(header.e_phoff) + i * sizeof(Elf32_Phdr);
            if (at + sizeof(Elf32_Phdr) > file.size()) return false;
            const auto part = load_le<Elf32_Phdr>(&file[at]);
            if (number(part.p_type) == PT_INTERP) return false;
            if (number(part.p_type) == PT_LOAD && !load_part(part, file)) return false;
        }
        return true;
    }

    bool load_part(const Elf32_Phdr& part, std::span<const uint8_t> file) {
        const size_t from = number(part.p_offset), bytes = number(part.p_filesz);
        const size_t to = number(part.p_vaddr) & map_.address_mask;
        const size_t end = to + std::max<size_t>(number(part.p_memsz), bytes);
        if (end > map_.memory_bytes) return false;
        if (bytes != 0) {  // a part without bytes has no valid offset in the file
            if (from + bytes > file.size()) return false;
            std::copy_n(file.data() + from, bytes, memory_.get() + to);
        }
        program_end_ = std::max(program_end_, static_cast<uint32_t>(end));
        return true;
    }

    // Puts the arguments halfway between the program and the top of memory, so that neither the heap nor the
    // stack reaches them soon.
    bool put_arguments(const std::string& name, std::span<char* const> arguments) {
        std::vector<std::string> texts{name};
        texts.insert(texts.end(), arguments.begin(), arguments.end());
        argument_count_ = static_cast<uint32_t>(texts.size());
        argument_pointers_ = (program_end_ + (map_.memory_bytes - program_end_) / 2) & ~15u;
        size_t pointer = argument_pointers_;
        size_t text_at = pointer + 4 * (texts.size() + 1);
        for (const std::string& text : texts) {
            if (text_at + text.size() >= map_.memory_bytes) return false;
            store_le<uint32_t>(&memory_[pointer], number(static_cast<uint32_t>(text_at)));
            std::copy_n(text.c_str(), text.size() + 1, &memory_[text_at]);
            pointer += 4;
            text_at += text.size() + 1;
        }
        return true;
    }

    GuestMap map_;
    CPointer<uint8_t[], std::free> memory_;
    bool big_endian_;
    uint32_t entry_ = 0;
    uint32_t program_end_ = 0;
    uint32_t argument_count_ = 0;
    uint32_t argument_pointers_ = 0;
    std::optional<int> status_;
};

// Which fast paths the processor uses. They only change how long a program takes.
struct GuestOptions {
    bool translate = true;
    bool skip_idle = true;
};

// Removes the options that come before the program's arguments: [--interpret] [--no-idle-skip]
inline GuestOptions take_guest_options(std::span<char* const>& arguments) {
    GuestOptions options;
    for (; !arguments.empty(); arguments = arguments.subspan(1)) {
        const std::string_view option = arguments.front();
        if (option == "--interpret")
            options.translate = false;
        else if (option == "--no-idle-skip")
            options.skip_idle = false;
        else
            break;
    }
    return options;
}

// The result of a program that ran to its end.
struct GuestRun {
    int status;
    double seconds;  // processor time on this computer
    uint64_t cycles = 0;
    uint64_t instructions = 0;
};

template <class RunSlice>
GuestRun run_to_end(const Guest& guest, RunSlice run_slice) {
    const std::clock_t start = std::clock();
    while (!guest.status()) run_slice();
    std::fflush(stdout);
    return {*guest.status(), static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC};
}

}  // namespace ivra
