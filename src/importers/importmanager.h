#pragma once

#include "cataloging/catalogingtogether.h"
#include "core/base/notification.h"
#include "importers/importformat.h"

#include <QObject>
#include <deque>

struct pmrToken;
namespace Notify {
inline constexpr Notification<pmrToken> OpenInLibrary{"OFinS"}; // a catalog folder, which the library opens
}

// Everything from outside that is to become a catalogue waits here: volumes and folders, and the files of
// other cataloguing tools. Five times a second the oldest of each kind is started, while the database is
// loaded and no dialog is open. Main thread. A folder ID is one of the database; 0 is its top.
class VXImportManager : public QObject {
public:
    static VXImportManager &singleton();
    explicit VXImportManager(std::vector<ImportFormat> formats); // in the order in which they are tried

    void addPathForCataloging(const QString &path, quint32 targetFolder);

    bool canImportFile(const QString &path) const;
    // As the first format that it turns out to have, or as the one that people chose. Otherwise a folder, and
    // a file that no format would try, is not taken.
    void importFile(const QString &path, quint32 targetFolder, const ImportFormat *chosen = nullptr);

    bool isIdle() const { return m_forCataloging.empty() && m_forImporting.empty(); }
    void doPeridicalTasks(); // what the timer does

private:
    struct Request {
        QString path;
        quint32 folder = 0;
        const ImportFormat *format = nullptr;
    };

    void enqueue(std::deque<Request> &queue, const Request &request);
    void import(const Request &request);

    const std::vector<ImportFormat> m_formats;
    std::deque<Request> m_forCataloging;
    ChosenOptions m_chosenOptions; // for those that wait together
    std::deque<Request> m_forImporting;
    QObject *m_timer = nullptr; // while something waits
    bool m_isAtWork = false;
};
