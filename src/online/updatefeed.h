#pragma once

#include <QString>
#include <QVersionNumber>
#include <functional>
#include <optional>

class QObject;

// The RSS feed that announces new versions of the program. Only the feed is downloaded, never anything it
// links to.

struct Release {
    QVersionNumber version;
    QString link; // empty unless it's the address of a web page
};

struct FeedAnswer {
    std::optional<Release> newest;
    QString error; // why the feed couldn't be loaded
};

// Returns the preference "updateFeedAddress". Its default is the build option TAVROLIND_UPDATE_FEED.
QString updateFeedAddress();

// Returns the item with the highest `version`, which can be an element or an attribute of the enclosure, in
// any namespace. Returns nothing if the feed is damaged.
std::optional<Release> newestRelease(const QByteArray &feed);

// Calls `answered` once, always later, unless `context` was deleted meanwhile.
void askUpdateFeed(
    const QString &address, QObject *context, std::function<void(const FeedAnswer &)> answered);
