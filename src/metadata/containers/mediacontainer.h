#pragma once

#include "metadata/containers/ffmpeg.h"

#include <QIODevice>
#include <QList>
#include <optional>
#include <span>

// A film, song or picture as libavformat reads it. It is opened once, as one of the formats that the caller
// names, and no other file is ever opened for it: a playlist under any suffix would lead to them.
class MediaContainer {
public:
    // `formats` are libavformat's names: "ogg,asf". Null when the file is none of them, or has no track.
    static std::unique_ptr<MediaContainer> open(const QString &path, const char *formats);
    static std::unique_ptr<MediaContainer> open(
        std::unique_ptr<QIODevice> file, const char *formats, const QString &name = {});
    MediaContainer(const MediaContainer &) = delete;
    ~MediaContainer();

    // Looks into the tracks for what the head of the file has left open. Before anything is asked or decoded.
    void examineTracks();
    void examineCodecs(); // the same, but also when the head leaves open only what few ask, such as colours

    AVFormatContext &format() const { return *m_format; }
    bool isFormat(QByteArrayView name) const;
    std::span<AVStream *const> tracks() const { return {m_format->streams, m_format->nb_streams}; }
    AVStream *firstTrack(AVMediaType type) const; // a cover is no video track

    double duration() const; // in seconds; 0: unknown
    qint64 bitRate() const; // of the whole file, in bits a second; 0: unknown
    QString value(
        const char *key) const; // in any letter case: the file's, else the first track's that has it
    QByteArray cover() const; // the first attached picture, as its file

    struct Chapter {
        double start; // seconds
        QString title;
    };
    QList<Chapter> chapters() const;

private:
    struct Input;
    explicit MediaContainer(std::unique_ptr<QIODevice> file);
    bool headTellsAll() const;

    const std::unique_ptr<Input> m_input;
    AVIOContext *m_io = nullptr;
    AVFormatContext *m_format = nullptr;
};

QString dictionaryText(const AVDictionary *keys, const char *key); // in any letter case
