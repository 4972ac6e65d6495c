#pragma once

#include "catalog/records/fieldcodes.h"
#include "core/stores/miniflexstore.h"

#include <QList>
#include <QString>

// One audio track of a video, 16 bytes of ItemDetail::Channels, little-endian:
//    0  u32  codec, its first character most significant
//    4  4 characters  language, padded with a space
//    8  u32  channels    12  u32  sample rate in Hz
struct AudioTrack {
    quint32 codec = 0;
    QByteArray language; // without the padding; empty if unknown
    quint32 channels = 0;
    quint32 sampleRate = 0;

    QByteArray encode() const;
    static AudioTrack decode(QByteArrayView bytes);
};

// The small values that only some items have (ItemField::Details), by their ItemDetail tags. If the field is
// damaged, values that are incomplete count as missing.
class ItemDetails {
public:
    ItemDetails() = default;
    static ItemDetails decode(const QByteArray &field) { return ItemDetails(field); }
    QByteArray encode() const { return m_buffer.bytes; }

    bool has(quint16 tag) const { return !view(tag).isEmpty(); }
    QByteArrayView view(quint16 tag) const; // valid until the details change
    QByteArray data(quint16 tag) const { return view(tag).toByteArray(); }
    QString text(quint16 tag) const; // null if missing
    quint64 number(quint16 tag) const; // also for a TMLongDateTime; 0 if missing
    float decimal(quint16 tag) const;
    QList<AudioTrack> audioTracks() const;

    // Empty data or text removes the value. setData() returns Result::BadParameter for more than 65,535
    // bytes; setText() cuts longer texts.
    int setData(quint16 tag, QByteArrayView data);
    int setText(quint16 tag, const QString &text);
    int setNumber(quint16 tag, quint64 value); // stored in the size that belongs to the tag
    int setDecimal(quint16 tag, float value);
    int setAudioTracks(const QList<AudioTrack> &tracks);
    void remove(quint16 tag);

private:
    explicit ItemDetails(const QByteArray &field)
        : m_buffer{field}
    {
    }

    miniFlexDynArray m_buffer;
};
