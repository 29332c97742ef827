/*
 * Keeps a dense matrix in one of two storage forms and edits it in place. The flag
 * m_bUseSingleArray selects the form, and row access goes through operator[], which hides the
 * difference from code that only reads or writes elements. Resizing and inserting call
 * prepareToHold with the coming element count first, because that may change the form, and test
 * the flag only afterwards. The stored dimensions locate the rows, so column edits move the values
 * while the old column count still stands and change it last.
 */
#include "Bedrock/Numerics/Matrices/Matrix.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>
#include <cstring>

namespace {

// Returns whether there is anything to exchange; warns of an index out of range.
bool needsSwap(int i, int j, int count, const char* warning) {
    // Equal indices leave here, so swap_ranges never gets the same row twice, which it does not
    // allow. A negative pair goes on to the warning.
    if (i == j && i >= 0) return false;
    return (std::min(i, j) >= 0 && std::max(i, j) < count) || warnAndReturn(false, warning);
}

// Column edits shift values within one array, where source and target overlap, so memcpy would not
// do.
void moveValues(double* to, const double* from, int count) { std::memmove(to, from, count * sizeof(double)); }

} // namespace

Matrix::Matrix(int nRows, int nCols, bool arrayPerRow) : Matrix(arrayPerRow) {
    if (nRows < 0 || nCols < 0)
        dbgWarn("Invalid input for Matrix constructor.");
    else if (failed(resize(nRows, nCols)))
        dbgWarn("Cannot resize Matrix!");
}

// The flag has to travel with the arrays, since it tells which of them holds the values. A move
// from a matrix leaves it with the default 0 x 0 state.
void Matrix::swap(Matrix& other) noexcept {
    std::swap(m_nRows, other.m_nRows);
    std::swap(m_ncols, other.m_ncols);
    std::swap(m_bUseSingleArray, other.m_bUseSingleArray);
    m_arr.swap(other.m_arr);
    m_rows.swap(other.m_rows);
}

Err Matrix::resize(int nRows, int nCols) {
    if (isAnyNull(*this) || nRows < 0 || nCols < 0)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::resize().");
    // The dimensions are stored last, so that running out of memory leaves an empty matrix.
    m_nRows = m_ncols = 0;
    m_arr.clear();
    m_rows.clear();
    // The product is taken in 64 bits: 100000 x 100000 is 10^10, too large for an int. Past this
    // call a single array has at most smallMatrixLimit() elements, so the int product below cannot
    // overflow.
    prepareToHold(Int64(nRows) * nCols);
    if (m_bUseSingleArray) {
        m_arr.resize(nRows * nCols);
    } else {
        // The rows are built aside, so that a failure among them leaves m_rows empty, in step with
        // the zero dimensions.
        Arr<MatrixRow> rows(nRows);
        for (MatrixRow& row : rows) row.m_arr.resize(nCols);
        m_rows.swap(rows);
    }
    m_nRows = nRows;
    m_ncols = nCols;
    return Err::Success;
}

// The change goes one way, from the single array to rows. Exactly the limit still fits: 4096 x
// 4096 is 0x1000000 and stays, 4096 x 4097 switches.
void Matrix::prepareToHold(Int64 elements) {
    if (m_bUseSingleArray && elements > smallMatrixLimit()) switchRepresentation();
}

// Fills a local container from the form in use and then swaps both in, so the other member ends up
// empty. The flag flips last because operator[] needs the old form during the copy.
Err Matrix::switchRepresentation() {
    Arr<double> values;
    Arr<MatrixRow> rows;
    if (m_bUseSingleArray) {
        rows.resize(m_nRows);
        for (int i = 0; i < m_nRows; ++i) rows[i].m_arr.append((*this)[i], m_ncols);
    } else {
        // Only the way back to a single array can be refused. deleteRow and upgradeFromSchema2
        // take it with zero elements.
        if (numElements() >= smallMatrixLimit())
            return warnAndReturn(Err::Failure, "Invalid call to Matrix::switchRepresentation.");
        for (const MatrixRow& row : m_rows) values.concat(row.m_arr);
    }
    m_arr.swap(values);
    m_rows.swap(rows);
    m_bUseSingleArray = !m_bUseSingleArray;
    return Err::Success;
}

Err Matrix::insertRow(int row) {
    if (isAnyNull(*this) || row < 0)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::insertRow.");
    if (row > m_nRows) return assertAndReturn(Err::InvalidInput);
    prepareToHold(numElements() + m_ncols);
    if (m_bUseSingleArray)
        m_arr.insert(row * m_ncols, nullptr, m_ncols);
    else
        m_rows.insertOne(row, {Arr<double>(m_ncols)});
    ++m_nRows;
    return Err::Success;
}

Err Matrix::insertColumn(int column) {
    if (column < 0 || column > m_ncols)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::insertColumn.");
    prepareToHold(numElements() + m_nRows);
    if (m_bUseSingleArray) {
        m_arr.extend(m_nRows);
        // Row i moves right by i places, so the last row goes first and the tail of a row before
        // its head; otherwise unread values would be overwritten. Inserting column 1 into 1 2 | 3
        // 4 gives 1 2 3 | 3 0 4 after row 1, and 1 0 2 | 3 0 4 after row 0.
        for (int i = m_nRows - 1; i >= 0; --i) {
            double* const from = (*this)[i];
            double* const to = from + i;
            moveValues(to + column + 1, from + column, m_ncols - column);
            moveValues(to, from, column);
            to[column] = 0;
        }
    } else {
        for (MatrixRow& row : m_rows) row.m_arr.reserve(m_ncols + 1); // nothing fails half-way after this
        for (MatrixRow& row : m_rows) row.m_arr.insertOne(column, 0.0);
    }
    ++m_ncols;
    return Err::Success;
}

Err Matrix::deleteRow(int row) {
    if (isAnyNull(*this) || m_nRows < 1 || row < 0)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::deleteRow.");
    if (row >= m_nRows) return assertAndReturn(Err::InvalidInput);
    --m_nRows;
    if (m_bUseSingleArray) {
        m_arr.remove(row * m_ncols, m_ncols);
        return Err::Success;
    }
    m_rows.remove(row);
    // With no columns left either, the matrix returns to the single array. With columns it keeps
    // its row form.
    return m_nRows == 0 && m_ncols == 0 ? switchRepresentation() : Err::Success;
}

Err Matrix::deleteColumn(int column) {
    if (column < 0 || column >= m_ncols)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::deleteColumn.");
    if (m_bUseSingleArray) {
        // The reverse of insertColumn: row i moves left by i places, so rows run first to last and
        // heads before tails. The m_nRows places left over at the end are then cut off.
        for (int i = 0; i < m_nRows; ++i) {
            double* const from = (*this)[i];
            double* const to = from - i;
            moveValues(to, from, column);
            moveValues(to + column, from + column + 1, m_ncols - column - 1);
        }
        m_arr.shrink(m_arr.size() - m_nRows);
    } else {
        for (MatrixRow& row : m_rows) row.m_arr.remove(column);
    }
    --m_ncols;
    return Err::Success;
}

void Matrix::swapRows(int i, int j) {
    if (!needsSwap(i, j, m_nRows, "Invalid input for Matrix::swapRows.")) return;
    if (m_bUseSingleArray)
        std::swap_ranges((*this)[i], (*this)[i] + m_ncols, (*this)[j]);
    else
        m_rows[i].m_arr.swap(m_rows[j].m_arr);
}

void Matrix::swapCols(int i, int j) {
    if (!needsSwap(i, j, m_ncols, "Invalid input for Matrix::swapCols.")) return;
    for (int row = 0; row < m_nRows; ++row) std::swap((*this)(row, i), (*this)(row, j));
}

void Matrix::makeZero() {
    for (int i = 0; i < m_nRows; ++i) std::fill_n((*this)[i], m_ncols, 0.0);
}

void Matrix::makeIdentity() {
    makeZero();
    for (int i = 0; i < std::min(m_nRows, m_ncols); ++i) (*this)(i, i) = 1;
}

bool Matrix::isFinite() const {
    for (int i = 0; i < m_nRows; ++i)
        for (int j = 0; j < m_ncols; ++j)
            if (!std::isfinite((*this)(i, j))) return false;
    return true;
}

// The storage form does not count. The leading :: below reaches the scalar function, as the plain
// name would find this member.
bool Matrix::almostEqual(const Matrix& other) const {
    if (m_nRows != other.m_nRows || m_ncols != other.m_ncols) return false;
    for (int i = 0; i < m_nRows; ++i)
        for (int j = 0; j < m_ncols; ++j)
            if (!::almostEqual((*this)(i, j), other(i, j))) return false;
    return true;
}

void Matrix::dump() const {
    dbgPrintf("Matrix: m_bUseSingleArray = %s, numRows = %d, numCols = %d\n",
              m_bUseSingleArray ? "true" : "false", m_nRows, m_ncols);
    for (int i = 0; i < m_nRows; ++i) {
        for (int j = 0; j < m_ncols; ++j) dbgPrintf("%8g ", (*this)(i, j));
        dbgPrintf("\n");
    }
}
