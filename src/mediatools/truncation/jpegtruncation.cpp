/*
 * Measures the zero bytes after the end of JPEG files and cuts them off. truncateJpegs() runs a
 * job over the items, in which truncateJpeg() works on one file and the bytes freed are added up.
 * The number of bytes comes from getWastedSpaceSizeFor(), which opens the file and lets
 * countZeros() read it from the end. The file's state is compared before and after counting, so
 * that an outdated count isn't used.
 */
#include "mediatools/truncation/jpegtruncation.h"

#include "catalog/changes/itemjob.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notificationnames.h"
#include "core/files/fileengine.h"
#include "mediatools/truncation/truncation.texts.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <QFileInfo>

bool isJpegFile(const VextalItem &item)
{
    const QString name = item.fileName();
    return !item.isFolder()
        && (name.endsWith(".jpg", Qt::CaseInsensitive) || name.endsWith(".jpeg", Qt::CaseInsensitive));
}

static Result countZeros(int file, quint64 *size)
{
    constexpr quint64 blockSize = 1 << 20;
    const QByteArray endOfImage = "\xFF\xD9";
    const quint64 length = feGetEOF(file);
    const auto read = [&](quint64 begin, quint64 end) {
        QByteArray block(qsizetype(end - begin), Qt::Uninitialized);
        quint64 done = 0;
        const int error = feReadFromFile(file, begin, end - begin, block.data(), &done);
        // A short read counts as an error too. An empty block can only mean failure, because the
        // ranges asked for are never empty.
        return error || done != end - begin ? QByteArray() : block;
    };
    // Goes backwards in blocks of 1 MiB; all bytes from `end` on are known to be zero. In a file
    // of 3,000,000 bytes whose image takes 2,500,000, the first block begins at 1,951,424 and its
    // last nonzero byte is its 548,576th, so `end` becomes 2,500,000 and the size 500,000. If the
    // whole file is zeros, the loop runs out and the size stays 0.
    for (quint64 end = length; end > 0;) {
        const quint64 begin = end - std::min(end, blockSize);
        const QByteArray block = read(begin, end);
        if (block.isEmpty())
            return Result::Failed;
        const auto last = std::find_if(block.rbegin(), block.rend(), [](char byte) { return byte != 0; });
        end = begin + quint64(block.rend() - last);
        if (last == block.rend())
            continue;
        // The marker is read anew because it may lie across two blocks.
        if (end >= quint64(endOfImage.size()) && read(end - quint64(endOfImage.size()), end) == endOfImage)
            *size = length - end;
        return Result::Ok;
    }
    return Result::Ok;
}

Result getWastedSpaceSizeFor(const QString &path, quint64 *size)
{
    *size = 0;
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    const Result error = countZeros(file, size);
    feCloseFile(file);
    return error;
}

Result truncateJpeg(const QString &path, bool keepsDate, quint64 *freed)
{
    *freed = 0;
    const QByteArray file = fileSystemPath(QFileInfo(path).canonicalFilePath());
    platform::FileId before, now;
    // Taken before the count, because the new length is calculated from this size and the old date
    // is restored from it.
    if (const int error = platform::fileId(file, &before))
        return fileResult(error);
    quint64 wasted;
    if (const Result error = getWastedSpaceSizeFor(path, &wasted))
        return error;
    if (!wasted)
        return Result::Ok;
    if (platform::fileId(file, &now) != 0 || now != before)
        return Result::Busy; // another program is changing the file
    if (const Result error = feSetFileSize(path, before.size - wasted))
        return error;
    *freed = wasted;
    // *freed is already set, so an error with the date doesn't hide that the file became shorter.
    return keepsDate ? Result(fileResult(platform::setModificationDate(file, before.modified))) : Result::Ok;
}

TruncatedJpegs truncateJpegs(const ItemList &items, bool keepsDates)
{
    quint64 total = 0;
    const ItemJob job = {.title = Text::RemovingUnusedBytes,
        .operation = Text::ToRemoveUnusedBytes,
        .files = ItemJob::Files::Changed,
        .notification = Notify::MetadataChanged};
    const bool wereAllDone = runOnFiles(items, job, [&](const VextalItem &item, const QString &path) {
        if (!isJpegFile(item))
            return FileWork();
        // Both functions below copy these pointers, so `finish` sees what `change` has written.
        const auto freed = std::make_shared<quint64>(0);
        const auto error = std::make_shared<Result>();
        const pmrToken real = item.realToken();
        const CatalogedFile cataloged(real.catID, real.catItemID);
        return FileWork{.change =
                            [=] {
                                *error = cataloged.check(path);
                                if (!*error)
                                    *error = truncateJpeg(path, keepsDates, freed.get());
                            },
            .finish =
                [=, &total] {
                    // `total` is a local variable held by reference, so `finish` must not run
                    // after runOnFiles() has returned. The bytes are added even after an error,
                    // because the file may have been shortened before the date failed.
                    total += *freed;
                    if (*freed && real.theClass == ItemClass::Item)
                        dbUpdateDatesAndSizesForItem(real.catID, real.catItemID)
                            .ignore("an update sees it too");
                    return int(*error);
                }};
    });
    return {wereAllDone, total};
}
