#include "online/clouds/backblaze.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/desktop/desktop.texts.h"
#include "core/feedback/progress.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/cloudrequests.h"
#include "online/clouds/clouds.texts.h"
#include "online/services/onlineprefs.h"
#include "online/services/services.texts.h"
#include "platform/desktop/passwords.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <future>

using Reply = BackblazeAccount::Reply;

static const QString backblazeKeyring =
    "Tavrolind Backblaze Appliction Key"; // misspelled since the first version, so keep it
static constexpr int keyIsRefused = 401, mayNotDoThat = 403;

static Reply replyOf(const WebAnswer &answer, const Progress &progress)
{
    if (progress.isCancelled())
        return {CloudOutcome::cancelled()};
    Reply reply{{}, QJsonDocument::fromJson(answer.body).object(), answer.headers};
    if (answer.isGood())
        return reply;
    const QString message = reply.values["message"].toString();
    reply.outcome = CloudOutcome::failed(
        message.isEmpty() ? answer.error : Text::ErrorWithNumber(answer.status, message));
    reply.outcome.needsPeople = answer.status == keyIsRefused;
    reply.outcome.concernsAll = answer.status == 0 || answer.status == mayNotDoThat;
    return reply;
}

QString BackblazeAccount::storedKey(bool *isLocked)
{
    return platform::securityLoadPassword(backblazeKeyring, isLocked);
}

void BackblazeAccount::setKey(const QString &keyID, const QString &key)
{
    const std::lock_guard lock(m_mutex);
    m_keyID = keyID;
    m_key = key;
    m_isKeyTyped = true;
    m_connection = {};
}

bool BackblazeAccount::isKeyOnlyKeptForNow() const
{
    const std::lock_guard lock(m_mutex);
    return m_isKeyOnlyKeptForNow;
}

CloudOutcome BackblazeAccount::connect(Progress &progress, bool mayAsk)
{
    std::unique_lock lock(m_mutex);
    if (!m_connection.token.isEmpty())
        return {};
    if (m_key.isEmpty()) {
        lock.unlock();
        bool isLocked = false;
        const QString stored = storedKey(mayAsk ? nullptr : &isLocked);
        if (isLocked)
            return CloudOutcome::failed(Text::KeyringIsLocked());
        lock.lock();
        if (m_key.isEmpty()) {
            m_keyID = Prefs::backblazeKeyID.get();
            m_key = stored;
        }
    }
    if (m_keyID.isEmpty() || m_key.isEmpty())
        return {Result::Failed, Text::NoApplicationKey(), true};
    const QString keyID = m_keyID, key = m_key;
    lock.unlock();
    return authorize(keyID, key, progress);
}

CloudOutcome BackblazeAccount::authorize(const QString &keyID, const QString &key, Progress &progress)
{
    const QByteArray credentials = (keyID + ':' + key).toUtf8().toBase64();
    WebRequest request{QUrl(Prefs::backblazeAddress.get() + "/b2api/v1/b2_authorize_account")};
    request.headers = {{"Authorization", "Basic " + credentials}};
    request.carriesSecrets = true;
    Reply reply = replyOf(askPatiently(request, progress), progress);
    std::unique_lock lock(m_mutex);
    const bool isCurrent = m_keyID == keyID && m_key == key; // false if people typed another key meanwhile
    if (reply.outcome.needsPeople) {
        reply.outcome.reason = Text::KeyIsRefused();
        if (isCurrent && std::exchange(m_isKeyTyped, false))
            m_key.clear(); // a good key may still be in the keyring
    }
    if (!reply.outcome.isDone()) {
        if (!reply.outcome.isCancelled())
            TavLog("Backblaze connect failed: " + reply.outcome.text());
        return reply.outcome;
    }
    const QJsonObject &values = reply.values;
    const Connection connection{values["authorizationToken"].toString().toUtf8(),
        values["accountId"].toString(), values["allowed"]["bucketId"].toString(), values["apiUrl"].toString(),
        values["downloadUrl"].toString()};
    if (connection.token.isEmpty() || connection.apiAddress.isEmpty())
        return CloudOutcome::failed(Text::ServiceAnswerUnreadable());
    if (!isCurrent)
        return CloudOutcome::cancelled();
    m_connection = connection;
    const bool isNew = std::exchange(m_isKeyTyped, false);
    lock.unlock();
    if (isNew)
        storeKey(keyID, key);
    return {};
}

void BackblazeAccount::storeKey(const QString &keyID, const QString &key)
{
    Prefs::backblazeKeyID.set(keyID);
    const int error = platform::securityStorePassword(backblazeKeyring, keyID, key);
    if (error)
        TavLog(formatText("Backblaze error storing password: %i", {error}));
    const std::lock_guard lock(m_mutex);
    m_isKeyOnlyKeptForNow = error != 0;
}

Reply BackblazeAccount::call(
    const QString &name, const QJsonObject &values, Progress &progress, ArrivingFile *target)
{
    for (bool isRepeated = false;; isRepeated = true) {
        if (const CloudOutcome outcome = connect(progress); !outcome.isDone())
            return {outcome};
        std::unique_lock lock(m_mutex);
        const Connection connection = m_connection;
        lock.unlock();
        const QString server = target ? connection.downloadAddress : connection.apiAddress;
        WebRequest request{QUrl(server + "/b2api/v1/" + name)};
        request.method = "POST";
        request.body = QJsonDocument(values).toJson();
        request.headers = {{"Authorization", connection.token}, {"Content-Type", "application/json"}};
        request.carriesSecrets = true;
        request.timeLimit = std::chrono::minutes(1);
        request.sizeLimit = 256 << 20; // enough for ten thousand files with all their metadata
        const WebAnswer answer = askPatiently(request, progress, target);
        if (answer.status != keyIsRefused || isRepeated) {
            Reply reply = replyOf(answer, progress);
            if (reply.outcome.needsPeople) // the key was just accepted, so it only lacks a permission
                reply.outcome.reason = Text::KeyMayNotDoThat();
            return reply;
        }
        lock.lock(); // the token has expired, which happens after a day
        if (m_connection.token == connection.token)
            m_connection = {};
    }
}

CloudOutcome BackblazeAccount::listBuckets(QList<Bucket> *buckets, Progress &progress)
{
    if (const CloudOutcome outcome = connect(progress); !outcome.isDone())
        return outcome;
    std::unique_lock lock(m_mutex);
    QJsonObject wanted{{"accountId", m_connection.accountID}};
    if (!m_connection.onlyBucket.isEmpty())
        wanted.insert("bucketId", m_connection.onlyBucket);
    lock.unlock();
    const Reply reply = call("b2_list_buckets", wanted, progress);
    if (!reply.outcome.isDone())
        return reply.outcome;
    if (!reply.values["buckets"].isArray())
        return CloudOutcome::failed(Text::ServiceAnswerUnreadable());
    for (const QJsonValue &bucket : reply.values["buckets"].toArray())
        buckets->append({bucket["bucketId"].toString(), bucket["bucketName"].toString()});
    return {};
}

CloudIdentity BackblazeBucket::identity() const
{
    return {VolumeType::Backblaze, CatalogField::BackblazeId, m_bucket.id, m_bucket.name, m_bucket.name};
}

static void addTo(CloudListing &listing, const QJsonObject &file)
{
    ListedCatalog &catalog = listing.catalog;
    constexpr qint64 millisecondsPerSecond = 1000;
    const QString path = file["fileName"].toString();
    const qsizetype slash = path.lastIndexOf('/');
    const quint32 folder = slash > 0 ? catalog.folderOfPath(QStringView(path).first(slash), '/') : 0;
    if (slash >= 0 && path.endsWith(".bzEmpty")) // marks an empty folder
        return;
    ListedItem item;
    item.name = path.sliced(slash + 1);
    item.size = quint64(file["size"].toInteger(file["contentLength"].toInteger()));
    const qint64 modified = file["fileInfo"]["src_last_modified_millis"].toString().toLongLong();
    item.modified = modified ? convDarwinTimeToTamblorTime(modified / millisecondsPerSecond) : 0;
    item.found.add(ItemField::MoreText, file["fileId"].toString().toUtf8());
    const bool standsForFolder = item.name.isEmpty() && item.size == 0;
    if (!catalog.addFile(item, folder) && !standsForFolder && !catalog.error()) {
        TavForceLog("not cataloged: " + path);
        ++listing.leftOut;
    }
}

CloudOutcome BackblazeBucket::list(CloudListing &listing, Progress &progress)
{
    if (const CloudOutcome outcome = m_account.connect(progress, listing.mayAsk); !outcome.isDone())
        return outcome;
    constexpr int mostFiles = 10'000; // the most that the service returns at once
    std::future<void> adding; // runs while the next files are being requested
    for (QString next;;) {
        QJsonObject wanted{{"bucketId", m_bucket.id}, {"maxFileCount", mostFiles}};
        if (!next.isEmpty())
            wanted.insert("startFileName", next);
        const Reply reply = m_account.call("b2_list_file_names", wanted, progress);
        if (!reply.outcome.isDone())
            return reply.outcome;
        if (!reply.values["files"].isArray())
            return CloudOutcome::failed(Text::ServiceAnswerUnreadable());
        if (adding.valid())
            adding.get();
        progress.setDone(listing.catalog.count());
        adding = std::async(std::launch::async, [&listing, files = reply.values["files"].toArray()] {
            for (const QJsonValue &file : files)
                addTo(listing, file.toObject());
        });
        const QString following = reply.values["nextFileName"].toString();
        if (following.isEmpty())
            return {};
        if (following == next)
            return CloudOutcome::failed(Text::ServiceAnswerUnreadable());
        next = following;
    }
}

// The service has no checksum for large files, which are uploaded in parts. The uploader may have added one.
static bool hasArrivedWhole(const QHash<QByteArray, QByteArray> &headers, const ArrivingFile &file)
{
    constexpr QByteArrayView unverified = "unverified:";
    QByteArray expected = headers.value("x-bz-content-sha1");
    if (expected.startsWith(unverified))
        expected = expected.sliced(unverified.size());
    if (expected == "none")
        expected = headers.value("x-bz-info-large_file_sha1", "none");
    return expected == "none" ? headers.value("content-length").toULongLong() == file.size()
                              : expected.toLower() == file.sha1();
}

CloudOutcome BackblazeBucket::download(const CloudItem &file, ArrivingFile &target, Progress &progress)
{
    const Reply reply = m_account.call("b2_download_file_by_id", {{"fileId", file.id}}, progress, &target);
    if (!reply.outcome.isDone())
        return reply.outcome;
    if (!hasArrivedWhole(reply.headers, target))
        return CloudOutcome::failed(Text::ArrivedDamaged(file.name()));
    target.setModified(reply.headers.value("x-bz-info-src_last_modified_millis").toLongLong());
    return {};
}

static bool isNotThere(const Reply &reply)
{
    return QStringList{"file_not_present", "no_such_file", "not_found"}.contains(
        reply.values["code"].toString());
}

// The service needs the full file name. The catalog may lack parts of it that can't be folder names.
CloudOutcome BackblazeBucket::remove(const CloudItem &item, Progress &progress)
{
    if (item.id.isEmpty()) // folders exist only as parts of file names
        return {Result::Failed};
    const auto removeAs = [&](const QString &name) {
        return m_account.call("b2_delete_file_version", {{"fileId", item.id}, {"fileName", name}}, progress);
    };
    const Reply reply = removeAs(item.path());
    if (!isNotThere(reply))
        return reply.outcome;
    const Reply known = m_account.call("b2_get_file_info", {{"fileId", item.id}}, progress);
    if (isNotThere(known)) // we may have deleted it already, and the answer got lost
        return {};
    const QString name = known.values["fileName"].toString();
    QStringList parts = name.split('/', Qt::SkipEmptyParts);
    parts.removeIf([](const QString &part) { return part == u"." || part == u".."; });
    if (!known.outcome.isDone() || parts != item.names)
        return reply.outcome;
    const Reply last = removeAs(name);
    return isNotThere(last) ? CloudOutcome() : last.outcome;
}
