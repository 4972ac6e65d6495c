#pragma once

#include <QColor>
#include <QString>
#include <optional>

// A color that people chose, with components from 0 to 1. They keep their full precision, which a QColor
// would round. As text, it looks like this: "0.965 0.467 0.439 1".
struct RgbColor {
    double red = 0, green = 0, blue = 0, alpha = 1;

    bool operator==(const RgbColor &) const = default;
    static RgbColor fromQColor(const QColor &color);
    QColor toQColor() const;
    static std::optional<RgbColor> fromText(const QString &text); // also accepts "#f67770"
    QString toText() const;
};
