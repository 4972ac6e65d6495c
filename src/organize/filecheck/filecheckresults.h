#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "core/base/notification.h"

#include <QObject>
#include <QSet>

struct FileCheck;

namespace Notify {
inline constexpr Notification<pmrToken> NewFileCheckResult{"FCNwRslt"}; // a file that failed the check
inline constexpr Notification<> FileCheckResultsDropped{"FCClrd"}; // the list was cleared or lost some files
}

// Verifies files while showing the progress panel, and tells people the result. Keeps the list of failed
// files until the next check. They are the children of results(). After NewFileCheckResult, call
// appendNewSubNodes() to add the new ones. Use this on the main thread.
class VXFileCheckResultManager {
public:
    static VXFileCheckResultManager &singleton();

    // For folders and catalogs, checks everything in them. For a single file, shows the result only in an
    // alert, and the list stays empty.
    void runFileCheckVerificationForFiles(const ItemList &items);
    void runFileCheckVerificationForCatalog(const ItemRef &catalog);

    const ItemList &items() const { return m_resultItems; }
    quint32 catID() const { return m_catID; } // if several were checked, the first one with a failed file
    ItemRef results() const;

private:
    struct Ending;

    VXFileCheckResultManager();

    Ending verify(const std::vector<FileCheck> &checks, bool listsFailures);
    void addResults(quint32 catalog, const std::vector<quint32> &files);
    void catalogHasChanged(quint32 catalog);
    void dropResults();

    ItemList m_resultItems;
    quint32 m_catID = 0;
    QSet<quint32> m_unchangedCatalogs; // catalogs in the last check that haven't changed since
    QObject m_observer;
};
