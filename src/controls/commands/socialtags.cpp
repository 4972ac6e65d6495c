/*
 * Builds the address of a tag's page on a server and opens it. A null string means that there is
 * no page: pageOfTag() returns it if nothing is left of the tag, and openPage() then does nothing.
 */
#include "controls/commands/socialtags.h"

#include "core/feedback/webpage.h"
#include "core/text/stringutils.h"

#include <QUrl>

static QString pageOfTag(const QString &folder, const QString &tag)
{
    const QString words = searchTagStringNoBlanks(tag);
    // Percent-encoding leaves only ASCII, so fromLatin1() loses nothing: "é" becomes "%C3%A9".
    return words.isEmpty() ? QString() : folder + QString::fromLatin1(QUrl::toPercentEncoding(words));
}

QString TavSocMedConnector::pageOnPixelfed(const QString &tag)
{
    return pageOfTag("https://pixelfed.social/discover/tags/", tag);
}

QString TavSocMedConnector::pageOnMastodon(const QString &tag)
{
    QString server = Prefs::mastodonAddress.get().trimmed();
    if (!server.contains("https://"))
        server = "https://mastodon.social";
    // "/tags/" brings its own slash, so those at the end of the server's address have to go.
    while (server.endsWith('/'))
        server.chop(1);
    return pageOfTag(server + "/tags/", tag);
}

static void openPage(const QString &page)
{
    if (!page.isNull())
        openWebPage(page);
}

void TavSocMedConnector::searchForTagOnPixelfed(const QString &tag)
{
    openPage(pageOnPixelfed(tag));
}

void TavSocMedConnector::searchForTagOnMastodon(const QString &tag)
{
    openPage(pageOnMastodon(tag));
}
