#pragma once

#include "catalog/records/fieldcodes.h"
#include "core/stores/miniflexstore.h"

#include <QList>
#include <QString>

// One audio track of a movie, 16 bytes of ItemDetail::Channels, little-endian:
//    0  u32  codec, its first character most significant
//    4  4 characters  language, filled up with a blank
//    8  u32  channels    12  u32  sample rate in Hz
struct AudioTrack {
    quint32 codec = 0;
    QByteArray language; // without the blank; empty: unknown
    quint32 channels = 0;
    quint32 sampleRate = 0;

    QByteArray encode() const;
    static AudioTrack decode(QByteArrayView bytes);
};

// The many small values that only some items have (ItemField::Details), by their ItemDetail tags. What a
// damaged field does not hold whole is absent.
class ItemDetails {
public:
    ItemDetails() = default;
    static ItemDetails decode(const QByteArray &field) { return ItemDetails(field); }
    QByteArray encode() const { return m_buffer.bytes; }

    bool has(quint16 tag) const { return !view(tag).isEmpty(); }
    QByteArrayView view(quint16 tag) const; // holds until the details change
    QByteArray data(quint16 tag) const { return view(tag).toByteArray(); }
    QString text(quint16 tag) const; // null when absent
    quint64 number(quint16 tag) const; // also a TMLongDateTime; 0 when absent
    float decimal(quint16 tag) const;
    QList<AudioTrack> audioTracks() const;

    // Empty data and texts remove the value. Data of more than 65,535 bytes is refused
    // (Result::BadParameter), a longer text is cut.
    int setData(quint16 tag, QByteArrayView data);
    int setText(quint16 tag, const QString &text);
    int setNumber(quint16 tag, quint64 value); // in the width that the tag has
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
