#include "importers/importmanager.h"

#include "catalog/database/database.h"
#include "cataloging/cataloging.h"
#include "core/base/runloop.h"
#include "core/desktop/workspace.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "importers/importers.texts.h"
#include "importers/importersprefs.h"

#include <QFileInfo>

namespace {
// Importers work on the main thread, so people wait for them.
class ImportProgress final : public VXImporterProgressProtocol {
public:
    void initProgress(const QString &title, TextID prompt, quint64 maxVal, TextID buttonText) override
    {
        m_panel.emplace(ProgressLook{title, prompt, maxVal, buttonText}, 0);
    }
    void setIndeterminate(bool indeterminate) override { progress().setIndeterminate(indeterminate); }
    void setCaptionText(const QString &text) override { progress().setCaption(text); }
    void setProgressText(const QString &text) override { progress().setItemName(text); }
    void setProgressMax(quint64 maximum) override { progress().setTotal(maximum); }
    bool setProgressValue(quint64 value) override
    {
        progress().setDone(value);
        return m_wasStopped = progress().isCancelled();
    }
    void removeProgress() override { m_panel.reset(); }

    bool wasStopped() const { return m_wasStopped; }

private:
    Progress &progress() { return m_panel ? static_cast<Progress &>(*m_panel) : m_withoutPanel; }

    std::optional<PanelProgress> m_panel;
    UnseenProgress m_withoutPanel;
    bool m_wasStopped = false;
};
}

VXImportManager &VXImportManager::singleton()
{
    static auto *const manager = new VXImportManager({});
    return *manager;
}

VXImportManager::VXImportManager(Importers importers)
    : m_importers(std::move(importers))
{
}

void VXImportManager::addPathForCataloging(const QString &path, quint32 targetFolder)
{
    if (!path.isEmpty())
        enqueue(m_forCataloging, {path, targetFolder});
}

bool VXImportManager::canImportFile(const QString &path) const
{
    return std::any_of(m_importers.begin(), m_importers.end(),
        [&](const auto &importer) { return importer->canImportFile(path); });
}

void VXImportManager::importFile(const QString &path, quint32 targetFolder, VextalImporterProtocol *chosen)
{
    if (chosen || (!VXWorkspace::isVolumeOrFolder(path) && canImportFile(path)))
        enqueue(m_forImporting, {path, targetFolder, chosen});
}

void VXImportManager::enqueue(std::deque<Request> &queue, const Request &request)
{
    constexpr double tick = 0.2;
    queue.push_back(request);
    if (!m_timer)
        m_timer = RunLoop::every(tick, this, [this] { doPeridicalTasks(); });
}

// A request stays in its queue while it is dealt with, which can take a question or two.
void VXImportManager::doPeridicalTasks()
{
    const VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database || !database->doneLoading()) // a catalogue of the same volume may be still to come
        return;
    if (!m_forCataloging.empty()) {
        doCatalog(m_forCataloging.front().path, m_forCataloging.front().folder)
            .ignore("it tells people itself");
        m_forCataloging.pop_front();
    }
    if (!m_forImporting.empty()) {
        import(m_forImporting.front());
        m_forImporting.pop_front();
    }
    if (isIdle())
        delete std::exchange(m_timer, nullptr);
}

void VXImportManager::import(const Request &request)
{
    const auto isSettledBy = [&](VextalImporterProtocol &importer, bool ignoreInvisibles) {
        if (importer.canIgnoreInvisibleItems())
            importer.setIgnoreInvisibles(ignoreInvisibles);
        ImportProgress progress;
        return importer.importFile(request.path, request.folder, progress) == 0 || progress.wasStopped();
    };
    const auto takesIt = [&](const auto &importer) {
        return importer->canImportFile(request.path) && isSettledBy(*importer, false);
    };
    const bool isSettled = request.importer
        ? isSettledBy(*request.importer, Prefs::importIgnoresInvisibles.get())
        : std::any_of(m_importers.begin(), m_importers.end(), takesIt);
    if (!isSettled)
        displayMessage(Text::ImportFormatUnknown(QFileInfo(request.path).fileName()));
}
