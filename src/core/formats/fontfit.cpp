#include "core/formats/fontfit.h"

#include <QFontMetricsF>

int bestFontSizeForRect(const QString &s, const QSizeF &box, const QString &fontName)
{
    const auto fits = [&](int size) {
        QFont font(fontName);
        font.setPixelSize(size);
        const QSizeF needed = QFontMetricsF(font).size(0, s);
        return needed.width() <= box.width() && needed.height() <= box.height();
    };
    constexpr int step = 4;
    if (s.isEmpty() || !fits(1))
        return 0;
    int size = 1;
    while (fits(size + step))
        size += step;
    while (fits(size + 1))
        ++size;
    return size;
}
