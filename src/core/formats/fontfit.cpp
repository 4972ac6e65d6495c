/*
 * Finds the size by doubling it until the text no longer fits, then halving the range between.
 */
#include "core/formats/fontfit.h"

#include <QFontMetricsF>

int bestFontSizeForRect(const QString &s, const QSizeF &box, QFont font)
{
    const auto fits = [&](int size) {
        font.setPixelSize(size);
        const QSizeF needed = QFontMetricsF(font).size(0, s);
        return needed.width() <= box.width() && needed.height() <= box.height();
    };
    if (s.isEmpty() || !fits(1))
        return 0;
    // If 13 is the largest that fits, doubling stops at 8 and 16, and then 12, 14 and 13 are
    // tried.
    int size = 1, tooLarge = 2;
    for (; fits(tooLarge); tooLarge *= 2)
        size = tooLarge;
    while (tooLarge - size > 1) {
        const int middle = (size + tooLarge) / 2;
        (fits(middle) ? size : tooLarge) = middle;
    }
    return size;
}
