#pragma once

#include <QByteArrayView>
#include <QImage>
#include <array>
#include <optional>

// What a picture looks like, as numbers that hardly change when it is scaled, cropped or made brighter.
class FeaturePrint {
public:
    static std::optional<FeaturePrint> of(const QImage &picture); // any thread; some 5 ms
    static std::optional<FeaturePrint> decode(QByteArrayView stored); // empty for those of another model

    QByteArray encode() const;
    // 0 for the same picture, mostly below 0.35 for altered copies, and near 0.75 for different ones.
    double distanceTo(const FeaturePrint &other) const;

private:
    static constexpr int count = 256;
    std::array<quint16, count> m_features;
};
