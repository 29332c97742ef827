/*
 * Builds files that stop at or shortly after the header, and checks that a reader accepts them at
 * 5000 pixels a side but throws FileDescriptorException at a far larger side. Each case holds a
 * function that makes the header for a given side and the side that must be refused.
 */
#include "Pictor/Codecs/Tests/FileBuilder.h"

namespace Pictor {
namespace {

using Word = std::uint16_t;
using Long = std::uint32_t;
using PlausibleSizes = CodecTest;

TEST_F(PlausibleSizes, AFileMayBeCutOffButMayNotPromiseGigabytesOfNothing) {
    const struct {
        const char* name;
        // The lambdas below capture nothing, which is what lets them convert to this plain
        // function pointer.
        Bytes (*headerOf)(int side);
        // Applies to the cases that give no third value. 60000 still fits the 16-bit size fields,
        // which end at 65535.
        int tooLongSide = 60000;
    } cases[] = {
        {"Targa",
         [](int side) -> Bytes {
             return FileBuilder().add({0, 0, 10}).zeros(9).little<Word>({side, side}).add({24, 32});
         }},
        {"PCX",
         [](int side) -> Bytes {
             // PCX stores the last column and row instead of a size, so a side of 5000 is written
             // as 4999.
             const int last = side - 1;
             FileBuilder file;
             file.add({10, 5, 1, 8}).little<Word>({0, 0, last, last, 72, 72}).zeros(49).add({1});
             return file.little<Word>({side}).zeros(60);
         }},
        {"GIF",
         [](int side) -> Bytes {
             FileBuilder file;
             file.text("GIF89a").little<Word>({side, side}).zeros(3);
             return file.text(",").little<Word>({0, 0, side, side}).add({0, 8});
         }},
        {"PSD",
         [](int side) -> Bytes {
             FileBuilder file;
             file.text("8BPS").big<Word>({1}).zeros(6).big<Word>({3}).big<Long>({side, side});
             return file.big<Word>({8, 3}).zeros(12).big<Word>({1});
         },
         30000},
        {"Radiance",
         [](int side) {
             const std::string length = std::to_string(side);
             return bytesOfText("#?RADIANCE\n\n-Y " + length + " +X " + length + "\n");
         }},
        {"FLIC",
         [](int side) -> Bytes {
             return FileBuilder().zeros(4).little<Word>({0xAF12, 1, side, side}).zeros(116);
         },
         12000}, // a frame may be blank, so nothing is missing for certain
    };
    // Constructing the descriptor is the whole test; no rows are read.
    const auto opens = [](const Bytes& file) {
        return !failureThrownBy<FileDescriptorException>(
            [&] { const FileReadDescriptor descriptor(fileOf("promise.bin", file)); });
    };
    for (const auto& format : cases) {
        EXPECT_TRUE(opens(format.headerOf(5000))) << format.name;
        EXPECT_FALSE(opens(format.headerOf(format.tooLongSide))) << format.name;
    }
}

} // namespace
} // namespace Pictor
