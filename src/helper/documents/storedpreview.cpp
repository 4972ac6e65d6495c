/*
 * Finds a preview that a program has stored with a document, and returns its bytes without
 * decoding them. storedPreview() chooses the method: folders and zip archives are searched for
 * known names, while drawings and some other formats are searched for an embedded PDF or PNG file.
 * The result is empty if nothing is found.
 */
#include "helper/documents/storedpreview.h"

#include "core/files/fileengine.h"
#include "core/formats/zipfile.h"
#include "helper/documents/book.h"
#include "metadata/readers/plaintext.h"

static constexpr quint64 largestPreview = 64 << 20;

// Where programs store previews, largest first.
static constexpr const char *previewNames[] = {
    "preview.jpg",
    "QuickLook/Preview.jpg",
    "QuickLook/Preview.png",
    "QuickLook/Thumbnail.jpg",
    "QuickLook/Thumbnail.png",
    "QuickLook/Thumbnail.tiff",
    "QuickLook/Icon.tiff",
    "QuickLook/Preview.pdf",
    "previews/preview.png",
    "preview.png",
    "Thumbnails/thumbnail.png",
    "docProps/thumbnail.jpeg",
    "docProps/thumbnail.jpg",
    "docProps/thumbnail.png",
};

static QByteArray previewInFolder(const QString &folder)
{
    QByteArray preview;
    for (const char *name : previewNames) {
        // Files that are missing or can't be loaded within the size limit are passed over, and the
        // next name is tried.
        if (feLoadFile(folder + '/' + name, &preview, largestPreview) == 0)
            return preview;
    }
    return {};
}

static QByteArray previewInArchive(zipFile &archive)
{
    const QList<zipFile::Member> members = archive.members();
    // The names are in the outer loop so that their order decides, not that of the archive's
    // members.
    for (const char *name : previewNames) {
        for (const zipFile::Member &member : members) {
            // The member's own spelling is used for reading, since its case may differ from the
            // name in the list.
            if (member.name.compare(QLatin1String(name), Qt::CaseInsensitive) == 0)
                return archive.read(member.name, largestPreview).value_or(QByteArray());
        }
    }
    // Books may have a cover under a name of their own.
    return bookCover(archive);
}

// Some programs store the preview as a complete PNG file within their own data.
static QByteArray lastPngIn(const QString &path)
{
    constexpr quint64 largestDocument = 1 << 30;
    QByteArray document;
    if (feLoadFile(path, &document, largestDocument) != 0)
        return {};
    const qsizetype start = document.lastIndexOf("\x89PNG\r\n\x1A\n");
    // The result reaches to the end of the document. PNG data has its own end chunk, so the bytes
    // after it don't matter to a reader.
    return start < 0 ? QByteArray() : document.sliced(start);
}

// A PowerCADD drawing has a PDF document near its beginning.
static QByteArray miPCGetThumbnail(const QString &path)
{
    constexpr qsizetype lastStart = 199;
    constexpr QByteArrayView endMark = "%%EOF";
    const QByteArray drawing = firstBytesOf(path, largestPreview);
    const qsizetype start = drawing.indexOf("%PDF-1");
    // A PDF document that starts after byte 199 isn't taken for the preview.
    const qsizetype end = start < 0 || start > lastStart ? -1 : drawing.indexOf(endMark, start);
    // The end mark is included: a start at 100 and a mark at 5000 give 4905 bytes.
    return end < 0 ? QByteArray() : drawing.sliced(start, end + endMark.size() - start);
}

QByteArray storedPreview(const QString &path)
{
    // Must come first, because documents can be folders, which can't be opened as files.
    if (fePathIsFolder(path))
        return previewInFolder(path);
    if (path.endsWith(".pc9", Qt::CaseInsensitive))
        return miPCGetThumbnail(path);
    if (const auto archive = zipFile::open(path))
        return previewInArchive(*archive);
    static const QStringList withPng{"afdesign", "afphoto", "afpub", "af"};
    // Only these formats are searched for a PNG, as this loads the entire file.
    return withPng.contains(path.section('.', -1), Qt::CaseInsensitive) ? lastPngIn(path) : QByteArray();
}
