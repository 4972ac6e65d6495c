/*
 * Turns places and positions into small XML texts and back. Two tables pair each element name with
 * a member, so reading and writing use the same names. Both writers leave out missing values, and
 * a number that is absent from a text is read as 0, which means the same.
 */
#include "catalog/records/geotagtext.h"

#include "core/base/format.h"
#include "core/formats/xmlscanning.h"

static const QString geotagRoot = "XMLGeoTag";
static const QString xmlDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";

static constexpr std::pair<const char *, QString GeotagText::*> placeElements[] = {
    {"location", &GeotagText::location},
    {"city", &GeotagText::city},
    {"state", &GeotagText::state},
    {"country", &GeotagText::country},
};
// Latitude and longitude must stay in front, because ofPlace() writes just the first two rows.
static constexpr std::pair<const char *, double ExifPosition::*> positionElements[] = {
    {"latitude", &ExifPosition::latitude},
    {"longitude", &ExifPosition::longitude},
    {"direction", &ExifPosition::azimuth},
    {"altitude", &ExifPosition::altitude},
};

static QString geotagNumbers(const ExifPosition &position, size_t elements, int decimals)
{
    QString lines;
    for (const auto &[element, member] : std::span(positionElements).first(elements)) {
        if (const double value = position.*member; value != 0)
            PMRStringAppendXMLTag(lines, QString::number(value, 'f', decimals), element);
    }
    return lines;
}

std::optional<GeotagText> GeotagText::read(const QString &text)
{
    const QString content = PMRStringSimpleXMLParserFindData(text, geotagRoot);
    if (content.isNull())
        return {};
    GeotagText geotag;
    for (const auto &[element, member] : placeElements)
        geotag.*member = PMRStringSimpleXMLParserFindData(content, element);
    for (const auto &[element, member] : positionElements)
        geotag.position.*member = PMRStringSimpleXMLParserFindData(content, element).toDouble();
    return geotag;
}

// Six decimals of a degree are about 11 cm on the ground.
QString GeotagText::ofPlace() const
{
    constexpr size_t latitudeAndLongitude = 2;
    constexpr int decimals = 6;
    QString lines;
    for (const auto &[element, member] : placeElements) {
        if (const QString &name = this->*member; !name.isNull())
            PMRStringAppendXMLTag(lines, name, element);
    }
    lines += geotagNumbers(position, latitudeAndLongitude, decimals);
    return xmlDeclaration + "<XMLGeoTag>\n" + lines + "</XMLGeoTag>\n";
}

// Direction or altitude alone isn't enough: hasPosition() looks at latitude and longitude, and
// without either the result is null.
QString GeotagText::ofPosition(bool withDeclaration) const
{
    constexpr int decimals = 14;
    if (!hasPosition())
        return {};
    return (withDeclaration ? xmlDeclaration : QString()) + "<XMLGeoTag>\n"
        + geotagNumbers(position, std::size(positionElements), decimals) + "</XMLGeoTag>\n";
}

QString GeotagText::inDegrees() const
{
    return hasPosition() ? formatText("%f, %f", {position.latitude, position.longitude}) : QString();
}
