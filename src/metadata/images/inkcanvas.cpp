/*
 * Converts CMYK lines to sRGB with Little CMS while thinning them out. The constructor builds the
 * transform and, only if that works, allocates `image`. The caller must therefore check that
 * `image` isn't null before it passes the lines to addLine(), from top to bottom.
 */
#include "metadata/images/inkcanvas.h"

#include <cstring>
#include <lcms2.h>

// Keeps one pixel in `m_step`, in both directions. With 8000 pixels and a longest side of 256, the
// step is 8000 / 1024 = 7, and 1143 pixels remain.
InkCanvas::InkCanvas(QByteArrayView profile, Values values, QSize size, int longestSide, bool hasOpacity)
    : m_step(std::max(1, std::max(size.width(), size.height()) / (4 * std::max(1, longestSide))))
    , m_channels(inks + hasOpacity)
    , m_transform(nullptr, cmsDeleteTransform)
{
    using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
    const Profile press(cmsOpenProfileFromMem(profile.data(), quint32(profile.size())), cmsCloseProfile);
    const Profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
    const cmsUInt32Number from = (hasOpacity ? TYPE_CMYKA_8 : TYPE_CMYK_8) | FLAVOR_SH(values == ZeroIsFull);
    if (press && screen) {
        m_transform.reset(cmsCreateTransform(press.get(), from, screen.get(),
            hasOpacity ? TYPE_RGBA_8 : TYPE_RGB_8, INTENT_RELATIVE_COLORIMETRIC,
            cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_LOWRESPRECALC | cmsFLAGS_COPY_ALPHA));
    }
    if (m_transform)
        image = QImage((size.width() + m_step - 1) / m_step, (size.height() + m_step - 1) / m_step,
            hasOpacity ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
}

void InkCanvas::addLine(quint8 *line)
{
    // Skipped lines count too, so each line must be passed in.
    if (const int y = m_lines++; y % m_step == 0) {
        for (int x = 0; x < image.width(); ++x)
            std::memmove(line + x * m_channels, line + x * m_step * m_channels, size_t(m_channels));
        cmsDoTransform(m_transform.get(), line, image.scanLine(y / m_step), quint32(image.width()));
    }
}
