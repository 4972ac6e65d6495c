/*
 * Converts a color between components in double precision, QColor and text. Both kinds of text end
 * up in the same components, but one with "#" goes through QColor and has no more precision than
 * that.
 */
#include "core/values/rgbcolor.h"

#include "core/text/strings.h"

#include <QLocale>
#include <QRgba64>
#include <QStringList>

// The largest 16-bit component, which stands for 1.
static constexpr double fullComponent = 65535;

RgbColor RgbColor::fromQColor(const QColor &color)
{
    const QRgba64 parts = color.rgba64(); // redF() and similar functions only have single precision
    return {parts.red() / fullComponent, parts.green() / fullComponent, parts.blue() / fullComponent,
        parts.alpha() / fullComponent};
}

QColor RgbColor::toQColor() const
{
    return QColor::fromRgbF(float(red), float(green), float(blue), float(alpha));
}

std::optional<RgbColor> RgbColor::fromText(const QString &text)
{
    if (text.startsWith('#'))
        return QColor::isValidColor(text) ? std::optional(fromQColor(QColor(text))) : std::nullopt;
    // The alpha of 1 stays if the text has just three numbers.
    double parts[4] = {0, 0, 0, 1};
    const QStringList words = text.split(' ', Qt::SkipEmptyParts);
    if (words.size() != 3 && words.size() != 4)
        return {};
    for (qsizetype i = 0; i < words.size(); ++i) {
        const std::optional<double> part = leadingDouble(words[i]);
        if (!part)
            return {};
        // Numbers outside 0 to 1 are moved to the nearest end, while a word without a number
        // rejects the whole text.
        parts[i] = qBound(0.0, *part, 1.0);
    }
    return RgbColor{parts[0], parts[1], parts[2], parts[3]};
}

QString RgbColor::toText() const
{
    QStringList words;
    for (const double part : {red, green, blue, alpha})
        words << QString::number(part, 'g', QLocale::FloatingPointShortest);
    return words.join(' ');
}
