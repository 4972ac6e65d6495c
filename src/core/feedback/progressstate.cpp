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
    // In real numbers, since fullBar times a number of bytes can pass 64 bits.
    barPosition = maximum > 0 ? int(double(qMin(value, maximum)) * fullBar / double(maximum)) : 0;
}
