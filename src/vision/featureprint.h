#pragma once

#include <QByteArrayView>
#include <QImage>
#include <array>
#include <optional>

// Describes what a picture looks like, as numbers that hardly change when the picture is scaled, cropped or
// brightened.
class FeaturePrint {
public:
    static std::optional<FeaturePrint> of(const QImage &picture); // any thread; takes about 5 ms
    // Empty if it was made with another model.
    static std::optional<FeaturePrint> decode(QByteArrayView stored);

    QByteArray encode() const;
    // 0 for the same picture, usually below 0.35 for edited copies, and about 0.75 for different pictures.
    double distanceTo(const FeaturePrint &other) const;

private:
    static constexpr int count = 256;
    std::array<quint16, count> m_features;
};
