#include "metadata/client/moviefacts.h"

#include "core/base/bytes.h"
#include "core/text/strings.h"

static constexpr double millionths = 1e6;

QByteArray MovieFacts::encode() const
{
    const auto fixed = [](double value) { return quint64(qBound(0.0, value * millionths + 0.5, 1e18)); };
    ByteWriter writer;
    writer.u64(fixed(duration)).u32(quint32(size.width())).u32(quint32(size.height())).u64(fixed(frameRate));
    return writer.u32(videoCodec)
        .u8(quint8(hasFrames | endsEarly << 1))
        .bytes(firstSound.encode())
        .bytes(timeCode.toUtf8())
        .result();
}

std::optional<MovieFacts> MovieFacts::decode(QByteArrayView bytes)
{
    constexpr int trackSize = 16;
    ByteReader reader(bytes);
    MovieFacts facts;
    facts.duration = double(reader.u64()) / millionths;
    facts.size.setWidth(reader.i32());
    facts.size.setHeight(reader.i32());
    facts.frameRate = double(reader.u64()) / millionths;
    facts.videoCodec = reader.u32();
    const quint8 flags = reader.u8();
    facts.hasFrames = flags & 1;
    facts.endsEarly = flags & 2;
    const QByteArrayView sound = reader.take(trackSize);
    if (!reader.ok())
        return {};
    facts.firstSound = AudioTrack::decode(sound);
    facts.timeCode = PMRStringFromUTF8(reader.take(reader.left()));
    return facts;
}
