#include "helper/documents/epsproducer.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "helper/documents/documentrecords.h"
#include "helper/documents/pdfdocument.h"
#include "helper/documents/pdfproducers.h"
#include "platform/system/childprocess.h"

static QString ghostscript()
{
    static const QString program = [] {
        const QString found = platform::findProgram("gs");
        if (!found.isEmpty())
            TavDebugLog(formatText("GhostScript installation found: %@", {found}));
        return found;
    }();
    return program;
}

// If a small file takes long, it is probably a program with an endless loop.
static int longestTime(qsizetype size)
{
    constexpr qsizetype smallFile = 128'000, largeFile = 1'024'000;
    constexpr int forSmallFiles = 8000, forOthers = 20'000;
    if (size >= largeFile)
        return longestToolTime();
    return qMin(longestToolTime(), size < smallFile ? forSmallFiles : forOthers);
}

QByteArray epsToPdf(const QString &path)
{
    constexpr quint64 largestFile = 1 << 30;
    constexpr qsizetype largestPdf = 512 << 20;
    QByteArray content;
    if (ghostscript().isEmpty() || feLoadFile(path, &content, largestFile) != 0)
        return {};
    // If Ghostscript is ended early, it leaves temporary files behind.
    const TemporaryFolder folder;
    // Ghostscript may access everything below TMPDIR, and an empty TMPDIR would mean all files.
    if (folder.path().isEmpty()) {
        TavLog("Ghostscript is not run without a folder in " + feCopyOfficialTempFolder());
        return {};
    }
    // Use pipes, because a path may contain what Ghostscript takes for a format. Anything that the file
    // itself prints must not get into the PDF.
    const QStringList arguments{"TMPDIR=" + folder.path(), ghostscript(), "-q", "-P-", "-dSAFER", "-dEPSCrop",
        "-dNOPAUSE", "-dBATCH", "-sDEVICE=pdfwrite", "-sstdout=%stderr", "-sOutputFile=-", "-"};
    const auto result = platform::runChild(
        platform::findProgram("env"), arguments, longestTime(content.size()), largestPdf, content);
    if (result.exitCode != 0) {
        TavDebugLog(formatText(
            "ghostScriptGetMetaData converting %@ failed with status %i", {path, result.exitCode}));
        return {};
    }
    return result.output;
}

int pmrThumbMakeEPSThumbnail(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const DocumentXmp xmp = readDocumentXmp(path, &result->itemExtrasFDA);
    result->setIptc(xmp.iptc);
    if (!xmp.thumbnail.isEmpty()) {
        result->visualThumbnail = xmp.thumbnail;
        takeNumbers(xmp.pages, result->mediaInfo);
        result->mediaInfo.tmmiType = MediaType::Eps;
        return 0;
    }
    if (param.thumbSize == 0)
        return 0;
    if (const auto document = PdfDocument::read(epsToPdf(path))) {
        readPages(*document, param.thumbSize, result);
        result->mediaInfo.tmmiType = MediaType::Eps;
    }
    return 0;
}
