#pragma once

#include "cataloging/catalogingtogether.h"
#include "core/base/notification.h"
#include "core/feedback/patientmessages.h"
#include "importers/importformat.h"

#include <QObject>
#include <deque>
#include <memory>

struct pmrToken;
namespace Notify {
inline constexpr Notification<pmrToken> OpenInLibrary{"OFinS"}; // the library opens this catalog folder
}

// Queues everything that will become a catalog: volumes and folders, and files of other cataloging tools.
// Five times a second, the oldest one of each kind is started, as long as the database is loaded and no
// dialog is open. Messages about volumes and folders wait until all have been started. Main thread only.
// Folder IDs are those of the database; 0 is its top level.
class VXImportManager : public QObject {
public:
    static VXImportManager &singleton();
    explicit VXImportManager(std::vector<ImportFormat> formats); // in the order in which to try them

    void addPathForCataloging(const QString &path, quint32 targetFolder);

    bool canImportFile(const QString &path) const;
    // Imports the file in the chosen format, or else in the first format that fits. Without a chosen format,
    // folders and files that no format might read are ignored. Of several lists of the same medium that wait
    // together, the newest complete one is imported.
    void importFile(const QString &path, quint32 targetFolder, const ImportFormat *chosen = nullptr);

    bool isIdle() const { return m_forCataloging.empty() && m_forImporting.empty(); }
    void doPeridicalTasks(); // called by the timer

private:
    struct Request {
        QString path;
        quint32 folder = 0;
        const ImportFormat *format = nullptr;
        ListEdition edition = {};
        bool hasBegun = false;
    };

    void enqueue(std::deque<Request> &queue, const Request &request);
    ListEdition editionOf(const QString &path, const ImportFormat *chosen) const;
    void import(const Request &request);

    const std::vector<ImportFormat> m_formats;
    std::deque<Request> m_forCataloging;
    ChosenOptions m_chosenOptions; // shared by all requests that are waiting together
    std::deque<Request> m_forImporting;
    // Both exist only while requests are waiting.
    QObject *m_timer = nullptr;
    std::unique_ptr<QueueAtWork> m_queueAtWork;
    bool m_isAtWork = false;
};
