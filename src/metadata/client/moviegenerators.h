#pragma once

#include "metadata/client/helperclient.h"
#include "metadata/client/moviefacts.h"

#include <QImage>

QString movieTimeText(double seconds); // 1:02:05

// Gives a video contact sheet the properties and frames of one video. Call setupEngineForFile() first and
// shutDownEngine() last; only one thread may use the object at a time. Each engine also has a static
// canOpenFileWithSuffix().
class TavMovieThumbnailGeneratorProtocol {
public:
    virtual ~TavMovieThumbnailGeneratorProtocol() = default;
    // Returns 0, or the error if the file cannot be opened.
    virtual int setupEngineForFile(const QString &path) = 0;
    virtual double movieDurationinSeconds() const = 0;
    virtual QSize movieSize() const = 0;
    virtual double fps() const = 0;
    // These are null if the video has no such value. The audio values are those of the first track.
    virtual QString videoCodecString() const = 0;
    virtual QString numAudioChannelsString() const = 0;
    virtual QString audioCodecString() const = 0;
    virtual QString timecodeString() const = 0;
    virtual bool canReallyGetAThumbnail() const = 0;
    virtual QImage movieThumbnailAtSeconds(double seconds, QSize size) = 0; // null on failure
    virtual int shutDownEngine() = 0;
};

// Asks its own Glintwick process. Frames keep their proportions, fit into the given size and are never
// enlarged. An empty size asks for full size.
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
    // Whether the video is incomplete. For times after its end, you get the last frame that is there.
    bool endsEarly() const { return m_facts.endsEarly; }
    QImage movieThumbnailAtSeconds(double seconds, QSize size) override;
    int shutDownEngine() override;

private:
    CrashGuard m_helper;
    QString m_path;
    MovieFacts m_facts;
};

// Shows a sample video with fixed values and black frames while people choose what a contact sheet looks
// like.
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
