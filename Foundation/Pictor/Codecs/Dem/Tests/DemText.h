// A small DEM, written without the codec's help.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <map>

namespace Pictor {

using Columns = std::vector<std::vector<float>>;

// The expectations compare it with ==, so it has to be a number that equals itself, not NaN.
inline constexpr float voided = Dem::voidElevation;

// Meant for designated initializers: a test names what differs, and the defaults make a valid file
// of two profiles.
struct DemText {
    struct Profile {
        std::vector<int> numbers;
        double y = 2000;
        double localDatum = 0;
        // Follows numbers, which must therefore be declared first. A test may set another count to
        // make the profile contradict its contents.
        int count = int(numbers.size());
    };

    std::vector<Profile> profiles = {{{100, 200}}, {{300, 400}}};
    std::map<std::size_t, std::string> fields = {}; // replace those of the header
    std::string recordC = "";
    std::string lineEnd = "";
    bool isTrimmed = false; // records lack their trailing blanks

    Bytes bytes() const {
        // UTM zone 10, metres, elevations from 100 to 400, cells of 30 x 10.
        std::string header(1024, ' ');
        std::map<std::size_t, std::string> all = fields;
        // insert leaves existing keys alone, so the caller's text wins at the same offset. Texts
        // are laid down in order of offset: one at 156 comes after the default at 150 and replaces
        // just its second number.
        all.insert({{0, "Hills"},
                    {150, "     1     1    10"},
                    {528, "     2     2"},
                    {738, "0.1D+03"},
                    {762, "400"},
                    {816, "0.300000E+02"},
                    {828, "0.100000e+02"},
                    {840, "0.100000E+01"},
                    {852, "     1" + padded(profiles.size(), 6)}});
        for (const auto& [offset, text] : all) header.replace(offset, text.size(), text);
        std::string file = record(header);
        for (const Profile& profile : profiles) {
            // Four fields of 6 and five of 24 make 144 bytes. The x is 1000 in each profile.
            std::string text = "     1     1" + padded(profile.count, 6) + "     1" + padded(1000, 24) +
                               padded(profile.y, 24) + padded(profile.localDatum, 24) + padded(0, 24) +
                               padded(0, 24);
            for (const int number : profile.numbers) {
                // Numbers end at 1020. Testing before the next one is added avoids an empty record
                // behind a profile that fills its last one exactly.
                if (text.size() == 1020) file += record(std::exchange(text, ""));
                text += padded(number, 6);
            }
            file += record(text);
        }
        return bytesOfText(recordC.empty() ? file : file + record(recordC));
    }

private:
    // The digits must fit the width, as the difference is unsigned. A double gets six decimals.
    template <class Number> static std::string padded(Number number, std::size_t width) {
        const std::string digits = std::to_string(number);
        return std::string(width - digits.size(), ' ') + digits;
    }
    std::string record(std::string text) const {
        text.resize(isTrimmed ? text.find_last_not_of(' ') + 1 : 1024, ' ');
        return text + lineEnd;
    }
};

class DemTest : public CodecTest {
protected:
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::Dem); }

    ReadImageFileFrameInterface* open(const FileSpecifier& file, int index = 0) {
        // The old frame goes before the file it came from. For the same reason m_frame is declared
        // after m_file, as members are destroyed in reverse order. The returned pointer holds
        // until the next open.
        m_frame.reset();
        m_file = codec().openRead(file);
        m_frame = m_file->frame(index);
        return m_frame.get();
    }
    ReadImageFileFrameInterface* open(const DemText& dem, int index = 0) {
        return open(fileOf("hills.dem", dem.bytes()), index);
    }
    template <class Source> Columns columnsOf(const Source& source) {
        return open(source) ? samplesOf<float>(*m_frame->createRowIterator()) : Columns();
    }

    std::unique_ptr<ReadImageFileInterface> m_file;
    std::unique_ptr<ReadImageFileFrameInterface> m_frame;
};

} // namespace Pictor
