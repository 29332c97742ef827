// The test that every format passes: a small sound file is read in every way that its codec offers; then it
// is cut and altered, again and again, and read so again. Run it under the address sanitizer too.
//
// Of the sound file it expects that it is recognised, that two row providers do not disturb each other, and
// that regions and an Image give the same pixels as the rows. Of a damaged one it expects no crash, no hang,
// no exception but the library's, no great use of memory, and that every delivered pixel has been written.
#pragma once

#include "Pictor/Codecs/CodecTable.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace Pictor {

struct SampleFile {
    std::string name; // without a folder
    std::vector<std::uint8_t> bytes;
};

struct DamageOptions {
    // Called with each damaged file, to mend its checksums; otherwise a decoder never gets past them.
    std::function<void(std::vector<std::uint8_t>&)> repair = {};
    int rounds = 600; // of random changes, for each file
    unsigned seed = 1;
};

// The first file is the one that is opened; each of them is damaged in turn. Needs a session.
void expectNoHarmFromDamage(const std::vector<SampleFile>& files, const ImageFormatCodec& codec,
                            const DamageOptions& options = {});
void expectNoHarmFromDamage(const std::vector<SampleFile>& files, CodecKind kind,
                            const DamageOptions& options = {});
// For a format of one file that is recognised whatever its name.
void expectNoHarmFromDamage(const std::vector<std::uint8_t>& bytes, CodecKind kind,
                            const DamageOptions& options = {});

// Reads a file of these bytes as the damage test does. Returns whether there was an image.
bool readsAnImage(const std::vector<std::uint8_t>& bytes, CodecKind kind);

} // namespace Pictor
