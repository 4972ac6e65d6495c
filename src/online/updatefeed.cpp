#include "online/updatefeed.h"

#include "core/formats/dataxml.h"
#include "core/preferences/pref.h"
#include "core/web/webrequest.h"
#include "online/services/servicereply.h"

QString updateFeedAddress()
{
    static const Pref<QString> address{"updateFeedAddress", TAVROLIND_UPDATE_FEED};
    return address.get().trimmed();
}

static bool isVersionName(QStringView qualifiedName)
{
    return qualifiedName == u"version" || qualifiedName.endsWith(u":version");
}

static Release readFeedItem(QXmlStreamReader &xml)
{
    Release release;
    const auto weigh = [&](const QString &text) {
        constexpr qsizetype mostParts = 8; // the version is shown in an alert
        if (const auto version = QVersionNumber::fromString(text.trimmed());
            version.segmentCount() <= mostParts)
            release.version = std::max(release.version, version);
    };
    while (xml.readNextStartElement()) {
        const QString name = xml.qualifiedName().toString();
        const QXmlStreamAttributes attributes = xml.attributes();
        const QString text = xml.readElementText(QXmlStreamReader::SkipChildElements);
        if (name == "link")
            release.link = webPageIn(text);
        else if (isVersionName(name))
            weigh(text);
        for (const QXmlStreamAttribute &attribute : attributes) {
            if (name == "enclosure" && isVersionName(attribute.qualifiedName()))
                weigh(attribute.value().toString());
        }
    }
    return release;
}

std::optional<Release> newestRelease(const QByteArray &feed)
{
    DataXml xml(feed);
    xml.setNamespaceProcessing(false);
    Release newest;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.qualifiedName() != u"item")
            continue;
        if (const Release release = readFeedItem(xml); release.version > newest.version)
            newest = release;
    }
    return xml.hasError() || newest.version.isNull() ? std::nullopt : std::optional(newest);
}

void askUpdateFeed(const QString &address, QObject *context, std::function<void(const FeedAnswer &)> answered)
{
    askWeb({QUrl(address)}, context, [answered = std::move(answered)](const WebAnswer &answer) {
        answered(answer.isGood() ? FeedAnswer{newestRelease(answer.body)} : FeedAnswer{{}, answer.error});
    });
}
