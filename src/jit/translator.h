// A base class for translators. It finds the translated code for each place in a program. A place is
// interpreted until the program has visited it often enough. Then it is translated, and jumps to the place
// are redirected to the new code.
//
// A place is an address in the program and, for some processors, the contents of the pipeline. Registers and
// flags can differ from visit to visit, so the code for a place must work with all possible values. A block
// of code begins at one place, but jumps can also enter it at other places. A block that does not fit into
// the buffer is never used.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "jit/code_buffer.h"

namespace ivra::jit {

template <class Place, class Hash = std::hash<Place>>
class Translator {
public:
    // False if there is no executable memory.
    explicit operator bool() const { return static_cast<bool>(buffer_); }
    uint32_t code_bytes() const { return buffer_.length(); }
    void drop_all() { is_stale_ = true; }  // takes effect when the next run begins

    // The jumps into a block and out of it, for write_block().
    class Links {
    public:
        // Returns the code at a place, or null if the place has no code yet. In that case, see send_later().
        const uint8_t* code_at(const Place& place) const {
            const auto known = translator_.blocks_.find(place);
            return known != translator_.blocks_.end() ? known->second.code : nullptr;
        }
        // Call this for a jump to a place that has no code yet. At first, the jump must go to code that
        // returns to the interpreter. When the place gets code, the jump is redirected there.
        void send_later(const Place& to, JumpSite jump) { jumps_.emplace_back(to, jump); }
        // Lets jumps to `place` enter the block at `code`. The block must have at least five bytes from there
        // on, because renew() may overwrite them with a jump.
        void enter_at(const Place& place, const uint8_t* code) { entries_.emplace_back(place, code); }

    private:
        friend Translator;
        explicit Links(const Translator& translator) : translator_(translator) {}

        const Translator& translator_;
        std::vector<std::pair<Place, const uint8_t*>> entries_;
        std::vector<std::pair<Place, JumpSite>> jumps_;
    };

protected:
    explicit Translator(uint32_t buffer_bytes) : buffer_(buffer_bytes) {}
    ~Translator() = default;

    // --- Each translator implements these. write_block() and write_exit() return null if the buffer is full.
    // Writes the code that all blocks share. The buffer is still empty.
    virtual void write_shared() = 0;
    virtual const uint8_t* write_block(const Place& begin, Links& links) = 0;
    // Writes code that returns to the interpreter, which then goes on at `place`.
    virtual const uint8_t* write_exit(const Place& place) = 0;

    // --- Each translator calls these
    void begin_run() {
        if (is_stale_) drop_and_restart();
    }
    bool is_stale() const { return is_stale_; }
    const uint8_t* code_at(const Place& place) const {
        const auto known = blocks_.find(place);
        return known != blocks_.end() && !known->second.is_exit ? known->second.code : nullptr;
    }
    // Call this when the program reaches a place. Returns the place's code, or null if the place must be
    // interpreted. Translates places that are visited often.
    const uint8_t* visit(const Place& place);
    // Call this when the instructions at a place have changed. The place is then interpreted for a number of
    // visits before it is translated again. This number doubles with each change, up to a limit.
    void renew(const Place& place);

    CodeBuffer buffer_;

private:
    static constexpr uint32_t visits_before_translation = 16, most_doublings = 12;
    // All code is dropped when there are this many places. Otherwise, a program that keeps changing would use
    // more and more memory.
    static constexpr size_t most_places = 1 << 16;

    struct Block {
        const uint8_t* code = nullptr;
        bool is_exit = false;         // the code comes from write_exit()
        uint32_t changes = 0;         // how often renew() has dropped the code
        uint32_t visits = 0;          // visits since the last renew()
        std::vector<JumpSite> jumps;  // jumps that wait for this block's code
    };

    void drop_and_restart();
    const uint8_t* translate(const Place& place);
    void publish(const Place& place, const uint8_t* code);

    bool is_stale_ = true;
    std::unordered_map<Place, Block, Hash> blocks_;
};

// Makes a translator for a processor. Null if the system allows no executable memory.
template <class AnyTranslator, class Processor>
std::unique_ptr<AnyTranslator> translator_for(Processor& processor) {
    auto translator = std::make_unique<AnyTranslator>(processor);
    return *translator ? std::move(translator) : nullptr;
}

template <class Place, class Hash>
void Translator<Place, Hash>::drop_and_restart() {
    is_stale_ = false;
    blocks_.clear();
    buffer_.reset();
    write_shared();
}

template <class Place, class Hash>
const uint8_t* Translator<Place, Hash>::visit(const Place& place) {
    if (blocks_.size() >= most_places) is_stale_ = true;
    if (is_stale_) return nullptr;
    Block& block = blocks_[place];
    if (block.code && !block.is_exit) return block.code;
    const uint32_t doublings = std::min(block.changes, most_doublings);
    return ++block.visits < visits_before_translation << doublings ? nullptr : translate(place);
}

template <class Place, class Hash>
const uint8_t* Translator<Place, Hash>::translate(const Place& place) {
    const uint8_t* const exit = std::exchange(blocks_[place].code, nullptr);
    Links links(*this);
    const uint8_t* const code = write_block(place, links);
    if (!code) {
        is_stale_ = true;
        return nullptr;
    }
    if (exit) buffer_.replace_by_jump(exit, code);
    publish(place, code);
    for (const auto& [entry, entry_code] : links.entries_) publish(entry, entry_code);
    for (const auto& [to, jump] : links.jumps_) {
        Block& target = blocks_[to];
        if (target.code)
            buffer_.send_jump(jump, target.code);
        else
            target.jumps.push_back(jump);
    }
    return code;
}

template <class Place, class Hash>
void Translator<Place, Hash>::publish(const Place& place, const uint8_t* code) {
    Block& block = blocks_[place];
    if (block.code) return;
    block.code = code;
    block.is_exit = false;
    for (const JumpSite jump : std::exchange(block.jumps, {})) buffer_.send_jump(jump, code);
}

template <class Place, class Hash>
void Translator<Place, Hash>::renew(const Place& place) {
    if (is_stale_ || !code_at(place)) return;
    const uint8_t* const exit = write_exit(place);
    if (!exit) {
        is_stale_ = true;
        return;
    }
    Block& block = blocks_[place];
    buffer_.replace_by_jump(block.code, exit);
    block.code = exit;
    block.is_exit = true;
    block.visits = 0;
    ++block.changes;
}

}  // namespace ivra::jit
