// A dense matrix of doubles.
//
//     Matrix a(2, 3);        // zeros
//     a(1, 2) = 5;
//     double* row = a[1];    // numCols() values; the next row need not follow in memory
//
// A matrix keeps all values in one array, or one array a row if it was asked to or has ever had more than
// smallMatrixLimit() elements. Edits that fail warn and leave it unchanged. Edits invalidate row pointers.
// Loading one whose stored sizes contradict each other raises Archive::CorruptData.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"

class MatrixRow {
public:
    BEDROCK_PERSISTENT_VALUE(MatrixRow)

    Arr<double> m_arr;
};
static_assert(sizeof(MatrixRow) == 8);

class Matrix {
public:
    BEDROCK_PERSISTENT_VALUE(Matrix)

    Matrix() = default;
    explicit Matrix(bool arrayPerRow) : m_bUseSingleArray(!arrayPerRow) {}
    // A negative dimension warns and gives a 0 x 0 matrix.
    Matrix(int nRows, int nCols, bool arrayPerRow = false);
    Matrix(const Matrix&) = default;
    Matrix(Matrix&& other) noexcept { swap(other); }
    Matrix& operator=(Matrix other) {
        swap(other);
        return *this;
    }
    void assign(const Matrix& other) { *this = other; }

    int numRows() const { return m_nRows; }
    int numCols() const { return m_ncols; }
    static constexpr int smallMatrixLimit() { return 0x1000000; }

    // Indices are not checked.
    const double* operator[](int row) const {
        return m_bUseSingleArray ? m_arr.data() + std::ptrdiff_t(row) * m_ncols : m_rows[row].m_arr.data();
    }
    double* operator[](int row) { return const_cast<double*>(std::as_const(*this)[row]); }
    const double& operator()(int row, int column) const { return (*this)[row][column]; }
    double& operator()(int row, int column) { return (*this)[row][column]; }

    // Sets every element to zero, also if the dimensions stay.
    Err resize(int nRows, int nCols);
    // The new row or column holds zeros; the index may be one past the last. A row beyond that is a fatal
    // diagnostic, and so is one beyond the last in `deleteRow`.
    Err insertRow(int row);
    Err insertColumn(int column);
    Err deleteRow(int row);
    Err deleteColumn(int column);
    void swapRows(int i, int j);
    void swapCols(int i, int j);
    void makeZero();
    void makeIdentity(); // of any shape

    bool isFinite() const;
    bool almostEqual(const Matrix& other) const;
    void dump() const; // to the standard dump

private:
    void swap(Matrix& other) noexcept;
    Int64 numElements() const { return Int64(m_nRows) * m_ncols; }
    void prepareToHold(Int64 elements);
    Err switchRepresentation();
    void requireMatchingStorage();
    void upgradeFromSchema2();

    int m_nRows = 0;
    int m_ncols = 0;
    bool m_bUseSingleArray = true;
    Arr<double> m_arr;     // row after row; empty if each row has its own array
    Arr<MatrixRow> m_rows; // empty if there is a single array
};
