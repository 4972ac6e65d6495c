#pragma once

#include "cataloging/discs/audiocd.h"
#include "platform/volumes.h"

#include <functional>
#include <memory>

class Progress;

// The audio CD of a volume: of its files and ".TOC.plist" where it has them, else of its drive. Every call
// can take a drive seconds, so none belongs on the main thread. What cannot be read stays empty.
class DiscDrive {
public:
    explicit DiscDrive(const platform::Volume &volume);
    ~DiscDrive();

    caAudioCD read() const; // no tracks: it is no audio CD
    caAudioCD tableOfContents() const; // the same without its CD-Text
    void readISRCandMCN(caAudioCD &disc, Progress &progress) const;
    // Names the disc and its tracks after the files, but not without a ".TOC.plist": then the files are the
    // desktop's, whose names say nothing.
    void readFinderTitles(caAudioCD &disc) const;
    // A file to listen to, in that folder unless the volume has it; null when there is none.
    QString soundOfTrack(const caAudioCD &disc, quint32 track, quint32 seconds, const QString &folder,
        const std::function<bool()> &isWanted) const;

private:
    struct Drive;

    void getCDText(caAudioCD &disc) const;

    const platform::Volume m_volume;
    const std::unique_ptr<Drive> m_drive;
};
