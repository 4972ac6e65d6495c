#include "online/placelookup.h"

#include "core/base/log.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/web/webrequest.h"
#include "online/onlineprefs.h"

#include <QTimer>

static QUrl searchUrl(const QString &name, const QString &account)
{
    const QString address = Prefs::geoNamesAddress.get();
    return QUrl((address.isEmpty() ? Prefs::geoNamesAddress.byDefault() : address) + "/search?q="
        + QUrl::toPercentEncoding(name) + "&maxRows=1&username=" + QUrl::toPercentEncoding(account));
}

static std::optional<PlacePosition> positionIn(const WebAnswer &answer)
{
    if (!answer.isGood()) {
        TavLog("place search failed: " + QString::number(answer.status));
        return {};
    }
    const QString text = answer.body;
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
    askWeb({searchUrl(name, account), std::chrono::milliseconds(timeLimitMs)}, context,
        [answered = std::move(answered)](const WebAnswer &answer) { answered(positionIn(answer)); });
}
