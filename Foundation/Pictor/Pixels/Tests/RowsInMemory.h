// What tests of rows need: a session, rows of known bytes as a provider, the bytes of a provider's rows, and
// the code of a refusal.
#pragma once

#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"
#include "Pictor/Session/StringBuffer.h"

#include <cstdlib>
#include <cstring>
#include <gmock/gmock.h>
#include <optional>
#include <string>
#include <vector>

namespace Pictor {

class SessionTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        const std::string pagingFile = std::string(std::getenv("TMPDIR")) + "/pages";
        initializeSession(FileSpecifier(AsciiStringBuffer(pagingFile.c_str())), 0);
    }
    static void TearDownTestSuite() { destroySession(); }
};

inline constexpr Orientation allOrientations[] = {
    Orientation::TopLeft, Orientation::TopRight, Orientation::BottomLeft, Orientation::BottomRight,
    Orientation::LeftTop, Orientation::RightTop, Orientation::LeftBottom, Orientation::RightBottom};

using Bytes = std::vector<std::uint8_t>;
using Rows = std::vector<Bytes>;

template <class Value> Bytes bytesOf(std::initializer_list<Value> values) {
    Bytes bytes(sizeof(Value) * values.size());
    std::memcpy(bytes.data(), values.begin(), bytes.size());
    return bytes;
}

// Delivers the given rows; a row shorter than `rowBytes` is filled up with ones, which nobody may look at.
class RowsInMemory : public RowProviderInterface {
public:
    RowsInMemory(const DataModel& model, int width, Rows rows)
        : m_model(model.clone()), m_width(width), m_rows(std::move(rows)) {}
    ~RowsInMemory() override {
        if (deleted) ++*deleted;
    }

    void nextRow(DataBuffer& row) override {
        const Bytes& bytes = m_rows.at(m_next++);
        std::memset(row.data(), 0xFF, rowBytes());
        std::memcpy(row.data(), bytes.data(), bytes.size());
    }
    int rowsLeft() const override { return static_cast<int>(m_rows.size()) - m_next; }
    Size2i size() const override { return {m_width, static_cast<int>(m_rows.size())}; }
    const DataModel* dataModel() const override { return m_model.get(); }

    int* deleted = nullptr;

private:
    std::unique_ptr<DataModel> m_model;
    int m_width;
    Rows m_rows;
    int m_next = 0;
};

// All rows of a provider, without the bytes behind the last pixel.
inline Rows readRows(RowProviderInterface& provider) {
    Rows rows;
    DataBuffer row(static_cast<int>(provider.rowBytes()));
    const int bits = provider.size().width * provider.dataModel()->bitsPerPixel();
    while (provider.rowsLeft() > 0) {
        provider.nextRow(row);
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(row.constData());
        rows.emplace_back(bytes, bytes + (bits + 7) / 8);
    }
    return rows;
}

// The failure of the exception that the call throws; nothing when it throws none.
template <class Exception, class Call>
auto failureThrownBy(Call call) -> std::optional<decltype(std::declval<Exception>().failure())> {
    try {
        call();
        return {};
    } catch (Exception* exception) {
        const OwnedPictorException owned(exception);
        return exception->failure();
    }
}

} // namespace Pictor
