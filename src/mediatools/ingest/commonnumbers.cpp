/*
 * Finds one free number for each group of files that share a path without extension. The
 * constructor collects the extensions, and the first request in a group tests them all.
 */
#include "mediatools/ingest/commonnumbers.h"

#include "core/files/fileengine.h"

#include <algorithm>
#include <utility>

static QByteArray pathWithoutExtension(const IngestFile &file)
{
    return file.path.first(extensionStart(file.path));
}

CommonNumbers::CommonNumbers(const QList<IngestFile> &files)
{
    for (const IngestFile &file : files)
        m_namesakes[pathWithoutExtension(file)].extensions << file.name.sliced(extensionStart(file.name));
}

int CommonNumbers::numberFor(const IngestFile &file, const IsTaken &isTaken, const IsThere &isThere)
{
    Namesakes &namesakes = m_namesakes[pathWithoutExtension(file)];
    // This empties the list, so later files of the group test only their own extension, starting
    // from the number already found.
    const QStringList extensions = std::exchange(namesakes.extensions, {})
        << file.name.sliced(extensionStart(file.name));
    const auto isAnyTaken = [&](int number) {
        return std::ranges::any_of(
            extensions, [&](const QString &extension) { return isTaken(number, extension); });
    };
    // If only the JPEG's name is taken at 0, its raw file moves to 1 too.
    while (isAnyTaken(namesakes.number) && !isThere(namesakes.number))
        ++namesakes.number;
    return namesakes.number;
}
