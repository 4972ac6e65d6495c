#include "app/outsiderequests.h"

#include "app/app.texts.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/storage/announce.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/preferences/opendatabase.h"
#include "core/preferences/pref.h"
#include "core/text/textformats.h"
#include "export/gallery/gallery.texts.h"
#include "export/gallery/gallerytemplate.h"
#include "export/windows/sheetcommands.h"
#include "importers/importmanager.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/finderinfocontroller.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "mediatools/windows/audioconverter.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "mediatools/windows/movieconverter.h"
#include "metadata/ondisk/finderitem.h"
#include "online/clouds/dropboxlink.h"
#include "organize/albums/albumsmanager.h"
#include "organize/albums/bookmarks.h"
#include "platform/files/copying.h"

#include <QDir>
#include <QStandardPaths>
#include <QUrl>
#include <cerrno>
#include <thread>

OutsideRequests::OutsideRequests(VXMainWindowController &window, RequestQueue &queue)
    : m_window(window)
    , m_queue(queue)
{
}

QString addressOfArgument(const QString &argument)
{
    const bool isAddress = argument.startsWith("tavrolind:", Qt::CaseInsensitive)
        || argument.startsWith("file:/") || DropboxLink::isRedirect(argument);
    return isAddress ? argument
                     : QUrl::fromLocalFile(QDir::cleanPath(QDir().absoluteFilePath(argument))).toEncoded();
}

void OutsideRequests::open(const QString &address)
{
    if (DropboxLink::isRedirect(address))
        DropboxLink::singleton().handleRedirect(address);
    else if (const QUrl url(address); url.isLocalFile())
        openFile(url.toLocalFile());
    else
        parseUrl(address);
}

void OutsideRequests::parseUrl(const QString &url)
{
    m_window.showWindow();
    find(parseFindUrl(url));
}

void OutsideRequests::find(const FindRequest &request)
{
    if (const auto *query = std::get_if<findQueryRecord>(&request)) {
        m_queue.add([this, query = *query] { m_window.runQuery(query); });
    } else if (const auto *quick = std::get_if<QuickFindRequest>(&request)) {
        m_queue.add([this, quick = *quick] {
            m_window.mainWindowSearchForString(quick.text, true, true, false, int(quick.kind));
        });
    } else if (const auto *near = std::get_if<CityRequest>(&request)) {
        gpsGetLocationForName(near->city, this, [this, near = *near](std::optional<ExifPosition> position) {
            find(findNear(position.value_or(near.fallback), near.metres));
        });
    }
}

void OutsideRequests::findText(const QString &text, bool canParse)
{
    if (text.isEmpty())
        return;
    m_window.showWindow();
    m_queue.add([=, this] {
        m_window.mainWindowSearchForString(text, canParse, false, false, int(QuickFindKind::Everything));
    });
}

void OutsideRequests::openFile(const QString &path)
{
    m_window.showWindow();
    m_queue.add([=, this] { openNow(path); });
}

static void showNew(const QString &path, Result error, const pmrToken &added)
{
    if (error)
        ioErrorNameRef(Text::ToOpenFile, error, path);
    else
        announce(Notify::RevealInLibrary, added);
}

static void showNewAlbum(const QString &path, const ItemList &items)
{
    pmrToken added;
    VXAlbumsManager *albums = VXAlbumsManager::sharedManager();
    const Result error = albums ? albums->newAlbum(QFileInfo(path).completeBaseName(), 0, items, &added)
                                : Result(Result::Failed);
    showNew(path, error, added);
}

static void openTemplate(const QString &path)
{
    if (const Result error = installGalleryTemplate(path))
        ioErrorNameRef(Text::ToInstallTemplate, error, path);
}

// For people who want to keep the file that the catalog is made from.
static void keepToastFile(const QString &path)
{
    static const Pref<int> keepsThem{"copyToastCatFile", 0};
    if (!keepsThem.get() || !path.endsWith(".toastcat", Qt::CaseInsensitive))
        return;
    const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    const QString copy = desktop + '/' + QFileInfo(path).fileName();
    std::thread([from = fileSystemPath(path), to = fileSystemPath(copy)] {
        platform::CopyObserver observer;
        const int error = platform::copyItem(from, to, {}, observer);
        if (error && error != EEXIST) // people may open the same file again
            ioErrorNameRef(Text::ToKeepListOfDisc, error, fileNameText(to));
    }).detach();
}

static FileTree *treeForFile(const QString &path)
{
    for (const quint32 fileClass : {ItemClass::Album, ItemClass::SmartFolder}) {
        if (FileTree *tree = FileTree::of(fileClass); tree && tree->isOurFile(path))
            return tree;
    }
    return nullptr;
}

void OutsideRequests::openNow(const QString &path)
{
    keepToastFile(path);
    VXImportManager &imports = VXImportManager::singleton();
    FileTree *tree = treeForFile(path);
    pmrToken added;
    if (isGalleryTemplate(path))
        openTemplate(path);
    else if (QSRSceneDetectorEngine::isEngine(path))
        QSRSceneDetectorEngine::sharedController().addEngineFrom(path);
    else if (fePathIsFolder(path))
        imports.addPathForCataloging(path, 0);
    else if (path.endsWith('.' + QLatin1StringView(TavBookmarkManager::extension), Qt::CaseInsensitive))
        openBookmark(path);
    else if (isCatalogFileName(path))
        VXVextalDelegate::sharedDelegate().addExternalCatalogFile(path, 0);
    else if (tree)
        showNew(path, tree->addCopy(path, 0, &added), added);
    else if (imports.canImportFile(path))
        imports.importFile(path, 0);
    else
        KVFinderInfoController::sharedController().showFinderInspectorForFile(path);
}

void OutsideRequests::openBookmark(const QString &path)
{
    QByteArray data;
    if (const int error = feLoadFile(path, &data, TavBookmarkManager::largestFile))
        return ioErrorNameRef(Text::ToOpenFile, error, path);
    const ItemList items = TavBookmarkManager::vextalItemsFromCompressedBookmarkData(data);
    if (items.isEmpty())
        displayMessageAndInformation(Text::NothingBehindBookmark(), path);
    else if (items.size() == 1)
        m_window.displayItemAndShowParent(items.first());
    else
        showNewAlbum(path, items);
}

void OutsideRequests::convertFiles(
    const QStringList &paths, bool (*takes)(const VextalItem &), void (*convert)(const ItemList &, QWidget *))
{
    ItemList files;
    for (const QString &path : paths) {
        const ItemRef file = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
        if (QDir::isAbsolutePath(path) && takes(*file))
            files << file;
    }
    if (files.isEmpty())
        return;
    m_window.showWindow();
    m_queue.add([=, this] { convert(files, &m_window); });
}

bool OutsideRequests::runService(const QString &name, const QStringList &pathsOrText)
{
    const QString first = pathsOrText.value(0);
    if (name == "serviceCatalogFolder") {
        if (QDir::isAbsolutePath(first) && fePathIsFolder(first))
            openFile(first);
    } else if (name == "serviceShowFinderInspector") {
        const auto show = [=] {
            KVFinderInfoController::sharedController().showFinderInspectorForFile(first);
        };
        if (QDir::isAbsolutePath(first))
            // so that the caller doesn't have to wait until people have read a message
            RunLoop::after(0, this, show);
    } else if (name == "serviceMovieContactSheet") {
        m_window.showWindow();
        m_queue.add([=, this] { showMovieContactSheetForFiles(pathsOrText, &m_window); });
    } else if (name == "serviceFindSimilarPhotos") {
        if (QDir::isAbsolutePath(first)) {
            m_window.showWindow();
            m_queue.add([=] { VXFindSimilarPhotos::showFindSimilarWindowForFile(first); });
        }
    } else if (name == "serviceVideoConverter") {
        convertFiles(
            pathsOrText, TavMovieConverter::itemCanBeConverted, TavMovieConverter::convertMovieFiles);
    } else if (name == "serviceAudioConverter") {
        convertFiles(pathsOrText, TavAudioConverter::itemCanBeConverted, TavAudioConverter::convertSongFiles);
    } else if (name == "serviceFindFile") {
        findText(PMRStringStripExtension(QFileInfo(first).fileName()), false);
    } else if (name == "serviceFindText") {
        findText(first, true);
    } else {
        return false;
    }
    return true;
}
