#pragma once

#include "metadata/audio/songparsers.h"

#include <QStringList>

// Small songs and parts of them, made in code. Their sound is only zeros.
template <size_t size>
QByteArray raw(const char (&bytes)[size]) // keeps zeros in the text
{
    return QByteArray(bytes, size - 1);
}
QByteArray zeros(qsizetype count);
QByteArray big16(quint16 number);
QByteArray big32(quint32 number);
QByteArray big64(quint64 number);
QByteArray little32(quint32 number);
QByteArray sevenBit(quint32 number);

QByteArray id3Frame(int version, const QByteArray &id, const QByteArray &data, quint8 flags = 0);
QByteArray id3Tag(int version, const QByteArray &frames, quint8 flags = 0); // with padding
QByteArray titleTag(const QByteArray &title = "Title");
QByteArray mpegSound(qsizetype size = 32'000, quint32 header = 0xFFFB9040); // 128 kbit/s, 44,100 Hz

QByteArray atom(const QByteArray &type, const QByteArray &content);
QByteArray listItem(const QByteArray &type, const QByteArray &value);
QByteArray movieHeader(quint32 ticks); // 44,100 ticks per second
QByteArray mpeg4Song(const QByteArray &header, const QByteArray &items, const QByteArray &format = "mp4a",
    qsizetype soundBytes = 0, const QByteArray &description = {}); // the description of the sound in 'stsd'

QByteArray aiffChunk(const QByteArray &type, const QByteArray &content);
QByteArray aiffCommon(quint32 frames, quint16 bits, const QByteArray &compression = {}); // stereo, 44,100 Hz
QByteArray aiffSong(const QByteArray &kind, const QByteArray &chunks, quint32 statedSize = 0);

QByteArray waveChunk(const QByteArray &type, const QByteArray &content);
QByteArray waveFormat(quint16 encoding, quint16 channels, quint32 rate, quint32 byteRate, quint16 bits);
QByteArray waveSong(const QByteArray &chunks);

QByteArray cafChunk(const QByteArray &type, const QByteArray &content);
QByteArray cafSong(const QByteArray &chunks); // mono, 8,000 Hz, 2 bytes per sample
QByteArray dsfSong(quint64 seconds, const QByteArray &tag);

QByteArray flacBlock(quint8 type, const QByteArray &content);
QByteArray flacComments(const QByteArrayList &comments);
QByteArray flacPicture(const QByteArray &picture, quint32 type = 3); // a front cover
QByteArray flacSong(quint64 samples, const QByteArray &blocks); // stereo, 44,100 Hz, 16 bits

using SongParserFunction = std::optional<Song> (*)(SongFile &);
Song parsed(SongParserFunction parse, const QByteArray &bytes); // fails the test if the song is refused
std::string shown(const Song &song); // as lists show it

// A real sound file made by ffmpeg with these options: a tone of this length.
void encodeSong(const QString &path, double seconds, const QStringList &options = {});
