// What the tests of all codecs need: a session that knows the codecs, files and streams of known bytes,
// pictures to compare, and the check that no damage to a file does harm.
#pragma once

#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Codecs/Tests/Damage.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

#include <chrono>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>
#include <unistd.h>

namespace Pictor {

inline std::string testPath(const std::string& name) {
    return std::string(std::getenv("TMPDIR")) + "/" + name;
}

inline FileSpecifier specifierOf(const std::string& path) {
    return FileSpecifier(StringBuffer(std::u16string(path.begin(), path.end())));
}

inline FileSpecifier fileOf(const std::string& name, const Bytes& bytes) {
    std::ofstream(testPath(name), std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    return specifierOf(testPath(name));
}

inline Bytes bytesOfText(std::string_view text) { return Bytes(text.begin(), text.end()); }

inline Bytes bytesOf(const std::string& name) {
    std::ifstream file(testPath(name), std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

class CodecTest : public testing::Test {
protected:
    CodecTest() { registerCodecsWith(*initializeSession(specifierOf(testPath("paging")), 0)); }
    ~CodecTest() override {
        destroySession();
        unregisterCodecs(-1);
    }
};

inline Rows rowsOf(const RowProviderPtr& rows) { return rows ? readRows(*rows) : Rows(); }

// The placement of the selected frame; nothing when it has none.
inline std::optional<FormatCodecCorrelation> placementOf(const FileReadDescriptor& file) {
    const auto property = file.property(PropertyId::Correlation);
    const FormatCodecCorrelation* const placement = validCorrelation(property.get());
    return placement ? std::optional(*placement) : std::nullopt;
}

// Origin x and y, pixel width and height, rotation: for comparing with `Pointwise(DoubleNear(...), ...)`.
inline std::vector<double> numbersOf(const FormatCodecCorrelation& placement) {
    Point3d origin;
    double rotation;
    placement.origin(origin);
    placement.rotation(rotation);
    return {origin.x, origin.y, placement.pixelSize().x, placement.pixelSize().y, rotation};
}

} // namespace Pictor
