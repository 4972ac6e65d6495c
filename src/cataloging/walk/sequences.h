#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"

// Makes one item of each run of numbered files, such as the frames of a film:
// "frame[0001...0240 (240)].tif.sequence". The entries are sorted by name.
//
// The tree walker folds runs of six and more. The list walker folds runs of five and more, and leaves their
// first file as it is.
void foldSequences(const ScanSource &source, std::vector<FoundEntry> &entries);

// The files that such an item stands for, by its name on disk and theirs as the catalogue keeps them.
class SequenceFrames {
public:
    explicit SequenceFrames(const QString &sequenceName);

    bool contain(QByteArrayView name) const;

private:
    QByteArray m_before, m_after; // the number
    qsizetype m_digits = 0;
    quint64 m_first = 1, m_last = 0;
};

constexpr quint32 sequenceCode = fileCode("META"); // the type and creator of such an item
