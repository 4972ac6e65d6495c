/*
 * Finds the cover of an e-book in three steps: the container file names the package document, that
 * one refers to the picture, and the reference is resolved to a member of the archive. A part that
 * can't be read becomes empty bytes, in which the next step finds nothing.
 */
#include "helper/documents/bookcover.h"

#include "core/formats/zipfile.h"

#include <QDir>
#include <QHash>
#include <QUrl>
#include <QXmlStreamReader>

namespace {
constexpr quint64 largestPart = 64 << 20;

// Where the book's own list of contents lies.
QString packagePath(const QByteArray &container)
{
    QXmlStreamReader xml(container);
    while (!xml.atEnd()) {
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"rootfile")
            return xml.attributes().value("full-path").toString();
    }
    return {};
}

// Newer books mark the picture itself; older ones name its ID.
QString coverReference(const QByteArray &package)
{
    QString coverId;
    // Collected by ID and looked up after the loop, so it doesn't matter whether the "meta"
    // element comes before or after the pictures.
    QHash<QString, QString> pictures;
    QXmlStreamReader xml(package);
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        const QXmlStreamAttributes attributes = xml.attributes();
        if (xml.name() == u"meta" && attributes.value("name") == u"cover")
            coverId = attributes.value("content").toString();
        if (xml.name() != u"item" || !attributes.value("media-type").startsWith(u"image/"))
            continue;
        const QString reference = attributes.value("href").toString();
        // Ends the search at once, so this mark beats an ID, even one found earlier.
        if (attributes.value("properties").contains(u"cover-image"))
            return reference;
        pictures.insert(attributes.value("id").toString(), reference);
    }
    return pictures.value(coverId);
}
}

QByteArray bookCover(zipFile &book)
{
    const auto read = [&book](const QString &name) {
        return book.read(name, largestPart).value_or(QByteArray());
    };
    const QString package = packagePath(read("META-INF/container.xml"));
    const QString reference = coverReference(read(package));
    // Without this, the path below would be that of the folder.
    if (reference.isEmpty())
        return {};
    const QString folder = package.section('/', 0, -2);
    const QString name = QUrl::fromPercentEncoding(reference.toUtf8());
    // References are relative to the package document: from "OPS/book.opf", "img/a%20b.png" leads
    // to "OPS/img/a b.png".
    return read(QDir::cleanPath(folder.isEmpty() ? name : folder + '/' + name));
}
