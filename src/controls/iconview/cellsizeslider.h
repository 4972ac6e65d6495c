#pragma once

#include <QSlider>

// A slider for the width of cells. It moves evenly with the number of cells in a row, not with their width.
// Otherwise all commonly used sizes would be within its first few pixels.
class CellSizeSlider : public QSlider {
public:
    CellSizeSlider();

    void showCellSize(int size, int smallest, int largest); // sends no signal
    int cellSize() const;

private:
    double m_smallest = 1, m_largest = 1;
};
