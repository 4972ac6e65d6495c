#include "export/photos/photoexport.h"

#include <QPointF>
#include <cmath>

// Its light for each value of a pixel, as the standard for television has it.
static QList<uint16_t> televisionCurve()
{
    constexpr int steps = 1024;
    constexpr double most = 65535;
    QList<uint16_t> curve;
    for (int i = 0; i < steps; ++i) {
        const double value = double(i) / (steps - 1);
        const double light = value < 0.0812 ? value / 4.5 : std::pow((value + 0.0993) / 1.0993, 1 / 0.45);
        curve << uint16_t(std::lround(light * most));
    }
    return curve;
}

std::span<const ColorProfileChoice> colorProfileChoices()
{
    static const ColorProfileChoice choices[] = {
        {"sRGB", QColorSpace::SRgb},
        {"Adobe RGB (1998)", QColorSpace::AdobeRgb},
        {"ProPhoto RGB", QColorSpace::ProPhotoRgb},
        {"Display P3", QColorSpace::DisplayP3},
        {"BT.2020 (Rec.2020)",
            [] {
                QColorSpace space(
                    {0.3127, 0.3290}, {0.708, 0.292}, {0.170, 0.797}, {0.131, 0.046}, televisionCurve());
                space.setDescription("BT.2020");
                return space;
            }()},
    };
    return choices;
}
