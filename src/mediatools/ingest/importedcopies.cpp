#include "mediatools/ingest/importedcopies.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "platform/files/files.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QScopeGuard>
#include <algorithm>

// Each entry begins with a zero byte, so that one that a crash has cut off can't spoil the next. That of a
// copy has its size and date, a hash of its middle, the file's keys, and the path of the copy. That of a
// renamed or moved file has the length of its old path, and then both paths. The numbers have 16 hexadecimal
// digits, each followed by a space.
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

// People can reach a folder through links, such as a Pictures folder on another disk. Catalogs know it
// without them, and so does the list. The file itself may have moved away.
static QByteArray withoutLinks(const QString &path)
{
    const QFileInfo file(path);
    return fileSystemPath(feRealPath(file.path()) + '/' + file.fileName());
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

ImportedCopies::ImportedCopies(IngestDevice::Ref device)
    : m_device(std::move(device))
{
    constexpr qsizetype numbersOfMove = 1, numbersOfCopy = 3;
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
        const QByteArrayView path = pathStart < 0 ? QByteArrayView() : entry.sliced(pathStart);
        if (numbers.size() == numbersOfMove && numbers[0] < quint64(path.size()))
            m_moves.push_back({path.first(qsizetype(numbers[0])), path.sliced(qsizetype(numbers[0]))});
        for (qsizetype key = numbersOfCopy; key < numbers.size(); ++key)
            m_copies.insert(
                numbers[key], {numbers[0], numbers[1], numbers[2], path, qsizetype(m_moves.size())});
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
    return ImportedFiles::append(pathOfList(), entry + withoutLinks(finalPath));
}

void FollowedCopies::moved(const QString &from, const QString &to)
{
    const bool isNew = QFileInfo(from).fileName().startsWith('.'); // names of unfinished files are hidden
    const bool mayBeCopy = fteIsPhotoSuffix(to) || fteIsMovieSuffix(to) || fePathIsFolder(to);
    if (isNew || !mayBeCopy || !feFileExists(pathOfList()))
        return;
    const QByteArray former = withoutLinks(from);
    const QByteArray entry = QByteArray(1, entryStart) + asDigits(quint64(former.size())) + former;
    ImportedFiles::append(pathOfList(), entry + withoutLinks(to))
        .logFailure("remembering the new path of an imported file");
}

bool ImportedCopies::Saved::isAt(const QByteArray &place) const
{
    platform::FileId now;
    if (platform::fileId(place, &now) != 0)
        return false;
    if (now.size == size && quint64(now.modified) == modified)
        return true;
    const quint64 before = size / 2, after = size - before;
    return (now.size >= size && middleOf(place, size, before) == middle)
        || (now.size >= after && middleOf(place, size, now.size - after) == middle);
}

QByteArray ImportedCopies::placeOf(const Saved &copy) const
{
    QByteArray place = copy.path.toByteArray();
    if (copy.isAt(place))
        return place;
    for (size_t next = size_t(copy.movesBefore); next < m_moves.size(); ++next) {
        const auto &[from, to] = m_moves[next];
        if (place.startsWith(from) && (place.size() == from.size() || place[from.size()] == '/'))
            place.replace(0, from.size(), to);
    }
    return copy.isAt(place) ? place : QByteArray();
}

ImportedCopies::Copy ImportedCopies::find(const IngestFile &file, const QString &folder) const
{
    const QString wanted = feRealPath(folder);
    Copy found;
    for (const quint64 key : ImportedFiles::keysOf(file)) {
        for (const Saved &copy : m_copies.values(key)) {
            found.state = State::Missing;
            const QByteArray place = placeOf(copy);
            if (place.isNull()
                || (!folder.isNull() && feRealPath(fileNameText(platform::folderOf(place))) != wanted))
                continue;
            const QString path = fileNameText(place);
            if (!m_device || !m_device->isOriginal(file, path))
                return {m_finished.contains(file) ? State::Finished : State::Unfinished, path};
        }
    }
    return found;
}
