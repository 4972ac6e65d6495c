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

int CommonNumbers::numberFor(const IngestFile &file, const IsTaken &isTaken)
{
    Namesakes &namesakes = m_namesakes[pathWithoutExtension(file)];
    const QStringList extensions = std::exchange(namesakes.extensions, {})
        << file.name.sliced(extensionStart(file.name));
    while (std::ranges::any_of(
        extensions, [&](const QString &extension) { return isTaken(namesakes.number, extension); }))
        ++namesakes.number;
    return namesakes.number;
}
