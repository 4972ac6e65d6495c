#pragma once

#include <QString>
#include <QVersionNumber>
#include <functional>
#include <optional>

class QObject;

// The RSS feed that announces versions of the program. Only the feed is fetched, never what it names.

struct Release {
    QVersionNumber version;
    QString link; // empty unless it is a web page
};

struct FeedAnswer {
    std::optional<Release> newest;
    QString error; // why the feed did not come
};

// The preference "updateFeedAddress", whose default is the build option TAVROLIND_UPDATE_FEED.
QString updateFeedAddress();

// The item with the highest `version`, which is an element or an attribute of its enclosure, in any
// namespace. Empty for a damaged feed too.
std::optional<Release> newestRelease(const QByteArray &feed);

// Answers once and later, unless the context has gone.
void askUpdateFeed(
    const QString &address, QObject *context, std::function<void(const FeedAnswer &)> answered);
