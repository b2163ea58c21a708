// A board that does in each frame what a test tells it to.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/state_file.h"
#include "host/screen/test_card.h"
#include "machine/board.h"

namespace ivra {

class TestBoard : public Board {
public:
    std::function<void(uint32_t frame)> in_frame = [](uint32_t) {};  // counted from 1
    FrameInputs inputs;                                              // of the last frame
    bool restart = false, spoilt = false;
    std::array<std::vector<int16_t>, 2> samples = {std::vector<int16_t>(2 * 735),
                                                   std::vector<int16_t>(2 * 735)};
    std::map<std::string, std::vector<uint8_t>> memories;  // a file of another size is refused

    const std::string& game_name() const override { return name_; }
    uint32_t frame_count() const override { return frames_; }
    void run_frame(const FrameInputs& frame_inputs) override {
        inputs = frame_inputs;
        in_frame(++frames_);
    }
    int64_t frame_period() const override { return 16'666'666; }
    bool wants_restart() const override { return restart; }
    std::shared_ptr<const BoardScene> scene() const override {
        return std::make_shared<TestScene>(static_cast<uint8_t>(frames_));
    }
    const std::vector<int16_t>& sound_samples(uint8_t output) const override { return samples[output]; }
    std::span<const uint8_t> outputs() const override { return {}; }
    std::optional<int> wheel_force() const override { return {}; }
    LinkStatus link_status() const override { return {}; }

    std::vector<KeptMemory> kept_memories() const override {
        std::vector<KeptMemory> kept;
        for (const auto& [name, bytes] : memories) kept.push_back({name, bytes});
        return kept;
    }
    bool restore_memory(const KeptMemory& memory) override {
        const auto own = memories.find(memory.name);
        if (own == memories.end() || own->second.size() != memory.bytes.size()) return false;
        own->second = memory.bytes;
        return true;
    }
    bool memories_are_spoilt() const override { return spoilt; }

    bool save_state(StateFile& file, const ScreenPictures* pictures) override {
        ScreenPictures saved = *pictures;
        return file.part(frames_) && file.part(saved.counters[0]);
    }
    bool load_state(StateFile& file, ScreenPictures* pictures) override {
        return file.restore([&] { return file.part(frames_) && file.part(pictures->counters[0]); });
    }

private:
    std::string name_ = "small";
    uint32_t frames_ = 0;
};

}  // namespace ivra
