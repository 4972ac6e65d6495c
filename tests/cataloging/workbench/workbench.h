#pragma once

#include "catalog/fixtures/testdatabase.h"
#include "cataloging/cataloging.h"
#include "core/feedback/alerts.h"
#include "platform/files/filelayer.h"
#include "support/alertanswers.h"
#include "support/volumetable.h"

#include <atomic>
#include <gtest/gtest.h>
#include <mutex>

// An open, empty database and a mounted volume "Disk" that can be cataloged.
class Workbench : private platform::FileLayer {
public:
    Workbench();
    ~Workbench() override;

    QString path(const QString &inside = {}) const; // on the volume
    void mount(const QByteArray &moreFacts = {}) const; // JSON members, each after a comma
    // Makes missing folders. A name that ends with "/" makes a folder too. All files get the same date.
    void write(const QString &inside, const QByteArray &content = "x") const;
    void writePhoto(const QString &inside, int width = 64) const;
    void move(const QString &from, const QString &to) const;
    // Afterward, nothing but names tells the files apart, as if they had been restored from a backup.
    void writeAlike(const QStringList &files) const;
    void setModified(const QString &inside, qint64 unixTime) const;
    void prefer(const QString &key, const QVariant &value); // until the end of the test

    catSettingsBlock request(const QString &inside = {}) const; // unattended; allows a second catalog
    CatalogingOutcome run(catSettingsBlock request);
    CatalogRef catalog(const catSettingsBlock &request); // the run must succeed
    CatalogRef catalog() { return catalog(request()); }
    CatalogingOutcome update(const CatalogRef &catalog, bool unattended = true);
    CatalogingOutcome waitForEnd(); // returns the outcome of the next run

    // The hook is called before each folder is read, on the run's threads but never twice at once. It returns
    // an error for that folder or 0.
    void beforeFolder(std::function<int(const QString &inside)> hook);

    VolumeTable volumes;
    TestDatabase database;
    QList<Alert> alerts;
    int answer = 1001; // the answer to every alert
    std::atomic<bool> isFull = false; // only the settings can be written
    std::atomic<int> photoError = 0; // of all attempts to open a photo on the volume, except by Glintwick
    std::atomic<int> roomlessWrites = 0; // this many of the run's next writes fail because the disk is full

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

// The paths of all items in the order of their IDs. Folders end with "/".
QStringList pathsOf(const CatalogRef &catalog);
ItemRecord recordAt(const CatalogRef &catalog, const QString &path); // all 0 if there is none
QByteArray fieldAt(const CatalogRef &catalog, const QString &path, quint32 field);
QByteArray thumbnailAt(const CatalogRef &catalog, const QString &path);
quint32 labelAt(const CatalogRef &catalog, const QString &path);
void annotate(const CatalogRef &catalog, const QString &path, int label); // also sets a matching comment
void setUpdated(const CatalogRef &catalog, int seconds); // the date of its last update, from now
int annotation(const CatalogRef &catalog, const QString &path); // the label; -1 if the comment is different
// The names of the files that an update opens, in this process or another.
QStringList openedByUpdate(Workbench &bench, const CatalogRef &catalog);
void cancelEverything(); // as if people clicked every Stop button

inline void PrintTo(const QString &text, std::ostream *stream)
{
    *stream << '"' << text.toStdString() << '"';
}
