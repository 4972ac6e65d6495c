#include "export/photos/photoexport.h"

#include <QPointF>

// Qt has no preset for this television standard, so define it by its primaries and white point.
static QColorSpace televisionColors()
{
    constexpr float gammaOfScreens = 2.4f;
    QColorSpace space({0.3127, 0.3290}, {0.708, 0.292}, {0.170, 0.797}, {0.131, 0.046},
        QColorSpace::TransferFunction::Gamma, gammaOfScreens);
    space.setDescription("BT.2020");
    return space;
}

std::span<const ColorProfileChoice> colorProfileChoices()
{
    static const ColorProfileChoice choices[] = {
        {"sRGB", QColorSpace::SRgb},
        {"Adobe RGB (1998)", QColorSpace::AdobeRgb},
        {"ProPhoto RGB", QColorSpace::ProPhotoRgb},
        {"Display P3", QColorSpace::DisplayP3},
        {"BT.2020 (Rec.2020)", televisionColors()},
    };
    return choices;
}
