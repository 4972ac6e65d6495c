#pragma once

#include "importers/importer.h"

#include <QObject>
#include <deque>
#include <memory>
#include <vector>

// Everything from outside that is to become a catalogue waits here: volumes and folders, and the files of
// other cataloguing tools. Five times a second the oldest of each kind is started, while the database is
// loaded and no dialog is open. Main thread. A folder ID is one of the database; 0 is its top.
class VXImportManager : public QObject {
public:
    using Importers = std::vector<std::unique_ptr<VextalImporterProtocol>>;

    static VXImportManager &singleton();
    explicit VXImportManager(Importers importers); // in the order in which they are tried

    void addPathForCataloging(const QString &path, quint32 targetFolder);

    bool canImportFile(const QString &path) const;
    // With the first importer that knows it, unless people chose one. A folder, and a file that none would
    // try, is not taken.
    void importFile(const QString &path, quint32 targetFolder, VextalImporterProtocol *chosen = nullptr);

    bool isIdle() const { return m_forCataloging.empty() && m_forImporting.empty(); }
    void doPeridicalTasks(); // what the timer does

private:
    struct Request {
        QString path;
        quint32 folder = 0;
        VextalImporterProtocol *importer = nullptr;
    };

    void enqueue(std::deque<Request> &queue, const Request &request);
    void import(const Request &request);

    const Importers m_importers;
    std::deque<Request> m_forCataloging;
    std::deque<Request> m_forImporting;
    QObject *m_timer = nullptr; // while something waits
};
