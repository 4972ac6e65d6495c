#include "online/placelookup.h"

#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "online/onlineprefs.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

static QUrl searchUrl(const QString &name, const QString &account)
{
    const QString address = Prefs::geoNamesAddress.get();
    return QUrl((address.isEmpty() ? Prefs::geoNamesAddress.byDefault() : address) + "/search?q="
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
    const QString account = Prefs::geoNamesUserName.get().trimmed();
    if (account.isEmpty()) {
        TavLog("place search needs a GeoNames account in the setting geoNamesUserName");
        QTimer::singleShot(0, context, [=] { answered(std::nullopt); });
        return;
    }
    auto *network = new QNetworkAccessManager(context);
    QNetworkReply *reply = network->get(QNetworkRequest(searchUrl(name, account)));
    QTimer::singleShot(timeLimitMs, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::finished, context, [=] {
        network->deleteLater();
        answered(positionIn(*reply));
    });
}
