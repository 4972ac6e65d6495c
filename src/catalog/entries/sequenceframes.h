#pragma once

#include <QStringList>

// An image sequence is one item for many files, such as "frame[0001...0240 (240)].tif.sequence". Other
// programs leave out the count in parentheses. There is no file with that name.
class SequenceFrames {
public:
    explicit SequenceFrames(const QString &sequenceName);

    bool contain(QByteArrayView name) const; // case matters

private:
    QByteArray m_before, m_after; // the text before and after the number
    qsizetype m_digits = 0;
    quint64 m_first = 1, m_last = 0;
};

// These take the path that the item would have.
QStringList framesOfSequence(const QString &path); // existing files, sorted by name
QString firstFrameOfSequence(const QString &path); // the file may be missing; returns other paths unchanged
