#pragma once

#include <QByteArray>
#include <QString>

// Makes the few seconds of sound that a catalogue keeps of a song: a QuickTime file with one track of AAC,
// mono, at 12,000 Hz and 16 kbit/s.
class miAudioConverter {
public:
    void setDuration(quint32 seconds) { m_duration = seconds; }

    // From the start of the file's first track of sound; empty without one.
    QByteArray convertAudioFile(const QString &path) const;

private:
    quint32 m_duration = 10;
};
