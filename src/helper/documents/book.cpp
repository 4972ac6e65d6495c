/*
 * Reads text, date and cover of an e-book from its ZIP archive. The constructor of Book goes from
 * the container file to the package document and decodes it once; the other methods use that
 * result, and cover() also reads pictures from the archive. A part that is missing counts as
 * empty, so a damaged book yields fewer values rather than an error. Only bookRecords() insists on
 * the container file.
 */
#include "helper/documents/book.h"

#include "catalog/records/exifvalues.h"
#include "core/base/log.h"
#include "core/formats/imagedata.h"
#include "core/formats/zipfile.h"
#include "core/text/strings.h"
#include "helper/documents/bookpackage.h"
#include "metadata/images/photoreader.h"
#include "metadata/tags/photorecords.h"

#include <QDir>
#include <QSet>
#include <QUrl>
#include <QXmlStreamReader>

namespace {
class Book {
public:
    explicit Book(zipFile &archive);

    bool hasContainer() const { return m_names.contains(containerName); }
    // The mere presence of this member marks the book as encrypted; its content isn't read.
    QString text() const { return processOPFData(m_package, m_names.contains("META-INF/encryption.xml")); }
    QDateTime date() const { return m_package.date(); }
    QByteArray cover() const;

private:
    static constexpr char containerName[] = "META-INF/container.xml";
    QByteArray read(const QString &name) const;

    // Must outlive this object, since cover() still reads from it.
    zipFile &m_archive;
    QSet<QString> m_names;
    QString m_folder; // folder of the package document
    BookPackage m_package;
};

// Returns the path of the package document, which lists the contents of the book.
QString packagePath(const QByteArray &container)
{
    QXmlStreamReader xml(container);
    while (!xml.atEnd()) {
        // The first package document wins if there are several. A syntax error also makes atEnd()
        // true, so the loop ends.
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"rootfile")
            return xml.attributes().value("full-path").toString();
    }
    return {};
}

Book::Book(zipFile &archive)
    : m_archive(archive)
{
    // Has to come first, because read() finds only names in this set.
    for (const zipFile::Member &member : archive.members())
        m_names.insert(member.name);
    const QString package = packagePath(read(containerName));
    // "OEBPS/content.opf" gives "OEBPS", and "content.opf" an empty folder.
    m_folder = package.section('/', 0, -2);
    m_package = BookPackage::decode(read(package));
}

QByteArray Book::read(const QString &name) const
{
    constexpr quint64 largestPart = 32 << 20;
    return m_names.contains(name) ? m_archive.read(name, largestPart).value_or(QByteArray()) : QByteArray();
}

QByteArray Book::cover() const
{
    if (!hasContainer())
        return {};
    for (const QString &reference : m_package.covers + QStringList{"iTunesArtwork"}) {
        const QString name = QUrl::fromPercentEncoding(reference.toUtf8());
        // Some references are full paths within the archive; the others are relative to the
        // package document. With the folder "OEBPS", "../art/my%20cover.jpg" leads to "art/my
        // cover.jpg". The "./" keeps an empty folder from producing "/cover.jpg", which names no
        // member.
        const QByteArray picture =
            read(m_names.contains(name) ? name : QDir::cleanPath("./" + m_folder + '/' + name));
        if (isPictureOfPixels(picture)) // the cover of an encrypted book can't be decoded
            return picture;
    }
    return {};
}

QByteArray coverThumbnail(const QByteArray &cover)
{
    constexpr int longestSide = 640;
    const QImage picture = imageFromData(cover, longestSide);
    // A JPEG that can be decoded is kept byte for byte, which avoids another loss of quality.
    // Other pictures are converted.
    return !picture.isNull() && cover.startsWith("\xFF\xD8") ? cover : pmrThumbMakeJPGData(picture);
}
}

QByteArray bookCover(zipFile &book)
{
    return Book(book).cover();
}

QString bookText(const QString &path)
{
    const auto archive = zipFile::open(path);
    return archive ? Book(*archive).text() : QString();
}

std::optional<cgSimpleResult> bookRecords(const QString &path)
{
    const auto archive = zipFile::open(path);
    if (!archive)
        return {};
    const Book book(*archive);
    if (!book.hasContainer()) {
        TavLog("EPUB: No 'container.xml' found in " + path);
        return {};
    }
    cgSimpleResult result;
    result.visualThumbnail = coverThumbnail(book.cover());
    result.textContentData = PMRStringGetUTF8Bytes(book.text());
    if (!result.textContentData.isEmpty())
        result.mediaInfo.tmmiType = MediaType::Epub;
    // The date of publication travels as the capture date of photo records.
    if (const QDateTime date = book.date(); date.isValid()) {
        PhotoRecords records;
        records.exif.exifVersion = 1;
        exifSetCaptureDate(records.exif, date);
        packRecords(records, &result);
    }
    return result;
}
