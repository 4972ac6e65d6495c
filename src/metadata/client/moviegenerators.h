#pragma once

#include "metadata/client/helperclient.h"
#include "metadata/client/moviefacts.h"

#include <QImage>

QString movieTimeText(double seconds); // 1:02:05

// Where a video contact sheet gets the properties and frames of one film. It is set up, asked and shut down,
// by one thread at a time. Each engine also has a static canOpenFileWithSuffix().
class TavMovieThumbnailGeneratorProtocol {
public:
    virtual ~TavMovieThumbnailGeneratorProtocol() = default;
    virtual int setupEngineForFile(const QString &path) = 0; // 0, or why it cannot be opened
    virtual double movieDurationinSeconds() const = 0;
    virtual QSize movieSize() const = 0;
    virtual double fps() const = 0;
    // Null where the film has no such thing. Sound is that of the first track.
    virtual QString videoCodecString() const = 0;
    virtual QString numAudioChannelsString() const = 0;
    virtual QString audioCodecString() const = 0;
    virtual QString timecodeString() const = 0;
    virtual bool canReallyGetAThumbnail() const = 0;
    virtual QImage movieThumbnailAtSeconds(double seconds, QSize size) = 0; // null when it cannot be made
    virtual int shutDownEngine() = 0;
};

// Asks a Glintwick of its own. Frames keep their shape, fit the size and are never enlarged; an empty size
// asks for their own.
class TavMovieThumbnailGenerator : public TavMovieThumbnailGeneratorProtocol {
public:
    static bool canOpenFileWithSuffix(const QString &suffix);
    int setupEngineForFile(const QString &path) override;
    double movieDurationinSeconds() const override { return m_facts.duration; }
    QSize movieSize() const override { return m_facts.size; }
    double fps() const override { return m_facts.frameRate; }
    QString videoCodecString() const override;
    QString numAudioChannelsString() const override;
    QString audioCodecString() const override;
    QString timecodeString() const override { return m_facts.timeCode; }
    bool canReallyGetAThumbnail() const override { return m_facts.hasFrames; }
    QImage movieThumbnailAtSeconds(double seconds, QSize size) override;
    int shutDownEngine() override;

private:
    CrashGuard m_helper;
    QString m_path;
    MovieFacts m_facts;
};

// Stands for any film while people choose what a sheet looks like: fixed values and black frames.
class TavMovieThumbnailPreviewGenerator : public TavMovieThumbnailGeneratorProtocol {
public:
    static bool canOpenFileWithSuffix(const QString &) { return true; }
    int setupEngineForFile(const QString &path) override;
    double movieDurationinSeconds() const override { return dummyDuration; }
    QSize movieSize() const override { return dummySize; }
    double fps() const override { return dummyFPS; }
    QString videoCodecString() const override { return "h.264"; }
    QString numAudioChannelsString() const override;
    QString audioCodecString() const override { return "AAC"; }
    QString timecodeString() const override { return {}; }
    bool canReallyGetAThumbnail() const override { return true; }
    QImage movieThumbnailAtSeconds(double seconds, QSize size) override;
    int shutDownEngine() override { return 0; }

    void setFrameSize(QSize size) { dummySize = size; }
    void setDuration(double seconds) { dummyDuration = seconds; }
    void setFPS(double rate) { dummyFPS = rate; }

private:
    QSize dummySize;
    double dummyDuration = 0;
    double dummyFPS = 0;
};
