#include "importers/importmanager.h"

#include "catalog/database/database.h"
#include "core/base/runloop.h"
#include "core/desktop/workspace.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "importers/fileimport.h"
#include "importers/importers.texts.h"
#include "importers/importersprefs.h"
#include "importers/tapes/tapes.h"

#include <QFileInfo>
#include <QScopedValueRollback>

VXImportManager &VXImportManager::singleton()
{
    static auto *const manager = [] {
        std::vector<ImportFormat> formats;
        for (const std::vector<ImportFormat> &group : importFormats())
            formats.insert(formats.end(), group.begin(), group.end());
        return new VXImportManager(std::move(formats));
    }();
    return *manager;
}

VXImportManager::VXImportManager(std::vector<ImportFormat> formats)
    : m_formats(std::move(formats))
{
}

void VXImportManager::addPathForCataloging(const QString &path, quint32 targetFolder)
{
    if (!path.isEmpty())
        enqueue(m_forCataloging, {path, targetFolder});
}

bool VXImportManager::canImportFile(const QString &path) const
{
    const ImportCandidate file(path);
    return std::ranges::any_of(m_formats, [&](const ImportFormat &format) { return format.mayRead(file); });
}

void VXImportManager::importFile(const QString &path, quint32 targetFolder, const ImportFormat *chosen)
{
    if (!chosen && (VXWorkspace::isVolumeOrFolder(path) || !canImportFile(path)))
        return;
    Request request = {path, targetFolder, chosen, editionOf(path, chosen)};
    const auto other = std::ranges::find_if(m_forImporting, [&](const Request &waiting) {
        return !waiting.hasBegun && !waiting.edition.medium.isEmpty()
            && waiting.edition.medium == request.edition.medium;
    });
    if (other == m_forImporting.end())
        return enqueue(m_forImporting, request);
    const auto rank = [](const Request &of) { return std::pair(of.edition.isComplete, of.edition.number); };
    if (rank(*other) < rank(request))
        std::swap(*other, request);
    // Reading a list that was cut off leaves the catalog of its medium as it is, and tells people about it.
    if (other->edition.isComplete && !request.edition.isComplete)
        enqueue(m_forImporting, request);
}

ListEdition VXImportManager::editionOf(const QString &path, const ImportFormat *chosen) const
{
    if (chosen)
        return chosen->editionOf ? chosen->editionOf(path) : ListEdition();
    const ImportCandidate file(path);
    const auto format = std::ranges::find_if(
        m_formats, [&](const ImportFormat &format) { return format.editionOf && format.mayRead(file); });
    return format == m_formats.end() ? ListEdition() : format->editionOf(path);
}

void VXImportManager::enqueue(std::deque<Request> &queue, const Request &request)
{
    constexpr double tick = 0.2;
    queue.push_back(request);
    if (m_timer)
        return;
    m_timer = RunLoop::every(tick, this, [this] { doPeridicalTasks(); });
    m_queueAtWork = std::make_unique<QueueAtWork>();
}

// A request stays in its queue until it is done, which may involve questions to people.
void VXImportManager::doPeridicalTasks()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database || !database->doneLoading()) // the database may already have a catalog of the same volume
        return;
    if (m_isAtWork) // events, including this timer's, are handled while a file is being read
        return;
    const QScopedValueRollback atWork(m_isAtWork, true);
    if (!m_forCataloging.empty()) {
        const Request &request = m_forCataloging.front();
        const PatientMessages messages;
        catalogTogether(request.path, request.folder, m_chosenOptions).ignore("it tells people itself");
        m_forCataloging.pop_front();
        if (m_forCataloging.empty())
            m_chosenOptions = {};
    }
    if (!m_forImporting.empty()) {
        m_forImporting.front().hasBegun = true;
        import(m_forImporting.front());
        m_forImporting.pop_front();
    }
    if (isIdle()) {
        delete std::exchange(m_timer, nullptr);
        m_queueAtWork.reset();
    }
}

static int errorOfOpening(const QString &path)
{
    int file, error = 0;
    if (!fePathIsFolder(path) && (error = feOpenExistingFilePath(path, &file, false)) == 0)
        feCloseFile(file);
    return error;
}

void VXImportManager::import(const Request &request)
{
    const auto isSettledBy = [&](const ImportFormat &format, bool ignoresInvisible, QString *message) {
        const bool ignores = ignoresInvisible && format.canIgnoreInvisible;
        return importFileAs(format, {request.path, request.folder, ignores}, message);
    };
    const ImportCandidate file(request.path);
    const auto takesIt = [&](const ImportFormat &format) {
        QString nobodyChoseIt;
        return format.mayRead(file) && isSettledBy(format, false, &nobodyChoseIt);
    };
    if (const int error = errorOfOpening(request.path))
        return ioErrorNameRef(Text::ToReadImport, error, QFileInfo(request.path).fileName());
    if (!request.edition.medium.isEmpty() && request.edition.isComplete
        && !mayReplaceNewerCatalog(request.edition, QFileInfo(request.path).fileName()))
        return;
    QString message;
    const bool isSettled = request.format
        ? isSettledBy(*request.format, Prefs::importIgnoresInvisibles.get(), &message)
        : std::ranges::any_of(m_formats, takesIt);
    if (!isSettled)
        displayMessage(
            message.isEmpty() ? Text::ImportFormatUnknown(QFileInfo(request.path).fileName()) : message);
}
