#include "vision/featureprint.h"

#include "core/base/bytes.h"
#include "core/formats/zlibdata.h"
#include "vision/vision.h"

#include <cmath>

// The stored form, compressed with zlib, little-endian:
//    0  u32       mark; change it with the model or the method, so that all prints are made again
//    4  256 u16   the features; 4095 is 1
static constexpr quint32 mark = 0x31504654; // "TFP1"
static constexpr double one = 4095; // precise enough for every difference that matters, and compresses well

std::optional<FeaturePrint> FeaturePrint::of(const QImage &picture)
{
    const std::optional<QList<float>> features = vision().features(picture);
    if (!features || features->size() != count)
        return {};
    FeaturePrint print;
    std::transform(features->begin(), features->end(), print.m_features.begin(),
        [](float feature) { return quint16(std::lround(qBound(0.f, feature, 1.f) * one)); });
    return print;
}

std::optional<FeaturePrint> FeaturePrint::decode(QByteArrayView stored)
{
    constexpr int size = sizeof mark + count * sizeof(quint16);
    const QByteArray bytes = zlibUnpacked(stored, size);
    ByteReader reader(bytes);
    if (bytes.size() != size || reader.u32() != mark)
        return {};
    FeaturePrint print;
    for (quint16 &feature : print.m_features)
        feature = reader.u16();
    return print;
}

QByteArray FeaturePrint::encode() const
{
    ByteWriter writer;
    writer.u32(mark);
    for (const quint16 feature : m_features)
        writer.u16(feature);
    return zlibPacked(writer.result());
}

double FeaturePrint::distanceTo(const FeaturePrint &other) const
{
    double sum = 0;
    for (int index = 0; index < count; ++index) {
        const double difference = (m_features[index] - other.m_features[index]) / one;
        sum += difference * difference;
    }
    return std::sqrt(sum);
}
