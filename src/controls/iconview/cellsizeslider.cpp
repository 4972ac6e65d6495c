/*
 * Turns slider positions from 0 to 1000 into cell widths and back by interpolating between the
 * reciprocals of the two limits.
 */
#include "controls/iconview/cellsizeslider.h"

#include <cmath>

static constexpr int positions = 1000;

CellSizeSlider::CellSizeSlider()
    : QSlider(Qt::Horizontal)
{
    setRange(0, positions);
    setSingleStep(positions / 25);
    setPageStep(positions / 5);
}

void CellSizeSlider::showCellSize(int size, int smallest, int largest)
{
    m_smallest = smallest;
    m_largest = largest;
    const QSignalBlocker notByPeople(this);
    // Keeps the position if it already rounds to this size.
    if (size != cellSize())
        setValue(qRound(positions * (1 / m_smallest - 1.0 / size) / (1 / m_smallest - 1 / m_largest)));
}

int CellSizeSlider::cellSize() const
{
    // With limits of 50 and 200, position 500 gives 80, as 1/80 is midway between 1/50 and 1/200.
    return qRound(1 / std::lerp(1 / m_smallest, 1 / m_largest, double(value()) / positions));
}
