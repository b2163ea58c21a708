// A card reader for tests, with functions that send the game's commands.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <numeric>
#include <string>
#include <vector>

#include "base/temporary_folder.h"
#include "machine/hikaru/cabinet/card/reader.h"

namespace ivra {

struct CardTerminal {
    using Bytes = std::vector<uint8_t>;
    static constexpr uint8_t enq = 0x05, ack = 0x06, nak = 0x15;

    Bytes take() {
        Bytes bytes;
        while (reader.has_output()) bytes.push_back(reader.take_output());
        return bytes;
    }
    Bytes send(const Bytes& bytes) {
        for (const uint8_t byte : bytes) reader.receive(byte);
        return take();
    }
    // Builds start, length, command, three zero bytes, data, end and BCC. The length leaves out
    // the start and the BCC, so it is 6 without data, and it fits its byte for up to 249 bytes of
    // data.
    static Bytes frame(uint8_t command, const std::string& data) {
        Bytes bytes(data.size() + 8);
        bytes[0] = 0x02;
        bytes[1] = static_cast<uint8_t>(data.size() + 6);
        bytes[2] = command;
        std::ranges::copy(data, &bytes[6]);
        bytes[data.size() + 6] = 0x03;
        // The last byte is still zero here, so including it doesn't change the XOR.
        bytes.back() = std::accumulate(bytes.begin() + 1, bytes.end(), uint8_t{0}, std::bit_xor<uint8_t>());
        return bytes;
    }
    // Fetches an answer and stores its status byte in `status`. Returns the two result characters and the
    // data.
    std::string fetch() {
        const Bytes reply = send({enq});
        // The shortest reply has 8 bytes. A shorter one would break the indexing below, and
        // `status` keeps its old value.
        if (reply.size() < 8) return "no reply";
        EXPECT_EQ(reply, [&] {
            // frame() leaves bytes 3 to 5 zero. The status and result are copied in, and XORing
            // them into the BCC makes it right again.
            Bytes sound = frame(reply[2], {reply.begin() + 6, reply.end() - 2});
            std::copy_n(&reply[3], 3, &sound[3]);
            sound.back() ^= reply[3] ^ reply[4] ^ reply[5];
            return sound;
        }());
        status = reply[3];
        return {reply.begin() + 4, reply.end() - 2};
    }
    std::string ask(uint8_t command, const std::string& data = "") {
        EXPECT_EQ(send(frame(command, data)), Bytes{ack});
        return fetch();
    }

    // Declared before the reader and so destroyed after it: the reader can still save a card here
    // when it ends.
    TemporaryFolder folder;
    CardReader reader;
    uint8_t status = 0;
};

}  // namespace ivra
