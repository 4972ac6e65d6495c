#include "mediatools/ingest/importedcopies.h"

#include "core/files/fileengine.h"
#include "mediatools/ingest/importedfiles.h"

#include <QSet>
#include <algorithm>

// Each entry begins with a zero byte, so that one that a crash has cut off can't spoil the next. It has the
// file's keys, each in 16 hexadecimal digits and followed by a space, and the path of the copy.
static constexpr char entryStart = 0;
static constexpr int digitsOfKey = 16;

static QString pathOfList()
{
    return ImportedFiles::pathOfList("copies");
}

ImportedCopies::ImportedCopies()
{
    if (feLoadFile(pathOfList(), &m_list) != Result::Ok)
        return;
    // Another import can have saved its copy under the name of a deleted one. So the last entry counts.
    QSet<QByteArrayView> paths;
    for (QByteArrayView rest = m_list; !rest.isEmpty();) {
        const qsizetype start = std::max(rest.lastIndexOf(entryStart), 0ll);
        const QByteArrayView entry = rest.sliced(start + 1);
        rest = rest.first(start);
        const qsizetype pathStart = entry.indexOf('/');
        if (pathStart < 0)
            continue;
        QByteArrayView path = entry.sliced(pathStart);
        if (paths.contains(path))
            path = {};
        else
            paths.insert(path);
        for (qsizetype key = 0; key + digitsOfKey < pathStart; key += digitsOfKey + 1)
            m_paths.insert(entry.sliced(key, digitsOfKey).toULongLong(nullptr, 16), path);
    }
}

Result ImportedCopies::add(const IngestFile &file, const QString &copy)
{
    QByteArray entry(1, entryStart);
    for (const quint64 key : ImportedFiles::keysOf(file))
        entry += QByteArray::number(key, 16).rightJustified(digitsOfKey, '0') + ' ';
    const QString list = pathOfList();
    const Result error = feCreateFile(list);
    return error ? error : ImportedFiles::append(list, entry + fileSystemPath(copy));
}

bool ImportedCopies::areGone(const IngestFile &file) const
{
    QByteArrayList paths;
    for (const quint64 key : ImportedFiles::keysOf(file)) {
        for (const QByteArrayView path : m_paths.values(key))
            paths << path.toByteArray();
    }
    return !paths.isEmpty() && std::ranges::none_of(paths, [](const QByteArray &path) {
        return !path.isEmpty() && feFileExists(fileNameText(path));
    });
}
