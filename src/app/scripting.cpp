#include "app/scripting.h"

#include "app/appdelegate.h"
#include "app/busobject.h"
#include "app/scriptobjects.h"
#include "browser/mainwindowcontroller.h"
#include "browser/views/listcolumns.h"
#include "catalog/database/database.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/cataloging.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "mediatools/windows/audioconverter.h"
#include "metadata/client/ffmpegconnector.h"
#include "metadata/ondisk/finderitem.h"
#include "organize/albums/albumsmanager.h"
#include "platform/desktop/activation.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "search/matchers/conditions.h"
#include "search/query/findqueryxml.h"
#include "typing/editeditems.h"

#include <QDir>
#include <QUrl>

using Method = void (*)(AppDelegate &program, const BusCall &call);

static void runQuery(AppDelegate &program, const BusCall &call)
{
    const auto xml = call.argument<QString>(0);
    if (xml.isEmpty())
        return call.reply();
    const auto query = findNewQueryFromXMLString(xml);
    if (!query)
        return call.fail(QDBusError::InvalidArgs, "Not a stored search: " + xml);
    const QRegularExpression invalid = findInvalidExpression(*query);
    if (!invalid.isValid())
        return call.fail(QDBusError::InvalidArgs,
            invalid.pattern() + " is not a valid regular expression: " + invalid.errorString());
    program.mainWindow().showWindow();
    program.mainWindow().runQueryString(xml);
    call.reply();
}

static void simpleFind(AppDelegate &program, const BusCall &call)
{
    const QVariant names = call.argument<QVariantMap>(1).value("catalogs");
    findQueryRecord query = findPrepareFindQuery(
        names.isValid() ? FindSource::CurrentSelection : FindSource::All, false, false, true);
    // Never pass an empty list, since that means the catalogs that people have selected.
    std::vector<quint32> catalogs = {noID};
    for (const QString &name : names.toStringList()) {
        for (const quint32 id : catalogsCalled(name)) {
            if (std::ranges::count(catalogs, id) == 0)
                catalogs.push_back(id);
        }
    }
    findAddCatIDListToQuery(query, catalogs);
    findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, "" + call.argument<QString>(0));
    program.mainWindow().showWindow();
    program.mainWindow().runQueryOfScript(query);
    call.reply();
}

static int catalog(const QString &path, const QVariantMap &options)
{
    catSettingsBlock request;
    request.sourcePath = path;
    setupCatalogingPrefs(request);
    request.ejectAfterwards = options.value("eject").toBool();
    request.duplicateMode =
        options.value("duplicate").toBool() ? DuplicateMode::MakeNew : DuplicateMode::Refuse;
    request.updateExisting = options.value("update").toBool();
    request.quitAfterwards = options.value("quit").toBool();
    request.interactive = false;
    return caPBCatalog(request);
}

static void simpleCatalog(AppDelegate &, const BusCall &call)
{
    call.reply(catalog(call.argument<QString>(0), call.argument<QVariantMap>(1)));
}

// Returns the code of the first problem, or 0 if the file was added to the queue.
static int convertAudio(const QString &path, const QVariantMap &options)
{
    static const QStringList formats = {"MP3", "M4A", "ALAC", "AIFF", "WAVE", "FLAC", "OGG", "CAF"};
    static const QList<int> bitrates = {0, 32000, 64000, 128000, 192000, 256000};
    const ItemRef file = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
    const QString folder = options.value("destinationFolder").toString();
    const QString format = options.value("fileFormatWanted").toString();
    const AudioConversion wanted = {
        .fileFormatWanted = int(formats.indexOf(format.toUpper())),
        .audioBitrateWanted = int(bitrates.indexOf(options.value("audioBitrate").toInt())),
        .audioChannelWanted = options.value("numChannels").toInt(),
        .audioSampleRateWanted = options.value("sampleRate").toUInt(),
    };
    const bool hasFolder = !folder.isEmpty();
    const std::pair<bool, int> checks[] = {
        {ffmpegConnector::sharedManager().hasFoundFFMPEG(), -12},
        {TavAudioConverter::itemCanBeConverted(*file), -13},
        {QDir::isAbsolutePath(path) && feFileExists(path), -14},
        {!hasFolder || (QDir::isAbsolutePath(folder) && fePathIsFolder(folder)), -20},
        {!hasFolder || feCanWrite(folder), -21},
        {hasFolder || feCanWrite(QFileInfo(path).path()), -22},
        {!format.isEmpty(), -15},
        {wanted.fileFormatWanted >= 0, -16},
        {wanted.audioChannelWanted >= 0 && wanted.audioChannelWanted <= 2, -17},
        {wanted.audioBitrateWanted >= 0, -18},
    };
    for (const auto &[isRight, code] : checks) {
        if (!isRight)
            return code;
    }
    TavAudioConverter::convertFinderFile(file, hasFolder ? folder : QString(), wanted);
    return 0;
}

static void simpleAudioConverter(AppDelegate &, const BusCall &call)
{
    call.reply(convertAudio(call.argument<QString>(0), call.argument<QVariantMap>(1)));
}

static void catalogDisk(AppDelegate &, const BusCall &call)
{
    call.reply(catalog(call.argument<QString>(0), {}));
}

static void updateCatalog(AppDelegate &, const BusCall &call)
{
    const ItemRef item = Script::itemOf(call.argument<QString>(0));
    if (!item || item->realToken().theClass != ItemClass::Catalog) // a search result can be a catalog, too
        return call.reply(int(Result::UpdateNoCatalog));
    if (!soIsVolumeForCatalogOnline(item->catalogID()))
        mountAVolumeFromCatalog(item->catalogID());
    call.reply(int(caDoUpdate(item->catalogID(), true, false)));
}

static int changeDatabaseFolder(const QString &path)
{
    if (!QDir::isAbsolutePath(path) || !fePathIsFolder(path))
        return Result::BadParameter;
    // A message would open, and the script would have to wait for somebody to close it.
    if (catalogingProcessCount() > 0)
        return Result::Failed;
    VXPrefsManager::singleton().prefSetDatabaseFolderPath(path);
    return VXPrefsManager::singleton().prefGetDatabaseFolderPath() == path ? Result::Ok : Result::Failed;
}

static void setDatabaseFolderPath(AppDelegate &, const BusCall &call)
{
    call.reply(changeDatabaseFolder(call.argument<QString>(0)));
}

static void service(AppDelegate &program, const BusCall &call)
{
    const auto name = call.argument<QString>(0);
    if (program.outsideRequests().runService(name, call.argument<QStringList>(1)))
        call.reply();
    else
        call.fail(QDBusError::InvalidArgs, "No service " + name);
}

static void failForKey(const BusCall &call)
{
    const auto id = call.argument<QString>(0);
    if (Script::isMissingFile(id))
        return call.fail(QDBusError::InvalidArgs, id + " was removed, or an update gave it a new ID");
    call.fail(
        QDBusError::InvalidArgs, "No such object, key or value: " + id + ' ' + call.argument<QString>(1));
}

static void replyToChange(const BusCall &call, Result result)
{
    const QString outcome = result.tookEffect() ? "Only partly changed: " : "Not changed: ";
    if (result == Result::Ok)
        call.reply();
    else
        call.fail(QDBusError::Failed, outcome + QString::number(result) + ". " + resultText(result));
}

static void getValue(AppDelegate &, const BusCall &call)
{
    if (const auto value = Script::valueOf(call.argument<QString>(0), call.argument<QString>(1)))
        call.reply(QVariant::fromValue(QDBusVariant(*value)));
    else
        failForKey(call);
}

static void setValue(const BusCall &call)
{
    const QVariant value = call.argument<QDBusVariant>(2).variant();
    if (const auto result = Script::setValue(call.argument<QString>(0), call.argument<QString>(1), value))
        replyToChange(call, *result);
    else
        failForKey(call);
}

// If the request has to wait, another computer may write something about the item in the meantime.
static void setValueInTurn(AppDelegate &program, const BusCall &call)
{
    const ItemRef item =
        program.requestQueue().isBusy() ? Script::itemOf(call.argument<QString>(0)) : nullptr;
    const EditedItems edited = item ? EditedItems({item}) : EditedItems();
    program.requestQueue().add([call, edited] { edited.whileWriting([&] { setValue(call); }); });
}

static ItemList albumList()
{
    VXAlbumsManager *albums = VXAlbumsManager::sharedManager();
    return albums ? albums->completeAlbumList() : ItemList();
}

static std::optional<QStringList> listOf(
    const AppDelegate &program, const QString &key, const Script::Page &page)
{
    if (key == "catalogList")
        return Script::catalogList(page);
    if (key == "foundItemList")
        return Script::foundItemList(page);
    if (key == "albumList")
        return Script::uniqueIDs(albumList(), page);
    if (key == "selectItemList")
        return Script::uniqueIDs(program.frontmostSelection(), page);
    return {};
}

static void elements(AppDelegate &program, const BusCall &call)
{
    const auto id = call.argument<QString>(0), key = call.argument<QString>(1);
    const Script::Page page{call.argument<uint>(2), std::min(call.argument<uint>(3), Script::Page::longest)};
    if (const auto list = id.isEmpty() ? listOf(program, key, page) : Script::elementsOf(id, key, page))
        call.reply(*list);
    else
        failForKey(call);
}

// Reply first, since people may be asked whether to quit.
static void quit(AppDelegate &program, const BusCall &call)
{
    call.reply();
    program.terminate();
}

// Older desktops use only the second name for the token.
static void useTokenIn(const QVariantMap &platformData)
{
    platform::useActivationToken(
        platformData.value(Bus::ActivationToken, platformData.value("desktop-startup-id")).toString());
}

static void activate(AppDelegate &program, const BusCall &call)
{
    useTokenIn(call.argument<QVariantMap>(0));
    program.mainWindow().showWindow();
    call.reply();
}

static void open(AppDelegate &program, const BusCall &call)
{
    useTokenIn(call.argument<QVariantMap>(1));
    for (const QString &address : call.argument<QStringList>(0))
        program.outsideRequests().open(address);
    call.reply();
}

static QList<BusMethod> methods(AppDelegate &program)
{
    const auto atOnce = [&](Method method) { return std::bind_front(method, std::ref(program)); };
    const auto inTurn = [&](Method method) {
        return [&program, method](const BusCall &call) {
            program.requestQueue().add([&program, method, call] { method(program, call); });
        };
    };
    return {
        {"RunQuery", {"s query"}, {}, inTurn(runQuery)},
        {"SimpleFind", {"s text", "a{sv} options"}, {}, inTurn(simpleFind)},
        {"SimpleCatalog", {"s path", "a{sv} options"}, "i code", inTurn(simpleCatalog)},
        {"CatalogDisk", {"s path"}, "i code", inTurn(catalogDisk)},
        {"SimpleAudioConverter", {"s file", "a{sv} options"}, "i code", atOnce(simpleAudioConverter)},
        {"UpdateCatalog", {"s uniqueID"}, "i code", inTurn(updateCatalog)},
        {"SetDatabaseFolderPath", {"s path"}, "i code", inTurn(setDatabaseFolderPath)},
        {"SetValue", {"s uniqueID", "s key", "v value"}, {}, atOnce(setValueInTurn)},
        {"GetValue", {"s uniqueID", "s key"}, "v value", atOnce(getValue)},
        {"Elements", {"s uniqueID", "s key", "u first", "u count"}, "as uniqueIDs", atOnce(elements)},
        {"Service", {"s name", "as pathsOrText"}, {}, atOnce(service)},
        {"Quit", {}, {}, atOnce(quit)},
        {"Activate", {"a{sv} platformData"}, {}, atOnce(activate), Bus::Application},
        {"Open", {"as addresses", "a{sv} platformData"}, {}, atOnce(open), Bus::Application},
    };
}

static BusProperty listProperty(const AppDelegate &program, const QString &key)
{
    return {key, "as", [&program, key] {
                const QStringList list = *listOf(program, key, {0, Script::Page::longest + 1});
                return list.size() > Script::Page::longest ? QVariant() : list;
            }};
}

static BusProperty columnSwitch(const QString &stem, const Pref<bool> &preference)
{
    return {"show" + stem + "ColumnListView", "b", [=] { return preference.get(); },
        [=](const QVariant &value, const BusCall &call) {
            preference.set(value.toBool());
            call.reply();
        }};
}

static QList<BusProperty> properties(AppDelegate &program)
{
    QList<BusProperty> all = {
        {"databaseFolderPath", "s", [] { return VXPrefsManager::singleton().prefGetDatabaseFolderPath(); },
            [&](const QVariant &path, const BusCall &call) {
                program.requestQueue().add(
                    [=] { replyToChange(call, changeDatabaseFolder(path.toString())); });
            }},
        {"numCatalogs", "u", [] { return uint(VXCoreDatabase::instance()->numCatalogs()); }},
        {"numCatalogFolders", "u", [] { return uint(VXCoreDatabase::instance()->numCatalogFolders()); }},
        {"numAlbums", "u", [] { return uint(albumList().size()); }},
        {"numFoundItems", "u", [] { return uint(dbFoundItemsGetAmount()); }},
        {"findInProgress", "b", findIsRunning},
        {"catalogingInProgress", "u", [] { return uint(catalogingProcessCount()); }},
        listProperty(program, "catalogList"),
        listProperty(program, "foundItemList"),
        listProperty(program, "albumList"),
        listProperty(program, "selectItemList"),
    };
    for (const ListColumn &column : listColumns()) {
        if (column.scriptStem)
            all << columnSwitch(column.scriptStem, column.preference());
    }
    return all;
}

static void passNotificationsOn(BusObject &bus)
{
    bus.add(QList<BusSignal>{{"DatabaseLoaded", {}}, {"SearchDone", {"u hits"}},
        {"CatalogingDone", {"s path", "i result", "s uuid"}}});
    Notifications &center = Notifications::center();
    center.observe(Notify::DatabaseLoaded, &bus, [&] { bus.send("DatabaseLoaded"); });
    center.observe(
        Notify::SearchDone, &bus, [&] { bus.send("SearchDone", {uint(dbFoundItemsGetAmount())}); });
    center.observe(Notify::CatalogingDone, &bus, [&](const CatalogingOutcome &outcome) {
        bus.send("CatalogingDone", {outcome.sourcePath, outcome.result, dbGetCatalogUUID(outcome.catalog)});
    });
}

void offerScripting(BusObject &bus, AppDelegate &program)
{
    bus.add(methods(program));
    bus.add(properties(program));
    passNotificationsOn(bus);
}
