#pragma once

#include "cataloging/discs/audiocd.h"
#include "platform/volumes/volumes.h"

#include <functional>
#include <memory>

class Progress;

// Reads the audio CD of a volume: from its files and ".TOC.plist" if it has them, or else from the drive. A
// call can take seconds, so don't use this on the main thread. Values that can't be read are empty.
class DiscDrive {
public:
    explicit DiscDrive(const platform::Volume &volume);
    ~DiscDrive();

    caAudioCD read() const; // if it has no tracks, it isn't an audio CD
    caAudioCD tableOfContents() const; // the same, but without CD-Text
    void readISRCandMCN(caAudioCD &disc, Progress &progress) const;
    // Names the disc and its tracks after their files. Only works with a ".TOC.plist"; without one, the files
    // come from the desktop, and their names say nothing.
    void readFinderTitles(caAudioCD &disc) const;
    // The path of a file with the beginning of the track. It is created in `folder` unless the volume has
    // such a file. Null if there is none.
    QString soundOfTrack(const caAudioCD &disc, quint32 track, quint32 seconds, const QString &folder,
        const std::function<bool()> &isWanted) const;

private:
    struct Drive;

    void getCDText(caAudioCD &disc) const;

    const platform::Volume m_volume;
    const std::unique_ptr<Drive> m_drive;
};
