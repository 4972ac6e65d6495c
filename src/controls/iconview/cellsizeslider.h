#pragma once

#include <QSlider>

// Chooses the width of cells. Its knob moves evenly with the number of cells in a row, not with their width:
// otherwise all the sizes in daily use would lie within its first few pixels.
class CellSizeSlider : public QSlider {
public:
    CellSizeSlider();

    void showCellSize(int size, int smallest, int largest); // signals nothing
    int cellSize() const;

private:
    double m_smallest = 1, m_largest = 1;
};
