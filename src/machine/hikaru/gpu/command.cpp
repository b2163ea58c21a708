/*
 * Maps a command's first word to its CommandRow, and prints commands for the trace. The table is
 * filled once, at program start, from the five row lists, with an entry for each value of the
 * word's low 13 bits. Each lookup is then a single array access.
 */
#include "machine/hikaru/gpu/command.h"

#include "base/text.h"
#include "machine/hikaru/gpu/command_processor.h"

namespace ivra::hikaru {

namespace {

void refuse(CommandProcessor& processor, const Command& command) {
    processor.fatal("instruction form not known", command[0]);
}

std::string unknown_text(const Command&) {
    return "unknown form";
}

// The row for a word that begins like a known command, but has an unknown form.
constexpr CommandRow unknown_form = {0, 0, 0, refuse, ~0u, unknown_text};

// Finds rows by the lowest bits of a command's first word.
class Table {
public:
    static constexpr uint32_t size = 0x2000, opcode = 0x1FF;

    Table() {
        for (const auto rows :
             {flow_commands(), viewport_commands(), material_commands(), light_commands(), mesh_commands()}) {
            for (const CommandRow& row : rows) add(row);
        }
    }
    const CommandRow* find(uint32_t word) const { return rows_[word % size]; }

private:
    void add(const CommandRow& row) {
        for (uint32_t word = 0; word < size; ++word) {
            // An exact match replaces what is there, but unknown_form only fills empty entries, so
            // the order of rows cannot hide a known command. If a row has word 0x2C1 and mask
            // 0x1FFF, 0x4C1 gets unknown_form, as both have 0x0C1 in the low nine bits.
            if ((word & row.mask) == row.word)
                rows_[word] = &row;
            else if ((word & row.mask & opcode) == (row.word & opcode) && !rows_[word])
                rows_[word] = &unknown_form;
        }
    }

    std::array<const CommandRow*, size> rows_{};
};

const Table table;

}  // namespace

const CommandRow* find_command(uint32_t word) {
    return table.find(word);
}

CommandText describe_command(const Command& command, bool mesh_open) {
    const CommandRow* row = find_command(command[0]);
    if (!row) row = &unknown_form;
    const bool odd = (command[0] & row->unknown) || row == &unknown_form || (row->odd && row->odd(command));

    std::string line = format_text("CP @%08X : ", command.address);
    // Dots take the place of words beyond the command's size, which keeps the columns aligned.
    for (uint32_t word = 0; word < command.words.size(); ++word)
        line += word < command.size() ? format_text("%08X ", command[word]) : "........ ";
    line += format_text("%c %c ", odd ? '!' : ' ', mesh_open ? 'M' : ' ');
    return {line + row->text(command), odd};
}

}  // namespace ivra::hikaru
