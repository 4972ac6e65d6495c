#include "core/feedback/progressstate.h"

void ProgressState::showAmount(quint64 amount)
{
    isNumberRest = maximum > 0;
    if (isNumberRest)
        maximum = qMax(maximum, amount);
    number = isNumberRest ? maximum - amount : amount;
    if (!isIndeterminate)
        moveBar(amount);
}

void ProgressState::moveBar(quint64 value)
{
    // Uses a double, because fullBar times a number of bytes can be too large for 64 bits.
    barPosition = maximum > 0 ? int(double(qMin(value, maximum)) * fullBar / double(maximum)) : 0;
}
