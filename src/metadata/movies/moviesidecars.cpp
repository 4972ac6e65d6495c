/*
 * Reads two kinds of XML files that lie beside a video and turns them into IPTC and Exif values. A
 * Kyno sidecar is first collected by element name, with markers flattened into note text at their
 * end tags, and only then copied over the caller's records. Sony's clip file fills a fresh Exif
 * record, which is dropped as a whole if the XML is damaged. Element names are compared in lower
 * case, attribute names as they are written.
 */
#include "metadata/movies/moviesidecars.h"

#include "core/formats/dataxml.h"
#include "core/formats/elementtext.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"
#include "metadata/client/movieprefs.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <cmath>

namespace {
// The texts of a Kyno sidecar, or of one of its markers, by element name. If a name is repeated, the first
// text is used.
struct KynoTexts {
    QHash<QString, QString> texts;
    QStringList tags;
    // Stays 0 without a usable timestamp; markerNote() then leaves out the time.
    double seconds = 0;
    QString markers;

    QString line(const char *label, const char *name) const
    {
        const QString text = texts.value(name);
        return text.isEmpty() ? text : label + text + '\n';
    }
};

QString markerNote(const KynoTexts &marker)
{
    const QString note = marker.line("Title: ", "title") + marker.line("Description: ", "description");
    // A marker with a time but no title or description gives no note at all. The negated
    // comparison also catches NaN, which would otherwise go into the conversion below.
    if (note.isEmpty() || !(marker.seconds > 0))
        return note;
    // The cap keeps the conversion to quint32 in range.
    return PMRStringMakeDurationString(quint32(std::min(marker.seconds, 1e9))) + '\n' + note;
}

// The time base is the length of one timestamp unit in seconds, such as "1/25".
double secondsOfTimestamp(QXmlStreamReader &xml)
{
    // With a time base of "1/25", a timestamp of 250 gives 250 * 1 / 25 = 10 seconds. Without a
    // slash, `parts` is 0 and so is the result, which avoids a division by zero.
    const QString base = xml.attributes().value("time-base").toString();
    const double parts = base.section('/', 1, 1).toDouble();
    return parts > 0 ? xml.readElementText().toDouble() * base.section('/', 0, 0).toDouble() / parts : 0;
}

KynoTexts readKynoTexts(const QByteArray &sidecar)
{
    // Has to be in lower case, because the names are converted before the comparison.
    static const QStringList wanted = {
        "rating", "title", "description", "camera", "reel", "shot", "scene", "angle"};
    KynoTexts film;
    std::optional<KynoTexts> marker;
    for (DataXml xml(sidecar); !xml.atEnd();) {
        xml.readNext();
        const QString name = xml.name().toString().toLower();
        // A marker's note is complete only at its end tag. If the XML breaks off earlier, that
        // marker is lost, but everything before it is kept.
        if (xml.isEndElement() && name == "marker" && marker) {
            film.markers += markerNote(*marker);
            marker.reset();
        }
        if (!xml.isStartElement())
            continue;
        // Inside a marker, a title or description belongs to the marker, so it can't take the
        // place of the film's own. Tags are different: they go to the film wherever they appear.
        KynoTexts &owner = marker ? *marker : film;
        if (name == "marker")
            marker.emplace();
        else if (name == "tag-instance")
            film.tags << xml.attributes().value("tag-name").toString();
        else if (name == "timestamp")
            owner.seconds = secondsOfTimestamp(xml);
        else if (wanted.contains(name) && !owner.texts.contains(name))
            owner.texts.insert(name, readWholeElementText(xml));
    }
    // Instances without a "tag-name" attribute were added as empty strings and would become empty
    // keywords.
    film.tags.removeAll(QString());
    return film;
}

// Reads 35;39:27.12, with ";" or ":" in either place.
void convertXMLCoordinateString(const QString &text, ExifCoordinate &coordinate)
{
    static const QRegularExpression marks("[;:]");
    const QStringList parts = text.split(marks);
    const auto part = [&](int index, quint16 denominator) {
        // Missing or unreadable parts become 0, and the upper limit is what the 16-bit numerator
        // can hold. The cast cuts off decimals, so the tiny addition keeps 27.12 * 100 from ending
        // up as 2711 if the product falls just below 2712.
        const double value = qBound(0.0, parts.value(index).toDouble() * denominator, 65535.0);
        return makeRational(quint16(value + 1e-6), denominator);
    };
    // The reference is kept because it comes from an item of its own, which may be read before or
    // after this one.
    coordinate = {part(0, 1), part(1, 1), part(2, 100), coordinate.reference};
}

void readClipPlace(const QXmlStreamAttributes &item, exifDataRecord &exif)
{
    const QStringView name = item.value("name");
    const QString value = item.value("value").toString();
    // Also protects front() below, which needs at least one character.
    if (value.isEmpty())
        return;
    ExifCoordinate &coordinate = name.startsWith(u"Latitude") ? exif.exifGPSLattitude : exif.exifGPSLongitude;
    if (name == u"LatitudeRef" || name == u"LongitudeRef") {
        coordinate.reference = value.front().toLatin1();
    } else if (name == u"Latitude" || name == u"Longitude") {
        convertXMLCoordinateString(value, coordinate);
        exif.exifGPSVersion = exif.exifVersion = 1;
    } else if (name == u"Altitude") {
        exif.exifGPSAltitude = makeRational(quint16(qBound(0, PMRStringGetIntValue(value), 65535)), 1);
    }
}
}

void miReadKYNOMetadata(const QString &path, iptcFullData &iptc, exifDataRecord &exif)
{
    if (!Prefs::readKynoSidecars.get())
        return;
    const QFileInfo film(path);
    const QString folder = film.path() + "/.LP_Store";
    if (leadsElsewhere(folder))
        return;
    const KynoTexts found = readKynoTexts(readSidecar(folder + '/' + film.fileName() + ".lpmd"));
    // An element that is missing or empty in the sidecar leaves the caller's value alone.
    const auto take = [](QString &target, const QString &text) {
        if (!text.isEmpty())
            target = text;
    };
    // Only a single character counts as a rating: "4" gives 4, and "7" is reduced to 5.
    if (const QString rating = found.texts.value("rating"); rating.size() == 1)
        iptc.rating = std::min(rating.toInt(), 5);
    take(iptc.texts[IptcText::Keywords], found.tags.join('\r'));
    take(iptc.texts[IptcText::ObjectName], found.texts.value("title"));
    take(iptc.texts[IptcText::Caption], found.texts.value("description"));
    take(exif.exifStrings[ExifText::CameraModel], found.texts.value("camera"));
    // Replaces the whole user comment: first the lines about the film, then the notes of its
    // markers in file order.
    take(exif.exifStrings[ExifText::UserComment],
        found.line("Reel: ", "reel") + found.line("Shot: ", "shot") + found.line("Scene: ", "scene")
            + found.line("Angle: ", "angle") + found.markers);
}

exifDataRecord readClipSidecar(const QString &path)
{
    const QFileInfo film(path);
    // Only the last suffix is removed, so "a.b.mp4" leads to "a.bM01.XML".
    DataXml xml(readSidecar(film.path() + '/' + film.completeBaseName() + "M01.XML"));
    exifDataRecord exif;
    bool insideAcquisitionRecord = false, insideGPSGroup = false;
    while (!xml.atEnd()) {
        xml.readNext();
        const QString name = xml.name().toString().toLower();
        const QXmlStreamAttributes attributes = xml.attributes();
        if (name == "acquisitionrecord") {
            insideAcquisitionRecord = xml.isStartElement();
        } else if (name == "group") {
            // Evaluated at start and end tags alike, so the end of a group, or the start of one
            // with another name, clears the flag.
            insideGPSGroup =
                insideAcquisitionRecord && xml.isStartElement() && attributes.value("name") == u"ExifGPS";
        } else if (name == "item" && xml.isStartElement() && insideGPSGroup) {
            readClipPlace(attributes, exif);
        } else if (name == "device" && xml.isStartElement()) {
            exif.exifStrings[ExifText::CameraMake] = attributes.value("manufacturer").toString();
            exif.exifStrings[ExifText::CameraModel] = attributes.value("modelName").toString();
        }
    }
    // An XML error also ends the loop above, so it has to be asked for here to tell a half-read
    // file from a complete one.
    return xml.hasError() ? exifDataRecord() : exif;
}
