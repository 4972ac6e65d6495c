#include "online/services/placeservices.h"

#include "core/base/log.h"
#include "core/web/webrequest.h"
#include "online/services/onlineprefs.h"
#include "online/services/servicereply.h"
#include "online/services/services.texts.h"

#include <QDeadlineTimer>
#include <QLocale>
#include <QTimer>

namespace {
using Results = QList<ServiceReply::Result>;
using ResultsAnswered = std::function<void(const PlaceAnswer<Results> &)>;

struct ServiceCall {
    QString address; // the service's address
    QString path;
    QList<std::pair<QString, QString>> query;
    QString resultName;
    std::chrono::milliseconds timeLimit = std::chrono::seconds(20);
};

WebRequest requestFor(const ServiceCall &call)
{
    QStringList query;
    for (const auto &[key, value] : call.query)
        query << key + '=' + QUrl::toPercentEncoding(value);
    return {QUrl(call.address.trimmed() + call.path + '?' + query.join('&')), call.timeLimit};
}

PlaceAnswer<Results> readAnswer(const WebAnswer &answer, const QString &resultName)
{
    const auto reply = ServiceReply::read(answer.body, resultName);
    if (reply && !reply->message.isEmpty())
        return {{}, reply->message};
    if (answer.isGood())
        return reply ? PlaceAnswer<Results>{reply->results, {}}
                     : PlaceAnswer<Results>{{}, Text::ServiceAnswerUnreadable()};
    return {{}, answer.error};
}

void askService(const ServiceCall &call, QObject *context, ResultsAnswered answered)
{
    if (call.address.trimmed().isEmpty()) {
        QTimer::singleShot(0, context, [=] { answered({{}, Text::ServiceHasNoAddress()}); });
        return;
    }
    askWeb(requestFor(call), context,
        [answered = std::move(answered), name = call.resultName](const WebAnswer &answer) {
            const PlaceAnswer<Results> results = readAnswer(answer, name);
            if (!results.trouble.isEmpty())
                TavLog("place service: " + results.trouble);
            answered(results);
        });
}

void askNominatim(ServiceCall call, QObject *context, ResultsAnswered answered)
{
    // Slightly more than a second, because requests may arrive closer together than they were sent.
    constexpr std::chrono::milliseconds betweenRequests(1100);
    static QDeadlineTimer next(0);
    if (!next.hasExpired()) {
        QTimer::singleShot(std::chrono::milliseconds(next.remainingTime() + 1), Qt::PreciseTimer, context,
            [=] { askNominatim(call, context, answered); });
        return;
    }
    next.setRemainingTime(betweenRequests, Qt::PreciseTimer);
    call.address = Prefs::nominatimAddress.get();
    askService(call, context, std::move(answered));
}

void askGeoNames(ServiceCall call, QObject *context, ResultsAnswered answered)
{
    const QString account = Prefs::geoNamesUserName.get().trimmed();
    if (account.isEmpty()) {
        TavLog("GeoNames needs an account in the setting geoNamesUserName");
        QTimer::singleShot(0, context, [=] { answered({{}, Text::GeoNamesNeedsAccount()}); });
        return;
    }
    call.address = Prefs::geoNamesAddress.get();
    call.query.append({"username", account});
    askService(call, context, std::move(answered));
}

QString degrees(double value)
{
    return QString::number(value, 'f', 6);
}

ExifPosition positionOf(const ServiceReply::Result &result, const char *longitude)
{
    return {.latitude = result.number("lat"), .longitude = result.number(longitude)};
}

QString joined(QStringList names)
{
    names.removeAll(QString());
    return names.join(", ");
}

FoundPlace foundPlace(const ServiceReply::Result &result)
{
    return {result.first({"man_made", "tourism", "amenity", "place"}),
        result.first({"city", "town", "village", "county", "state"}), result.first({"country"}),
        positionOf(result, "lon")};
}

QString cityOf(const ServiceReply::Result &address)
{
    if (address.values.value("country_code").compare("gb", Qt::CaseInsensitive) != 0)
        return address.first({"city", "city_district", "town", "village", "county"});
    return joined({address.first({"town"}), address.first({"city"}), address.first({"county"})});
}

PlaceAddress placeAddress(const ServiceReply::Result &address)
{
    PlaceAddress place;
    place.names.location = address.first({"building", "tourism"});
    if (place.names.location.isEmpty())
        place.names.location = (address.first({"road"}) + ' ' + address.first({"house_number"})).trimmed();
    place.names.city = cityOf(address);
    place.names.state = address.first({"state", "county"});
    place.names.country = address.first({"country"});
    place.pointOfInterest = address.first({"tourism", "road", "neighbourhood"});
    return place;
}

QList<EncyclopediaArticle> articlesIn(const Results &results)
{
    QList<EncyclopediaArticle> articles;
    for (const ServiceReply::Result &result : results) {
        const QString title = result.first({"title"});
        if (title.isEmpty())
            break;
        const QString link = result.first({"wikipediaUrl"}); // usually without "https://"
        bool isNumber = false;
        const double distance = result.values.value("distance").toDouble(&isNumber);
        articles.append(
            {title, result.first({"summary"}), webPageIn(link.contains("://") ? link : "https://" + link),
                isNumber ? std::optional(distance) : std::nullopt});
    }
    return articles;
}

QString peoplesLanguage()
{
    const QLocale::Language language = QLocale().language();
    return language == QLocale::C ? "en" : QLocale::languageToCode(language);
}
}

QString FoundPlace::title() const
{
    return joined({name, town, country});
}

template <typename Found>
PlaceQuestion::Answered<Found> PlaceQuestion::unlessDropped(Answered<Found> answered)
{
    // Delete it later, because this may be called from the previous request's callback.
    m_current = std::shared_ptr<QObject>(new QObject, [](QObject *question) { question->deleteLater(); });
    return [this, question = std::weak_ptr(m_current), answered = std::move(answered)](
               const PlaceAnswer<Found> &answer) {
        if (question.expired())
            return;
        cancel();
        answered(answer); // this may delete the object
    };
}

void PlaceQuestion::findPlaces(const QString &text, Answered<QList<FoundPlace>> answered)
{
    const auto tell = unlessDropped(std::move(answered));
    askNominatim({.path = "/search",
                     .query = {{"q", text}, {"format", "xml"}, {"addressdetails", "1"}},
                     .resultName = "place"},
        m_current.get(), [tell](const PlaceAnswer<Results> &answer) {
            QList<FoundPlace> places;
            std::ranges::transform(answer.found, std::back_inserter(places), foundPlace);
            tell({places, answer.trouble});
        });
}

void PlaceQuestion::findAddress(const ExifPosition &position, Answered<PlaceAddress> answered)
{
    const auto tell = unlessDropped(std::move(answered));
    askNominatim({.path = "/reverse",
                     .query = {{"lat", degrees(position.latitude)}, {"lon", degrees(position.longitude)},
                         {"format", "xml"}, {"zoom", "18"}, {"accept-language", peoplesLanguage()}},
                     .resultName = "addressparts"},
        m_current.get(), [tell](const PlaceAnswer<Results> &answer) {
            tell({placeAddress(answer.found.value(0)), answer.trouble});
        });
}

void PlaceQuestion::findNearestPlace(const ExifPosition &position, Answered<FoundPlace> answered)
{
    const auto tell = unlessDropped(std::move(answered));
    askGeoNames({.path = "/findNearbyPlaceName",
                    .query = {{"lat", degrees(position.latitude)}, {"lng", degrees(position.longitude)}},
                    .resultName = "geoname"},
        m_current.get(), [tell](const PlaceAnswer<Results> &answer) {
            const ServiceReply::Result nearest = answer.found.value(0);
            tell({{nearest.first({"name"}), {}, nearest.first({"countryName"}), positionOf(nearest, "lng")},
                answer.trouble});
        });
}

void PlaceQuestion::findArticles(
    const ExifPosition &position, const QString &language, Answered<QList<EncyclopediaArticle>> answered)
{
    const auto tell = unlessDropped(std::move(answered));
    askGeoNames({.path = "/findNearbyWikipedia",
                    .query = {{"lat", degrees(position.latitude)}, {"lng", degrees(position.longitude)},
                        {"lang", language}},
                    .resultName = "entry"},
        m_current.get(), [tell](const PlaceAnswer<Results> &answer) {
            tell({articlesIn(answer.found), answer.trouble});
        });
}

void gpsGetLocationForName(const QString &name, QObject *context,
    std::function<void(std::optional<ExifPosition>)> answered, int timeLimitMs)
{
    askGeoNames({.path = "/search",
                    .query = {{"q", name}, {"maxRows", "1"}},
                    .resultName = "geoname",
                    .timeLimit = std::chrono::milliseconds(timeLimitMs)},
        context, [answered = std::move(answered)](const PlaceAnswer<Results> &answer) {
            answered(answer.trouble.isEmpty() ? std::optional(positionOf(answer.found.value(0), "lng"))
                                              : std::nullopt);
        });
}
