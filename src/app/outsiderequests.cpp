#include "app/outsiderequests.h"

#include "browser/mainwindowcontroller.h"
#include "core/files/fileengine.h"
#include "importers/importmanager.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/finderinfocontroller.h"

#include <QDir>
#include <QUrl>

OutsideRequests::OutsideRequests(VXMainWindowController &window, RequestQueue &queue)
    : m_window(window)
    , m_queue(queue)
{
}

QString addressOfArgument(const QString &argument)
{
    const bool isAddress =
        argument.startsWith("tavrolind:", Qt::CaseInsensitive) || argument.startsWith("file:/");
    return isAddress ? argument
                     : QUrl::fromLocalFile(QDir::cleanPath(QDir().absoluteFilePath(argument))).toEncoded();
}

void OutsideRequests::open(const QString &address)
{
    if (const QUrl url(address); url.isLocalFile())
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
        gpsGetLocationForName(near->city, this, [this, near = *near](std::optional<PlacePosition> position) {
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

static bool isCatalogFileName(const QString &path)
{
    const char *const suffixes[] = {".ulvanor", ".tavrolind", ".tavrolind7", ".ulvanor7"};
    return std::ranges::any_of(
        suffixes, [&](const char *suffix) { return path.endsWith(suffix, Qt::CaseInsensitive); });
}

void OutsideRequests::openNow(const QString &path)
{
    VXImportManager &imports = VXImportManager::singleton();
    if (fePathIsFolder(path))
        imports.addPathForCataloging(path, 0);
    else if (isCatalogFileName(path))
        VXVextalDelegate::sharedDelegate().addExternalCatalogFile(path, 0);
    else if (imports.canImportFile(path))
        imports.importFile(path, 0);
    else
        KVFinderInfoController::sharedController().showFinderInspectorForFile(path);
}

bool OutsideRequests::runService(const QString &name, const QStringList &pathsOrText)
{
    const QString first = pathsOrText.value(0);
    if (name == "serviceCatalogFolder") {
        if (QDir::isAbsolutePath(first) && fePathIsFolder(first))
            openFile(first);
    } else if (name == "serviceShowFinderInspector") {
        if (QDir::isAbsolutePath(first))
            KVFinderInfoController::sharedController().showFinderInspectorForFile(first);
    } else if (name == "serviceFindFile") {
        findText(QFileInfo(first).completeBaseName(), false);
    } else if (name == "serviceFindText") {
        findText(first, true);
    } else {
        return false;
    }
    return true;
}
