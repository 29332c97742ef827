// The stored form of a Matrix. Up to schema 2 it had neither the row count nor the flag for its storage form.
#include "Bedrock/Numerics/Matrices/Matrix.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>

namespace {
// Schemas 0 to 2 go through the upgrader, later ones straight to the storage check.
constexpr int FirstSchemaWithRowCount = 3;
}

BEDROCK_DEFINE_PERSISTENT(MatrixRow, .schema = 1) { DD_ENTRY(m_arr); }

BEDROCK_DEFINE_PERSISTENT(Matrix, .schema = 3) {
    DD_ENTRY(m_nRows);
    DD_ENTRY(m_ncols);
    DD_ENTRY(m_bUseSingleArray);
    DD_ENTRY(m_arr);
    DD_ENTRY(m_rows);
    dd.allowMultipleBlobs();
    dd.upgrader(0, FirstSchemaWithRowCount - 1,
                [](Matrix& matrix, const ClassUpgradeContext&) { matrix.upgradeFromSchema2(); });
    dd.afterLoad([](Matrix& matrix, int storedSchema) {
        // Older matrices are left out here because their row count has to be derived first;
        // upgradeFromSchema2 then runs the same check itself.
        if (storedSchema >= FirstSchemaWithRowCount) matrix.requireMatchingStorage();
    });
}

void Matrix::upgradeFromSchema2() {
    // With the default row count of 0 and the flag set, the check drops both arrays, leaving a
    // matrix without rows.
    if (!m_arr.empty() && !m_rows.empty()) {
        dbgWarn("Matrix being upgraded uses both m_arr and m_rows.");
        return requireMatchingStorage();
    }
    m_bUseSingleArray = m_rows.empty();
    // Six values in 3 columns give 2 rows. Seven also give 2, and the check below then raises,
    // because 2 x 3 is not 7.
    m_nRows = m_bUseSingleArray && m_ncols > 0 ? m_arr.size() / m_ncols : m_rows.size();
    // Rows of a matrix without columns must be empty to pass the check, so fresh ones replace
    // them.
    if (m_ncols == 0) m_rows = Arr<MatrixRow>(m_nRows);
    requireMatchingStorage();
    // The form is corrected only after the check, since switchRepresentation relies on dimensions
    // that match the arrays.
    const bool hasWrongForm = m_bUseSingleArray ? numElements() > smallMatrixLimit() : numElements() == 0;
    if (hasWrongForm && failed(switchRepresentation())) dbgWarn("Matrix upgrade failed.");
}

void Matrix::requireMatchingStorage() {
    // Some old matrices have values but no rows. Files that were saved since then still hold them.
    if (m_nRows == 0 && m_bUseSingleArray && (m_ncols == 0 || !m_rows.empty())) {
        // Values with a column count but no m_rows are not dropped: 0 rows, 3 columns and 6 values
        // raise below.
        m_arr.clear();
        m_rows.clear();
    }
    const auto isFullRow = [&](const MatrixRow& row) { return row.m_arr.size() == m_ncols; };
    const bool matches = m_bUseSingleArray ? m_rows.empty() && m_arr.size() == numElements()
                                           : m_arr.empty() && m_rows.size() == m_nRows &&
                                                 std::ranges::all_of(m_rows, isFullRow);
    // The signs need their own test, as -2 x -3 would match six values.
    if (!matches || m_nRows < 0 || m_ncols < 0) Archive::raiseCorruptDataException(nullptr);
}
