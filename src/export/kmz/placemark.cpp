/*
 * Builds KML by joining strings, so texts from items have to go through escaped() first.
 * KmlPlacemark::of() makes a placemark whose description is HTML in a CDATA section: a table with
 * the preview on the left and the metadata on the right. kmlDocument() wraps the finished
 * placemarks and defines the style that they refer to by its id.
 */
#include "export/kmz/placemark.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "core/formats/elementtext.h"
#include "core/text/common.texts.h"
#include "core/values/dates.h"
#include "export/kmz/kmz.texts.h"

#include <functional>

namespace {
QString escaped(QString text)
{
    // XML 1.0 bans most control characters even as references, so they are removed, not escaped.
    // As ">" becomes "&gt;", a text with "]]>" can't end the CDATA section early.
    return text.removeIf(std::not_fn(isAllowedInXml)).toHtmlEscaped();
}

QString degrees(double value)
{
    // Has a decimal point in every language, which matters because commas separate the
    // coordinates. Six decimals are about 11 cm of latitude. 0.00001 becomes "0.000010", not
    // "1e-05".
    return QString::number(value, 'f', 6);
}

class BalloonTable {
public:
    void addRow(const QString &label, const QString &value)
    {
        // Leaves out the whole row, so callers can pass missing values without a check.
        if (!value.isEmpty())
            m_rows += "<tr><td><b>" + escaped(label) + "</b></td><td>" + escaped(value) + "</td></tr>";
    }
    void addGap() { m_rows += "<tr><td></td></tr>"; }
    QString rows() const { return m_rows; }

private:
    QString m_rows;
};

QString metadataOf(const VextalItem &item, const ExifPosition &position)
{
    BalloonTable table;
    if (const QString comment = item.comment(); !comment.isEmpty()) {
        table.addRow(Text::Comment(), comment);
        table.addGap();
    }
    table.addRow(Text::Latitude(), degrees(position.latitude));
    table.addRow(Text::Longitude(), degrees(position.longitude));
    table.addRow(Text::City(), item.iptcStringForType(IptcText::City));
    table.addRow(Text::StateOrProvince(), item.iptcStringForType(IptcText::State));
    table.addRow(Text::Country(), item.iptcStringForType(IptcText::Country));
    if (item.hasEXIF()) {
        table.addGap();
        table.addRow(Text::CameraModel(), item.exifTag(ExifText::CameraModel));
        table.addRow(Text::Aperture(), item.exifTag(ExifText::FNumber));
        table.addRow(Text::ExposureTime(), item.exifTag(ExifText::ExposureTime));
        table.addRow(Text::FocalLength(), item.exifTag(ExifText::FocalLength));
        table.addRow(Text::ISO(), item.exifTag(ExifText::IsoSpeed));
        table.addGap();
        if (const QDateTime captured = item.EXIFCrDate(); captured.isValid())
            table.addRow(Text::DateCreated(), PMRStringMakeCFDateTimeString(captured, true, true));
    }
    // This is a cell for the row that of() opens for the preview, so it can't stand alone.
    return "<td><table>" + table.rows() + "</table></td>";
}

QString lookAt(const ExifPosition &position)
{
    // Without a direction or distance, there is no element and the viewer picks its own view. One
    // value is enough to write them all: azimuth 90 alone gives heading 90, tilt 0 and range 0.
    if (position.azimuth == 0 && position.tilt == 0 && position.distance == 0)
        return {};
    return "<LookAt><longitude>" + degrees(position.longitude) + "</longitude><latitude>"
        + degrees(position.latitude) + "</latitude><range>" + degrees(position.distance) + "</range><tilt>"
        + degrees(position.tilt) + "</tilt><heading>" + degrees(position.azimuth) + "</heading></LookAt>";
}
}

QString KmlPlacemark::of(const VextalItem &item) const
{
    const ExifPosition position = item.geotag().value_or(ExifPosition());
    const QString caption = item.iptcStringForType(IptcText::Caption);
    const QString preview = hasPreview ? "<img src=\"images/" + picture + "\">" : QString();
    // Escaped once, for HTML, because XML parsers leave the content of a CDATA section as it is.
    const QString balloon = escaped(caption.isEmpty() ? item.name() : caption) + "<table><tr><td>" + preview
        + "</td>" + (hasMetadata ? metadataOf(item, position) : QString()) + "</tr></table>";
    // KML wants the longitude first: latitude 48.2 and longitude 16.37 become
    // "16.370000,48.200000,0". The inline style adds the item's own icon to the shared style.
    return "<Placemark><name>" + escaped(item.name())
        + "</name><open>1</open><visibility>1</visibility><Snippet></Snippet><styleUrl>#pmrStyleMap</"
          "styleUrl>"
          "<Style><IconStyle><Icon><href>thumbnails/"
        + picture + "</href></Icon><scale>1.6</scale></IconStyle></Style>" + lookAt(position)
        + "<Point><altitudeMode>clampToGround</altitudeMode><coordinates>" + degrees(position.longitude) + ","
        + degrees(position.latitude) + ",0</coordinates></Point><description><![CDATA[" + balloon
        + "]]></description></Placemark>";
}

QByteArray kmlDocument(const QString &name, const QStringList &placemarks)
{
    const QString balloonStyle =
        "<BalloonStyle><bgColor>ffffffff</bgColor><textColor>ff000000</textColor>"
        "<text>$[description]</text><displayMode>default</displayMode></BalloonStyle>";
    // The id "pmrStyleMap" must match the styleUrl in of(). KML colors run alpha, blue, green,
    // red, so ff0000c0 is an opaque red.
    const QString document = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"
                             "<kml xmlns=\"http://earth.google.com/kml/2.1\"><Document><name>"
        + escaped(name)
        + "</name><description>KMZ created by Tavrolind</description><Style id=\"normalState\"><LabelStyle>"
          "<scale>1.0</scale></LabelStyle>"
        + balloonStyle
        + "</Style><Style id=\"highlightState\"><IconStyle><scale>1.6</scale></IconStyle><LabelStyle>"
          "<scale>1.2</scale><color>ff0000c0</color></LabelStyle>"
        + balloonStyle
        + "</Style><StyleMap "
          "id=\"pmrStyleMap\"><Pair><key>normal</key><styleUrl>#normalState</styleUrl></Pair>"
          "<Pair><key>highlight</key><styleUrl>#highlightState</styleUrl></Pair></StyleMap>";
    // The encoding must be the one that the XML declaration names.
    return (document + placemarks.join(QString()) + "</Document></kml>").toUtf8();
}
