/*
 * Fills a cgSimpleResult for a PDF file from its XMP data and, where that isn't enough, from the
 * document itself. Both entry points begin with the XMP data, the checksum and the stored
 * thumbnail. One opens the document only if it needs a picture or page numbers, the other also to
 * get the text. The IPTC texts are collected in the DocumentXmp and reach the result at the end,
 * so takeInfo must run before that.
 */
#include "helper/documents/pdfproducers.h"

#include "catalog/records/contentchecksum.h"
#include "core/base/results.h"
#include "core/files/checksum.h"
#include "core/text/strings.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/pdfdocument.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/images/photoreader.h"

#include <QFile>
#include <ranges>

namespace {
// Decides whose text wins if both have one. With Xmp, the document's values only fill empty texts.
enum class Precedence { Xmp, Document };

void takeInfo(const PdfDocument &document, Precedence precedence, DocumentXmp &xmp)
{
    const struct {
        const char *key;
        int text;
    } table[] = {
        {"Author", IptcText::Byline}, {"Title", IptcText::ObjectName}, {"Keywords", IptcText::Keywords}};
    for (const auto &row : table) {
        QString &text = xmp.iptc.texts[size_t(row.text)];
        const QString value = document.info(row.key);
        // An empty value in the document never erases a text, whatever the precedence.
        if (value.isEmpty() || (precedence == Precedence::Xmp && !text.isEmpty()))
            continue;
        text = row.text == IptcText::Keywords ? documentKeywords(value).join('\r') : value;
    }
    // Sidecars contain what people have edited here, so the document's own values must not replace it.
    iptcFullData edited = xmp.iptc;
    // The sidecars are applied to a copy, from the last to the first. Only the texts in the table
    // are taken from it, so this second pass can't change other fields.
    for (const XmpMeta &sidecar : xmp.sidecars | std::views::reverse)
        xmpProcessRecord(sidecar, {.iptc = &edited}, XmpSource::Sidecar);
    for (const auto &row : table)
        xmp.iptc.texts[size_t(row.text)] = edited.texts[size_t(row.text)];
}

void takeNumbers(const PdfDocument &document, tmMediaInfo &info)
{
    // Without the limit, 70000 pages would become 4464 in 16 bits.
    info.tmmiSortValue1 = quint16(qBound(0, document.pages(), 65535));
    info.tmmiSortValue2 = packedSize(document.size(PdfDocument::Media));
}

QString contentOf(const PdfDocument &document)
{
    // The byte limit applies only to the preview of the first page, not to the entire text.
    if (!Prefs::entirePDFText.get())
        return beginningOf(document.text(0), Prefs::textPreviewBytes.get());
    QString text;
    for (int page = 0; page < document.pages(); ++page)
        text += document.text(page);
    return text;
}

// After the metadata that exiftool appends, the file ends with the size that it had before:
//     %EndExifToolUpdate 573
//     startxref
//     3635
//     %%EOF
quint32 checksumWithoutNewMetadata(const QString &path)
{
    constexpr qint64 endOfUpdate = 128, checked = 64 << 10;
    const QLatin1String mark("%EndExifToolUpdate ");
    QFile file(path);
    // Files shorter than 128 bytes are searched from their start.
    if (!file.open(QFile::ReadOnly) || !file.seek(std::max(qint64(0), file.size() - endOfUpdate)))
        return 0;
    const QString end = QString::fromLatin1(file.read(endOfUpdate));
    const qsizetype at = end.lastIndexOf(mark);
    const qint64 before = at < 0 ? 0 : leadingNumber(end.sliced(at + mark.size())).value_or(0);
    // With 573 after the mark, only the first 573 bytes count, so the checksum equals that of the
    // file before the update. If the number is missing, 0 or not less than the file's size, the
    // whole file counts.
    const qint64 size = before > 0 && before < file.size() ? before : file.size();
    // Only the last 64 KiB before that end are read, which keeps this fast for large documents.
    const qint64 start = std::max(qint64(0), size - checked);
    return file.seek(start) ? crc32withInitialCrc32(file.read(size - start)) : 0;
}

QByteArray pictureOf(const PdfDocument &document, PdfDocument::Box box, quint32 thumbSize)
{
    // The longest side is in the lower 16 bits of thumbSize: 0x10200 gives 512.
    return pmrThumbMakeJPGData(document.picture(box, int(thumbSize & 0xFFFF)));
}
}

void takeNumbers(const xmpExtrasRecord &pages, tmMediaInfo &info)
{
    info.tmmiSortValue1 = quint16(qMin(pages.pages, 65535u));
    info.tmmiSortValue2 = packedSize(QSizeF(pages.width, pages.height));
}

void readPages(const PdfDocument &document, quint32 thumbSize, cgSimpleResult *result)
{
    takeNumbers(document, result->mediaInfo);
    result->visualThumbnail = pictureOf(document, PdfDocument::Media, thumbSize);
}

int trThumbGetPDFFileInfos(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    DocumentXmp xmp = readDocumentXmp(path, &result->itemExtrasFDA);
    result->itemExtrasFDA.setNumber(contentChecksum, checksumWithoutNewMetadata(path));
    result->mediaInfo.tmmiType = MediaType::Pdf;
    result->visualThumbnail = xmp.thumbnail;
    const bool wantsPicture = xmp.thumbnail.isEmpty() && param.thumbSize != 0;
    if (wantsPicture) {
        const auto document = PdfDocument::open(path);
        // The requested picture can't be made without the document, so this is an error. The IPTC
        // texts aren't stored then.
        if (!document)
            return Result::Failed;
        takeInfo(*document, Precedence::Document, xmp);
        readPages(*document, param.thumbSize, result);
    } else if (xmp.pages.width != 0) {
        // The XMP data already has the page count and size, so the document needn't be opened.
        takeNumbers(xmp.pages, result->mediaInfo);
    } else if (const auto document = PdfDocument::open(path)) {
        takeInfo(*document, Precedence::Xmp, xmp);
        takeNumbers(*document, result->mediaInfo);
    }
    result->setIptc(xmp.iptc);
    return 0;
}

int pmrThumbMakePDFThumbnailAndContent(
    const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    DocumentXmp xmp = readDocumentXmp(path, &result->itemExtrasFDA);
    result->itemExtrasFDA.setNumber(contentChecksum, checksumWithoutNewMetadata(path));
    result->mediaInfo.tmmiType = MediaType::Pdf;
    result->visualThumbnail = xmp.thumbnail;
    if (const auto document = PdfDocument::open(path)) {
        takeInfo(*document, Precedence::Xmp, xmp);
        takeNumbers(*document, result->mediaInfo);
        result->textContentData = PMRStringGetUTF8Bytes(contentOf(*document));
        // Rendered only if there is no stored thumbnail. This shows the art box, whereas readPages
        // shows the media box.
        if (xmp.thumbnail.isEmpty())
            result->visualThumbnail = pictureOf(*document, PdfDocument::Art, param.thumbSize);
    }
    result->setIptc(xmp.iptc);
    return 0;
}
