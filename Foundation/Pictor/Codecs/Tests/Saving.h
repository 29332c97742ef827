// What the tests of writers need beside ImageFiles.h.
#pragma once

#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Testing/FullDisk.h"

namespace Pictor {

struct PictureToSave {
    // The bytes of its file. `prepare` may set properties.
    Bytes savedAs(CodecKind kind, const std::function<void(FileWriteDescriptor&)>& prepare = {}) const {
        MemoryStream stream;
        FileWriteDescriptor writer(codecByKind(kind));
        writer.setOutputStream(&stream);
        writer.createImageFrame(model, {width, int(rows.size())});
        if (prepare) prepare(writer);
        EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(model, width, rows)), 1);
        return stream.bytes;
    }

    // With room for half of the file, and for all but its last byte.
    void expectFailureOnFullDisk(CodecKind kind) const {
        const std::string path = testPath("full.bin");
        const std::size_t size = savedAs(kind).size();
        for (const std::size_t room : {size / 2, size - 1}) {
            const auto failure = failureThrownBy<FileIOException>([&] {
                const FullDisk disk(room);
                FileWriteDescriptor writer(codecByKind(kind));
                writer.setFileSpecifier(specifierOf(path));
                writer.createImageFrame(model, {width, int(rows.size())});
                writer.writeRows(std::make_unique<RowsInMemory>(model, width, rows));
            });
            EXPECT_EQ(failure, FileIOFailure::WriteFailed) << room;
            EXPECT_NE(access(path.c_str(), F_OK), 0) << room;
        }
    }

    const DataModel& model;
    int width;
    Rows rows;
};

} // namespace Pictor
