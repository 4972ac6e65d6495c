#include "metadata/writing/toolcopy.h"

#include "core/base/log.h"
#include "metadata/tags/exiftool.h"

#include <QFileInfo>
#include <filesystem>

Result makeToolCopy(FileReplacement &file, const QStringList &options)
{
    if (!ExifTool::isInstalled())
        return Result::NoStorage;
    const QFileInfo copy(file.copy());
    const ExifToolPath folder(copy.path());
    if (folder.path().isNull())
        return Result::Failed;
    // exiftool 12.57 can write WebP files only in place, and it relies on the suffix of the file that it
    // reads.
    const bool replacesCopy = copy.suffix().compare("webp", Qt::CaseInsensitive) == 0
        || copy.suffix() != QFileInfo(file.original()).suffix();
    if (const Result error = replacesCopy ? file.copyOriginal() : Result())
        return error;
    const ExifTool::Answer answer = replacesCopy
        ? ExifTool::singleton().ask(options + QStringList{"-overwrite_original"}, file.copy())
        : ExifTool::singleton().ask(
            options + QStringList{"-o", folder.path() + '/' + copy.fileName()}, file.original());
    constexpr quint64 longestNewValues = 64 << 10;
    if (answer.status == 0)
        return Result::Ok;
    TavForceLog("exiftool cannot write into " + file.original() + ": " + QString::fromUtf8(answer.errors));
    // exiftool doesn't say why it couldn't write a copy, and has already deleted it. So check whether the
    // disk is full.
    std::error_code error;
    const auto room = std::filesystem::space(fileSystemPath(copy.path()).constData(), error).available;
    const bool isFull = !error && room < quint64(QFileInfo(file.original()).size()) + longestNewValues;
    return isFull ? Result(Result::DiskFull) : Result(Result::ToolFailed);
}
