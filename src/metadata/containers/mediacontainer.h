#pragma once

#include "metadata/containers/ffmpeg.h"

#include <QIODevice>
#include <QList>
#include <optional>
#include <span>

// A video, song or picture opened with libavformat. The caller names the formats that the file may have. No
// other file is ever opened: a playlist, whatever its suffix, could otherwise lead to any file.
class MediaContainer {
public:
    // `formats` are names of libavformat, such as "ogg,asf". Null if the file has none of these formats, or
    // no tracks.
    static std::unique_ptr<MediaContainer> open(const QString &path, const char *formats);
    static std::unique_ptr<MediaContainer> open(
        std::unique_ptr<QIODevice> file, const char *formats, const QString &name = {});
    MediaContainer(const MediaContainer &) = delete;
    ~MediaContainer();

    // Reads parts of the tracks to find properties that the file's head doesn't tell. Call it before you use
    // any property or decode anything.
    void examineTracks();
    void examineCodecs(); // the same, but also looks for rarely needed properties, such as colors

    AVFormatContext &format() const { return *m_format; }
    bool isFormat(QByteArrayView name) const;
    std::span<AVStream *const> tracks() const { return {m_format->streams, m_format->nb_streams}; }
    AVStream *firstTrack(AVMediaType type) const; // a cover doesn't count as a video track

    double duration() const; // in seconds; 0: unknown
    // Whether the file ends much earlier than its head says, for example because a copy was interrupted. This
    // moves the position.
    bool endsEarly() const;
    qint64 bitRate() const; // of the whole file, in bits per second; 0: unknown
    // Ignores case. Returns the file's value, or else that of the first track that has one.
    QString value(const char *key) const;
    QByteArray cover() const; // the first attached picture, as a picture file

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

QString dictionaryText(const AVDictionary *keys, const char *key); // ignores case
