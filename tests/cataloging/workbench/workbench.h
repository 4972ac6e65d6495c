#pragma once

#include "catalog/fixtures/testdatabase.h"
#include "cataloging/cataloging.h"
#include "core/feedback/alerts.h"
#include "platform/filelayer.h"
#include "support/alertanswers.h"
#include "support/volumetable.h"

#include <atomic>
#include <gtest/gtest.h>
#include <mutex>

// An open, empty database and a mounted volume "Disk" to catalogue.
class Workbench : private platform::FileLayer {
public:
    Workbench();
    ~Workbench() override;

    QString path(const QString &inside = {}) const; // on the volume
    void mount(const QByteArray &moreFacts = {}) const; // members of the volume table, each after a comma
    // Folders are made when missing, and a name that ends with "/" is one. All files are from one day.
    void write(const QString &inside, const QByteArray &content = "x") const;
    void writePhoto(const QString &inside, int width = 64) const;
    void move(const QString &from, const QString &to) const;
    void setModified(const QString &inside, qint64 unixTime) const;
    void prefer(const QString &key, const QVariant &value); // until the end of the test

    catSettingsBlock request(const QString &inside = {}) const; // unattended; a second catalogue is allowed
    CatalogingOutcome run(catSettingsBlock request);
    CatalogRef catalog(const catSettingsBlock &request); // of a run that must succeed
    CatalogRef catalog() { return catalog(request()); }
    CatalogingOutcome update(const CatalogRef &catalog, bool unattended = true);
    CatalogingOutcome waitForEnd(); // of the next run

    // Called on the run's threads, one at a time, before a folder is read. Answers the error it gets, or 0.
    void beforeFolder(std::function<int(const QString &inside)> hook);

    VolumeTable volumes;
    TestDatabase database;
    QList<Alert> alerts;
    int answer = 1001; // to every alert
    std::atomic<bool> isFull = false; // nothing can be written but the settings
    std::atomic<int> roomlessWrites = 0; // so many of the next writes of a run's threads find the disk full

private:
    int open(const char *path, int flags, mode_t mode) override;
    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override;

    std::optional<Installed<AlertAnswers>> m_answers;
    QObject m_observer;
    QList<CatalogingOutcome> m_outcomes;
    QStringList m_preferences;
    std::mutex m_hookMutex;
    std::function<int(const QString &)> m_hook;
};

// The paths of all items in the order of their IDs; those of folders end with "/".
QStringList pathsOf(const CatalogRef &catalog);
ItemRecord recordAt(const CatalogRef &catalog, const QString &path); // all 0 when there is none
QByteArray fieldAt(const CatalogRef &catalog, const QString &path, quint32 field);
QByteArray thumbnailAt(const CatalogRef &catalog, const QString &path);
quint32 labelAt(const CatalogRef &catalog, const QString &path);
void annotate(const CatalogRef &catalog, const QString &path, int label); // and a comment that goes with it
int annotation(const CatalogRef &catalog, const QString &path); // that label; -1: the comment is another
// The names of the files that an update opens, in whatever process.
QStringList openedByUpdate(Workbench &bench, const CatalogRef &catalog);
void cancelEverything(); // as people do with the buttons

inline void PrintTo(const QString &text, std::ostream *stream)
{
    *stream << '"' << text.toStdString() << '"';
}
