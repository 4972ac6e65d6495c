/*
 * Describes a sound file without reading its samples: the format comes from text resources in the
 * fork, and the duration follows from the file's size.
 */
#include "helper/sounddesigner.h"

#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "helper/resourcefork.h"
#include "platform/files/attributes.h"

#include <algorithm>
#include <limits>

// The resource is a text: one byte with its length, then the characters.
static quint32 numberFromFork(const QByteArray &fork, qint16 id, quint32 usual)
{
    const QByteArray resource = resourceFromFork(fork, "STR ", id);
    if (resource.isEmpty())
        return usual;
    // Without the cast, a length over 127 could be negative. A length beyond the end yields only
    // the characters that exist.
    const auto number = leadingNumber(QString::fromLatin1(resource.mid(1, quint8(resource[0]))));
    // Text without a number gives 0, not the usual value, which is only for a missing resource.
    return quint32(std::clamp<qint64>(number.value_or(0), 0, std::numeric_limits<quint32>::max()));
}

static quint64 secondsOf(quint64 size, quint64 bytesPerFrame, quint32 rate)
{
    // 1,764,000 bytes with 4 bytes per frame at 44100 Hz are 10 seconds. A zero from the fork must
    // not become a divisor.
    return rate && bytesPerFrame ? size / bytesPerFrame / rate : 0;
}

QByteArray pmrThumbGetSoundDesignerData(const QString &path, quint32, tmMediaInfo *)
{
    const auto fork = platform::resourceFork(fileSystemPath(path));
    if (!fork)
        return {};
    const quint32 bytesPerSample = numberFromFork(*fork, 1000, 1);
    const quint32 rate = numberFromFork(*fork, 1001, 44100);
    const quint32 channels = numberFromFork(*fork, 1002, 1);
    const quint64 seconds = secondsOf(feGetFileSize(path), quint64(bytesPerSample) * channels, rate);

    tmMediaInfo info;
    info.tmmiType = MediaType::SoundDesigner2;
    // The field has 16 bits, so longer sounds stay at 65535 seconds instead of starting again from
    // 0.
    info.tmmiSortValue1 = quint16(std::min<quint64>(seconds, std::numeric_limits<quint16>::max()));
    info.tmmiSortValue2 = rate;
    info.tmmiValue1 = channels;
    info.tmmiValue2 = bytesPerSample * 8;
    return info.encode();
}
