#include "online/placelookup.h"

#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

static QUrl searchUrl(const QString &name)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    const QString address = preferences.getStringForKey("geoNamesAddress");
    const QString account = preferences.getStringForKey("geoNamesUserName");
    return QUrl((address.isEmpty() ? "https://secure.geonames.org" : address) + "/search?q="
        + QUrl::toPercentEncoding(name) + "&maxRows=1&username=" + QUrl::toPercentEncoding(account));
}

static std::optional<PlacePosition> positionIn(QNetworkReply &reply)
{
    if (reply.error() != QNetworkReply::NoError) {
        TavLog("place search failed: " + QString::number(reply.error()));
        return {};
    }
    const QString text = reply.readAll();
    if (text.isEmpty())
        return {};
    return PlacePosition{PMRStringGetDoubleValue(XMLTagContent(text, "lat")),
        PMRStringGetDoubleValue(XMLTagContent(text, "lng"))};
}

void gpsGetLocationForName(const QString &name, QObject *context,
    std::function<void(std::optional<PlacePosition>)> answered, int timeLimitMs)
{
    auto *network = new QNetworkAccessManager(context);
    QNetworkReply *reply = network->get(QNetworkRequest(searchUrl(name)));
    QTimer::singleShot(timeLimitMs, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::finished, context, [=] {
        network->deleteLater();
        answered(positionIn(*reply));
    });
}
