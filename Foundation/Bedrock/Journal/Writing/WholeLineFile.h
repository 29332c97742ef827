// Stands between the journal and its file, so that the file only ever holds whole lines. Text is collected
// until it is flushed; an unfinished line waits for its end. What a full disk cuts off is taken back, and a
// comment marks the gap once writing works again. Writing never throws a file exception.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/Files/CStdioFile.h"

#include <string>

class WholeLineFile final : public CStdioFile {
public:
    explicit WholeLineFile(Owner<CStdioFile> file) : m_file(std::move(file)) {}
    ~WholeLineFile() override; // writes an unfinished line too

    void Write(const void* data, UINT count) override;
    void Flush() override;

private:
    void writePending(std::size_t count);

    const Owner<CStdioFile> m_file;
    std::string m_pending;
    bool m_hasGap = false;
};
