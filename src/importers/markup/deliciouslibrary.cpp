/*
 * Imports a collection stored as a property list and makes a catalog of each album and movie, with
 * its track names as files. The items are picked out first, so that a single question can name the
 * servers of all their covers. Covers are then downloaded in parallel in small groups, and a
 * group's catalogs are added after its covers are there. Downloads go only to the servers people
 * agreed to, and share a count of failures by server that a mutex guards.
 */
#include "catalog/records/fieldcodes.h"
#include "catalog/records/id3record.h"
#include "cataloging/request/importertools.h"
#include "core/base/parallel.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "core/values/conversions.h"
#include "core/web/webrequest.h"
#include "importers/markup/markup.h"
#include "importers/markup/markup.texts.h"
#include "metadata/client/helperpicture.h"
#include "metadata/readers/plaintext.h"

#include <QPainter>
#include <mutex>

namespace {

QString textOf(const QVariantMap &item, const char *key)
{
    return convCopyPMRStringRef(item, QLatin1StringView(key));
}

bool isOfType(const QVariantMap &item, const char *type)
{
    return textOf(item, "type").compare(QLatin1StringView(type), Qt::CaseInsensitive) == 0;
}

QUrl coverOf(const QVariantMap &item)
{
    // The small cover is the fallback. Without either, the address has no host, so hostsToAsk()
    // drops it and load() refuses it.
    const QString medium = textOf(item, "coverImageMediumURLString");
    return QUrl(medium.isEmpty() ? textOf(item, "coverImageSmallURLString") : medium);
}

// Returns the servers with the covers if people agree to contact them. They are asked because the list can
// name any server, even one in their own network.
QStringList hostsToAsk(const std::vector<QVariantMap> &items)
{
    QStringList hosts;
    for (const QVariantMap &item : items)
        hosts << coverOf(item).host();
    hosts.removeAll(QString());
    hosts.sort();
    hosts.removeDuplicates();
    if (hosts.isEmpty())
        return {};
    const Alert question = {Text::DownloadCoversQuestion(), Text::ServersOfCovers(hosts.join('\n')),
        {Text::DownloadCovers(), Text::SkipCovers()}};
    // Any other answer gives an empty list. The import still goes on, but load() refuses each
    // address.
    return runAlert(question) == AlertAnswer::FirstButton ? hosts : QStringList();
}

// Icons are square.
QImage squared(const QImage &cover)
{
    // A cover of 200 by 300 gets a side of 300 and is drawn at x = 50, y = 0, with transparent
    // strips to its left and right.
    const int side = std::max(cover.width(), cover.height());
    if (cover.isNull() || cover.width() == cover.height())
        return cover;
    QImage icon(side, side, QImage::Format_ARGB32_Premultiplied);
    icon.fill(Qt::transparent);
    // The painter is a temporary, so it has finished before the icon is returned.
    QPainter(&icon).drawImage((side - cover.width()) / 2, (side - cover.height()) / 2, cover);
    return icon;
}

// Downloads covers. Some of their servers no longer exist, so after a few failures, a server isn't asked
// again.
class DeliciousCovers {
public:
    DeliciousCovers(const QStringList &hosts, const Progress &progress)
        : m_hosts(hosts)
        , m_progress(progress)
    {
    }

    // Downloads several covers at the same time. Null for items without a cover.
    std::vector<QImage> of(std::span<const QVariantMap> items)
    {
        std::vector<QImage> covers(items.size());
        // The list has its full size beforehand and each job writes only its own element, so this
        // needs no lock.
        runInParallel(items.size(), [&](size_t i) { covers[i] = squared(load(items[i])); });
        return covers;
    }

private:
    QImage load(const QVariantMap &item)
    {
        constexpr std::chrono::seconds longest(10);
        constexpr qint64 largest = 16 << 20;
        constexpr int iconSize = 256;
        const auto isWanted = [this] { return !m_progress.isCancelled(); };
        const QUrl address = coverOf(item);
        if (!m_hosts.contains(address.host()) || !isWanted() || !mayAnswer(address.host()))
            return {};
        const WebRequest request = {.url = address,
            .timeLimit = longest,
            .sizeLimit = largest,
            .namesProgram = false,
            .hosts = m_hosts};
        const WebAnswer answer = waitForWeb(request, isWanted);
        // A status other than 0 counts as an answer, even an error such as 404, because the server
        // did respond.
        hearOf(address.host(), answer.status != 0);
        return answer.isGood() ? loadImageFromData(answer.body, iconSize, isWanted).image : QImage();
    }

    bool mayAnswer(const QString &host)
    {
        constexpr int enough = 3;
        const std::lock_guard lock(m_mutex);
        // A host that isn't in the hash yet has 0 failures. Downloads run side by side, so several
        // can pass this test before the first of them fails, and a silent server can get more than
        // three requests.
        return m_silences.value(host) < enough;
    }

    void hearOf(const QString &host, bool hasAnswered)
    {
        const std::lock_guard lock(m_mutex);
        m_silences[host] = hasAnswered ? 0 : m_silences[host] + 1;
    }

    const QStringList m_hosts; // no other servers are contacted
    const Progress &m_progress;
    std::mutex m_mutex;
    QHash<QString, int> m_silences; // consecutive failures by host
};

void addTracks(const QVariantMap &item, ListedCatalog &catalog)
{
    const QStringList lines = textOf(item, "tracksCompositeString").split('\n');
    mp3CompressedTags tags;
    tags.artist = textOf(item, "creatorsCompositeString");
    tags.composer = textOf(item, "composersCompositeString");
    tags.trackCount = quint16(lines.size());
    for (const QString &line : lines) {
        ListedItem track;
        track.name = line.trimmed();
        // Blank lines add neither a file nor a track number: "Intro", an empty line and "Outro"
        // give two files, and Outro's number is one above Intro's. A movie's lines become files
        // without tags.
        if (track.name.isEmpty())
            continue;
        if (isOfType(item, "Music")) {
            ++tags.track;
            tags.title = track.name;
            track.found.add(ItemField::Id3, tags.encode());
        }
        catalog.addFile(track);
    }
}

quint32 mediumOf(const QVariantMap &item)
{
    constexpr quint32 videoDvd = 8;
    // The format matters only for movies; an album is an audio CD whatever its format says.
    if (isOfType(item, "Music"))
        return VolumeType::AudioCD;
    const QString format = textOf(item, "formatSingularString");
    if (format.compare(u"DVD", Qt::CaseInsensitive) == 0)
        return videoDvd;
    return format.compare(u"Blu-ray", Qt::CaseInsensitive) == 0 ? quint32(VolumeType::BluRay) : 0;
}

void addMedium(const QVariantMap &item, const QImage &cover, ListedCatalog &catalog)
{
    catalog.keepEmpty();
    catalog.block().mVolumeType = mediumOf(item);
    catalog.setText(CatalogField::Name, textOf(item, "title"));
    catalog.setText(CatalogField::Comment, Text::ImportedFromDeliciousLibrary());
    const QDateTime published = item.value("publishDate").toDateTime();
    if (isOfType(item, "Music") && published.isValid())
        catalog.setText(CatalogField::Year, QString::number(published.date().year()));
    importerToolsAddNSImageAsIcon(catalog.fields(), cover);
    addTracks(item, catalog);
}

// Other programs' XML files can be large, so load the file only if it is a property list.
QVariantList itemsIn(const QString &path)
{
    constexpr quint32 beginning = 1024;
    QByteArray list;
    // The word has to occur in the first 1024 bytes. A file that can't be loaded or doesn't hold
    // an array gives an empty list, just like a file in another format.
    if (!firstBytesOf(path, beginning).contains("plist"))
        return {};
    return feLoadFile(path, &list) == 0 ? readPropertyList(list).toList() : QVariantList();
}
}

// The file has one dictionary for each item in the collection. Albums and movies become catalogs of their
// tracks.
ImportOutcome readDeliciousLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    constexpr size_t coversAtOnce = 8;
    std::vector<QVariantMap> media;
    bool hasTypes = false;
    for (const QVariant &each : itemsIn(request.path)) {
        const QVariantMap item = each.toMap();
        // Other kinds of items count here too: a collection without albums and movies is still in
        // this format and adds no catalogs, instead of being refused.
        hasTypes = hasTypes || item.contains("type");
        if (isOfType(item, "Music") || isOfType(item, "Movie"))
            media.push_back(item);
    }
    if (!hasTypes)
        return {ImportOutcome::OtherFormat};

    progress.setTotal(media.size());
    DeliciousCovers covers(hostsToAsk(media), progress);
    // With 20 items, the groups are 0 to 7, 8 to 15 and 16 to 19; min() shortens the last one.
    for (size_t i = 0; i < media.size(); i += coversAtOnce) {
        const auto some = std::span(media).subspan(i, std::min(coversAtOnce, media.size() - i));
        progress.setItemName(textOf(some.front(), "title"));
        const std::vector<QImage> found = covers.of(some);
        // After Stop, covers of this group can be missing, so the whole group is left out.
        // Catalogs of earlier groups stay.
        if (progress.isCancelled())
            break;
        for (size_t k = 0; k < some.size(); ++k)
            addMedium(some[k], found[k], volumes.add());
        progress.setDone(i + some.size());
    }
    return {};
}
