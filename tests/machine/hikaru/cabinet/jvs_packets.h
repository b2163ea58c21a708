// Builds JVS packets and decodes the answers.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <numeric>
#include <vector>

namespace ivra::hikaru {

using Bytes = std::vector<uint8_t>;

// The length counts the data and the sum. The sum is taken before escaping and without the E0, so
// node 1 with the data 10 gives E0 01 02 10 13.
inline Bytes jvs_packet(uint8_t node, const Bytes& data) {
    Bytes bytes = {node, static_cast<uint8_t>(data.size() + 1)};
    bytes.insert(bytes.end(), data.begin(), data.end());
    bytes.push_back(static_cast<uint8_t>(std::accumulate(bytes.begin(), bytes.end(), 0)));
    Bytes packet = {0xE0};
    for (const uint8_t byte : bytes) {
        if (byte == 0xD0 || byte == 0xE0) {
            packet.push_back(0xD0);
            packet.push_back(byte - 1);
        } else {
            packet.push_back(byte);
        }
    }
    return packet;
}

// Returns the status and reports of an answer. The test fails if the answer is invalid.
inline Bytes jvs_data(const Bytes& answer) {
    if (answer.empty()) return {};
    Bytes bytes;
    // Starts after the E0 and undoes the escapes, so that the length and the sum can be checked
    // against the real bytes.
    for (size_t i = 1; i < answer.size(); ++i) {
        const bool escaped = answer[i] == 0xD0;
        bytes.push_back(static_cast<uint8_t>(escaped ? answer[++i] + 1 : answer[i]));
    }
    EXPECT_GE(bytes.size(), 4u);
    // EXPECT_GE does not end the function, and the checks below need a node, a length, a status
    // and a sum.
    if (bytes.size() < 4) return {};
    EXPECT_EQ(answer[0], 0xE0);
    EXPECT_EQ(bytes[0], 0);
    EXPECT_EQ(bytes[1], bytes.size() - 2);
    EXPECT_EQ(static_cast<uint8_t>(std::accumulate(bytes.begin(), bytes.end() - 1, 0)), bytes.back());
    return {bytes.begin() + 2, bytes.end() - 1};
}

}  // namespace ivra::hikaru
