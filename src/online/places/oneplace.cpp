#include "online/places/oneplace.h"

#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/values/conversions.h"

#include <QLocale>
#include <algorithm>
#include <cmath>

namespace {
const QString xmlDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";

constexpr std::pair<const char *, QString TavOnePlace::*> names[] = {
    {"location", &TavOnePlace::location},
    {"city", &TavOnePlace::city},
    {"state", &TavOnePlace::state},
    {"country", &TavOnePlace::country},
};
constexpr std::pair<const char *, std::optional<double> TavOnePlace::*> coordinates[] = {
    {"latitude", &TavOnePlace::latitude},
    {"longitude", &TavOnePlace::longitude},
};

void appendCoordinate(QString &xml, const char *tag, const std::optional<double> &degrees)
{
    if (degrees)
        appendXMLTag(xml, tag, QString::number(*degrees, 'g', QLocale::FloatingPointShortest));
}

std::optional<TavOnePlace> placeIn(const QString &element)
{
    TavOnePlace place;
    bool isEmpty = true;
    for (const auto &[tag, member] : names) {
        place.*member = XMLTagContent(element, tag);
        isEmpty = isEmpty && (place.*member).isNull();
    }
    for (const auto &[tag, member] : coordinates) {
        const QString text = XMLTagContent(element, tag);
        if (const double degrees = text.toDouble(); !text.isEmpty() && std::isfinite(degrees)) {
            place.*member = degrees;
            isEmpty = false;
        }
    }
    return isEmpty ? std::nullopt : std::optional(place);
}
}

TavOnePlace TavOnePlace::of(const GeotagText &place)
{
    TavOnePlace one{place.location, place.city, place.state, place.country, {}, {}};
    if (place.hasPosition()) {
        one.latitude = place.position.latitude;
        one.longitude = place.position.longitude;
    }
    return one;
}

GeotagText TavOnePlace::asText() const
{
    return {location, city, state, country,
        {.latitude = latitude.value_or(0), .longitude = longitude.value_or(0)}};
}

bool TavOnePlace::isEqual(const TavOnePlace &other) const
{
    return std::ranges::all_of(names, [&](const auto &name) {
        const QString &own = this->*name.second, &others = other.*name.second;
        return own.isNull() || others.isNull() || own == others;
    });
}

QString TavOnePlace::namesKey() const
{
    return QStringList{location, city, state, country}.join(QChar::Null).toCaseFolded();
}

bool TavOnePlace::hasName() const
{
    return std::ranges::any_of(names, [&](const auto &name) { return !(this->*name.second).isEmpty(); });
}

bool TavOnePlace::placeContains(const QString &text, bool caseSensitive) const
{
    return std::ranges::any_of(
        names, [&](const auto &name) { return stringContains(this->*name.second, text, caseSensitive); });
}

QString TavOnePlace::latitudeString() const
{
    return latitude ? convGPSLatitudeToString(*latitude) : QString();
}

QString TavOnePlace::longitudeString() const
{
    return longitude ? convGPSLongitudeToString(*longitude) : QString();
}

QString TavOnePlace::xmlString() const
{
    QString xml = xmlDeclaration + "<XMLGeoTag>\n";
    for (const auto &[tag, member] : names) {
        if (const QString &name = this->*member; !name.isEmpty())
            appendXMLTag(xml, tag, name);
    }
    appendCoordinate(xml, "longitude", longitude);
    appendCoordinate(xml, "latitude", latitude);
    return xml + "</XMLGeoTag>\n";
}

QByteArray encodePlaces(const QList<TavOnePlace> &places)
{
    QString xml = xmlDeclaration + "<placesList>\n";
    for (const TavOnePlace &place : places) {
        xml += "<place>\n";
        for (const auto &[tag, member] : names)
            appendXMLTag(xml, tag, place.*member);
        for (const auto &[tag, member] : coordinates)
            appendCoordinate(xml, tag, place.*member);
        xml += "</place>\n";
    }
    return (xml + "</placesList>\n").toUtf8();
}

std::optional<QList<TavOnePlace>> decodePlaces(const QByteArray &file)
{
    const QString list = XMLTagContent(PMRStringFromUTF8(file), "placesList");
    if (list.isNull())
        return {};
    QList<TavOnePlace> places;
    quint32 offset = 0;
    for (QString element; !(element = XMLTagContent(list, "place", &offset)).isNull();) {
        if (const auto place = placeIn(element))
            places << *place;
    }
    return places;
}
