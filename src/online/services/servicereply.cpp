#include "online/services/servicereply.h"

#include "core/formats/dataxml.h"
#include "core/formats/elementtext.h"

#include <QUrl>
#include <cmath>

// More than any normal answer has, and few enough for a window to show at once.
static constexpr qsizetype mostResults = 200, longestValue = 10'000;

QString ServiceReply::Result::first(std::initializer_list<const char *> names) const
{
    for (const char *name : names) {
        if (const QString value = values.value(name); !value.isEmpty())
            return value;
    }
    return {};
}

double ServiceReply::Result::number(const char *name) const
{
    const double value = values.value(name).toDouble();
    return std::isfinite(value) ? value : 0; // Qt accepts "nan" as a number
}

static ServiceReply::Result readResult(QXmlStreamReader &xml)
{
    ServiceReply::Result result;
    const auto add = [&](QStringView name, const QString &value) {
        if (!result.values.contains(name.toString()))
            result.values.insert(name.toString(), value.trimmed().left(longestValue));
    };
    for (const QXmlStreamAttribute &attribute : xml.attributes())
        add(attribute.name(), attribute.value().toString());
    while (xml.readNextStartElement()) {
        const QString name = xml.name().toString();
        add(name, readWholeElementText(xml));
    }
    return result;
}

std::optional<ServiceReply> ServiceReply::read(const QByteArray &xml, QStringView resultName)
{
    DataXml reader(xml);
    // Some networks, such as those of hotels, answer every request with their login page.
    if (reader.readNextStartElement() && reader.name().compare(u"html", Qt::CaseInsensitive) == 0)
        return std::nullopt;
    ServiceReply reply;
    while (reply.results.size() < mostResults && reader.readNextStartElement()) {
        if (reader.name() == resultName) {
            reply.results << readResult(reader);
        } else if (reader.name() == u"status") {
            reply.message = reader.attributes().value("message").toString();
            reader.skipCurrentElement();
        } else if (reader.name() == u"error" || reader.name() == u"message") {
            reply.message = readWholeElementText(reader);
        } else {
            reader.skipCurrentElement();
        }
    }
    constexpr qsizetype longestMessage = 300; // the message is shown to people unchanged
    reply.message = reply.message.simplified().left(longestMessage);
    return reader.hasError() ? std::nullopt : std::optional(reply);
}

QString webPageIn(const QString &text)
{
    const QUrl url(text.trimmed(), QUrl::StrictMode);
    const bool isWebPage = (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
    return isWebPage ? url.toString(QUrl::FullyEncoded) : QString();
}
