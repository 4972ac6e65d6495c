#pragma once

#include "mediatools/ingest/ingestdevice.h"

#include <QHash>
#include <QStringList>
#include <functional>

// Numbers for copies whose names are taken. Files in the same folder of the device that differ only in their
// extension, such as a raw photo and its JPEG, get the same number. Otherwise, one of them could end up
// beside the JPEG of another photo and be mistaken for its raw file.
class CommonNumbers {
public:
    explicit CommonNumbers(const QList<IngestFile> &files);

    // Returns the first number, starting at 0, whose names are free, or under which the file itself is
    // already there. `extension` includes the point.
    using IsTaken = std::function<bool(int number, const QString &extension)>;
    using IsThere = std::function<bool(int number)>;
    int numberFor(
        const IngestFile &file, const IsTaken &isTaken, const IsThere &isThere = [](int) { return false; });

private:
    struct Namesakes {
        QStringList extensions; // empty once they have a number
        int number = 0;
    };
    QHash<QByteArray, Namesakes> m_namesakes; // by path without extension
};
