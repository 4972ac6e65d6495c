#pragma once

#include <QStringList>

// An image sequence is one item that stands for many files, "frame[0001...0240 (240)].tif.sequence". Other
// programs name them without the count. No file has that name.
class SequenceFrames {
public:
    explicit SequenceFrames(const QString &sequenceName);

    bool contain(QByteArrayView name) const; // spelled as the sequence's

private:
    QByteArray m_before, m_after; // the number
    qsizetype m_digits = 0;
    quint64 m_first = 1, m_last = 0;
};

// By the path that the item would have.
QStringList framesOfSequence(const QString &path); // those on disk, in their order
QString firstFrameOfSequence(const QString &path); // need not exist; other paths stay as they are
