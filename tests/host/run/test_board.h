// A fake board for tests. In each frame, it calls a function that the test can set.
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <string>
#include <vector>

#include "base/state_file.h"
#include "host/screen/test_card.h"
#include "machine/board.h"
#include "machine/hikaru/cabinet/card/reader.h"

namespace ivra {

// The sound of a frame: two waves of a 120 Hz tone on both channels.
inline std::vector<int16_t> tone(int loudness) {
    // Left and right samples alternate, 735 of each. At 60 frames a second this makes 44,100 a
    // second.
    std::vector<int16_t> samples(2 * 735);
    // i / 2 drops the remainder, so samples 2 and 3 both get step 1 and the channels stay equal.
    // The frame holds two whole waves, so frames played one after another join without a jump.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<int16_t>(loudness * std::sin(2 * std::numbers::pi * (i / 2) * 2 / 735));
    return samples;
}

// Tests steer the board through its public fields and read back what the run loop gave it. Only
// the name and the frame counter are private, and the counter is part of the saved state.
class TestBoard : public Board {
public:
    // Called in each frame. The first frame is number 1.
    std::function<void(uint32_t frame)> in_frame = [](uint32_t) {};
    FrameInputs inputs;  // the last frame's inputs
    bool restart = false, spoilt = false;
    std::array<std::vector<int16_t>, 2> samples = {std::vector<int16_t>(2 * 735),
                                                   std::vector<int16_t>(2 * 735)};
    // Each memory's contents, by name. restore_memory() rejects contents of a different size.
    std::map<std::string, std::vector<uint8_t>, std::less<>> memories;
    // Not owned. While it is null, saved states contain no card reader, so it must be null or set
    // alike when saving and loading.
    CardReader* cards = nullptr;

    const std::string& game_name() const override { return name_; }
    uint32_t frame_count() const override { return frames_; }
    void run_frame(const FrameInputs& frame_inputs) override {
        // The inputs are stored and the counter is raised before the call, so in_frame sees this
        // frame's values in both.
        inputs = frame_inputs;
        in_frame(++frames_);
    }
    int64_t frame_period() const override { return 16'666'666; }
    bool wants_restart() const override { return restart; }
    std::shared_ptr<const BoardScene> scene() const override {
        // The card's number wraps: frame 255 gives 255 and frame 256 gives 0.
        return std::make_shared<TestScene>(static_cast<uint8_t>(frames_));
    }
    const std::vector<int16_t>& sound_samples(uint8_t output) const override { return samples[output]; }

    std::vector<KeptMemory> kept_memories() const override {
        std::vector<KeptMemory> kept;
        for (const auto& [name, bytes] : memories) kept.push_back({name, bytes});
        return kept;
    }
    bool restore_memory(const KeptMemory& memory) override {
        // An unknown name is refused too. Both checks come before the copy, so a refused memory
        // leaves the board's contents as they were.
        const auto own = memories.find(memory.name);
        if (own == memories.end() || own->second.size() != memory.bytes.size()) return false;
        std::ranges::copy(memory.bytes, own->second.begin());
        return true;
    }
    bool should_revert_memories() const override { return spoilt; }

    CardReader* card_reader() override { return cards; }

    bool save_state(StateFile& file, const ScreenPictures* pictures) override {
        // The pictures must be TestPictures, otherwise the cast throws. They are const, so a copy
        // is handed to the file.
        TestPictures saved = dynamic_cast<const TestPictures&>(*pictures);
        return file.part(frames_) && file.part(saved.taken) && (!cards || file.part(*cards));
    }
    bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) override {
        auto loaded = std::make_unique<TestPictures>();
        // The parts must come in the order in which save_state() wrote them. The caller's pictures
        // are replaced only after everything has been read.
        if (!file.restore([&] {
                return file.part(frames_) && file.part(loaded->taken) && (!cards || file.part(*cards));
            }))
            return false;
        *pictures = std::move(loaded);
        return true;
    }

private:
    std::string name_ = "small";
    uint32_t frames_ = 0;
};

}  // namespace ivra
