#include "mediatools/ingest/importedcopies.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/importedfiles.h"
#include "platform/files/files.h"

#include <QCryptographicHash>
#include <QScopeGuard>
#include <algorithm>

// Each entry begins with a zero byte, so that one that a crash has cut off can't spoil the next. It has the
// size and date of the copy, a hash of its middle, the file's keys, and the path of the copy. The numbers
// have 16 hexadecimal digits, each followed by a space.
static constexpr char entryStart = 0;
static constexpr int digitsOfNumber = 16;

static QString pathOfList()
{
    return ImportedFiles::pathOfList("copies");
}

static QByteArray asDigits(quint64 number)
{
    return QByteArray::number(number, 16).rightJustified(digitsOfNumber, '0') + ' ';
}

// The middle of a photo or video is part of its picture or sound, so it differs from that of every other
// file. New metadata moves it, but its distance from either the beginning or the end of the file stays the
// same. `size` is that of the copy as it was saved. Returns 0 if the file can't be read.
static quint64 middleOf(const QByteArray &path, quint64 size, quint64 offset)
{
    constexpr quint64 longest = 4096;
    char bytes[longest];
    quint64 read = 0;
    int file = -1;
    const auto close = qScopeGuard([&] { feCloseFile(file); });
    if (platform::openRegularFile(path, false, &file, false) != 0
        || platform::readAt(file, offset, bytes, std::min(longest, size - size / 2), &read) != 0)
        return 0;
    return ByteReader(
        QCryptographicHash::hash(QByteArrayView(bytes, qsizetype(read)), QCryptographicHash::Md5))
        .u64();
}

ImportedCopies::ImportedCopies()
{
    constexpr qsizetype numbersOfCopy = 3;
    if (feLoadFile(pathOfList(), &m_list) != Result::Ok)
        return;
    for (qsizetype start = 0; start < m_list.size();) {
        const qsizetype next = m_list.indexOf(entryStart, start + 1), end = next < 0 ? m_list.size() : next;
        const QByteArrayView entry = QByteArrayView(m_list).sliced(start + 1, end - start - 1);
        start = end;
        const qsizetype pathStart = entry.indexOf('/');
        QList<quint64> numbers;
        for (qsizetype digit = 0; digit + digitsOfNumber < pathStart; digit += digitsOfNumber + 1)
            numbers << entry.sliced(digit, digitsOfNumber).toULongLong(nullptr, 16);
        for (qsizetype key = numbersOfCopy; key < numbers.size(); ++key)
            m_copies.insert(numbers[key], {numbers[0], numbers[1], numbers[2], entry.sliced(pathStart)});
    }
}

Result ImportedCopies::add(const IngestFile &file, const QString &copy, const QString &finalPath)
{
    const QByteArray path = fileSystemPath(copy);
    platform::FileId saved;
    if (const int error = platform::fileId(path, &saved))
        return desktopResult(error);
    const quint64 middle = middleOf(path, saved.size, saved.size / 2);
    if (middle == 0)
        return Result::Failed;
    QByteArray entry(1, entryStart);
    entry += asDigits(saved.size) + asDigits(quint64(saved.modified)) + asDigits(middle);
    for (const quint64 key : ImportedFiles::keysOf(file))
        entry += asDigits(key);
    const QString list = pathOfList();
    const Result error = feCreateFile(list);
    return error ? error : ImportedFiles::append(list, entry + fileSystemPath(finalPath));
}

bool ImportedCopies::Copy::isThere() const
{
    const QByteArray name = path.toByteArray();
    platform::FileId now;
    if (platform::fileId(name, &now) != 0)
        return false;
    if (now.size == size && quint64(now.modified) == modified)
        return true;
    const quint64 before = size / 2, after = size - before;
    return (now.size >= size && middleOf(name, size, before) == middle)
        || (now.size >= after && middleOf(name, size, now.size - after) == middle);
}

QList<ImportedCopies::Copy> ImportedCopies::copiesOf(const IngestFile &file) const
{
    QList<Copy> copies;
    for (const quint64 key : ImportedFiles::keysOf(file))
        copies << m_copies.values(key);
    return copies;
}

QString ImportedCopies::copyIn(const QString &folder, const IngestFile &file) const
{
    const QByteArray wanted = fileSystemPath(folder);
    for (const Copy &copy : copiesOf(file)) {
        const QByteArray path = copy.path.toByteArray();
        if (platform::folderOf(path) == wanted && copy.isThere())
            return fileNameText(path);
    }
    return {};
}

bool ImportedCopies::areGone(const IngestFile &file) const
{
    const QList<Copy> copies = copiesOf(file);
    return !copies.isEmpty() && std::ranges::none_of(copies, &Copy::isThere);
}
