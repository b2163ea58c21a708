/*
 * Writes sound files into a temporary folder and reads them back to check that the header agrees
 * with the sound written so far. The checks run while the file is still open, so each write must
 * leave a complete file behind. Other tests stop the growth by a size limit or a full disk, or
 * give a path that can't be opened, and compare what is printed to stderr. The fixture's frame of
 * 735 stereo pairs takes 2940 bytes.
 */
#include "host/sound/wav_file.h"

#include <gmock/gmock.h>

#include <vector>

#include "base/bytes.h"
#include "base/files.h"
#include "base/size_limit.h"
#include "base/temporary_folder.h"

namespace ivra {
namespace {

using testing::HasSubstr;

class WavFileTest : public testing::Test {
protected:
    // Expects that the header gives this many bytes of sound.
    void expect_sound(uint32_t bytes) {
        const auto file = read_file(path_);
        ASSERT_TRUE(file && file->size() >= 44 + bytes);
        EXPECT_EQ(load_le<uint32_t>(&(*file)[4]), bytes + 36);
        EXPECT_EQ(load_le<uint32_t>(&(*file)[40]), bytes);
    }
    const TemporaryFolder folder_;
    const std::string path_ = folder_ / "sound.wav";
    const std::vector<int16_t> frame_ = std::vector<int16_t>(2 * 735, 0x1234);
};

TEST_F(WavFileTest, HeaderTellsOfAllThatWasWritten) {
    WavFile wav(path_, 44100);
    expect_sound(0);
    wav.write({});
    wav.write(frame_);
    expect_sound(2940);
    wav.write(frame_);
    expect_sound(5880);
    const auto file = read_file(path_);
    ASSERT_EQ(file->size(), 44U + 5880);
    const uint8_t format[] = {16, 0, 0, 0, 1, 0, 2, 0, 0x44, 0xAC, 0, 0, 0x10, 0xB1, 2, 0, 4, 0, 16, 0};
    EXPECT_TRUE(std::equal(std::begin(format), std::end(format), &(*file)[16]));
    // This is the last byte of the first frame. Samples are stored with the low byte first, so
    // 0x1234 ends in 0x12.
    EXPECT_EQ((*file)[44 + 2939], 0x12);
}

TEST_F(WavFileTest, EndsWhereItCannotGrow) {
    for (const bool disk_is_full : {true, false}) {
        testing::internal::CaptureStderr();
        {
            WavFile wav(path_, 44100, disk_is_full ? 1 << 20 : 4000);
            std::optional<SizeLimit> disk;
            // There is room for 4002 bytes of sound, but a stereo pair takes 4, so the file must
            // end at 4000. The second frame reaches this limit, and the third must not print the
            // message again.
            if (disk_is_full) disk.emplace(44 + 4002);
            for (int i = 0; i < 3; ++i) wav.write(frame_);
        }
        const std::string said = testing::internal::GetCapturedStderr();
        EXPECT_THAT(said, HasSubstr("ends after 4000 bytes"));
        EXPECT_EQ(std::ranges::count(said, '\n'), 1) << said;
        expect_sound(4000);
    }
}

TEST_F(WavFileTest, WithoutAPlaceItSaysSoAndDoesNothing) {
    testing::internal::CaptureStderr();
    WavFile wav(folder_ / "no/folder", 44100);
    wav.write(frame_);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: IVRA_WAV: cannot write '" + (folder_ / "no/folder") + "'\n");
}

}  // namespace
}  // namespace ivra
