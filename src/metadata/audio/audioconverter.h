#pragma once

#include <QByteArray>
#include <QString>

// Makes the short audio preview that a catalog stores for a song: a QuickTime file with one AAC track, mono,
// at 12,000 Hz and 16 kbit/s.
class miAudioConverter {
public:
    void setDuration(quint32 seconds) { m_duration = seconds; }

    // The preview starts at the beginning of the first audio track. Empty if the file has no audio.
    QByteArray convertAudioFile(const QString &path) const;

private:
    quint32 m_duration = 10;
};
