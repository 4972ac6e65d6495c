#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/token.h"
#include "core/base/notification.h"

#include <QObject>
#include <QSet>

struct FileCheck;

namespace Notify {
inline constexpr Notification<pmrToken> NewFileCheckResult{"FCNwRslt"}; // a file that has failed
inline constexpr Notification<> FileCheckResultsDropped{"FCClrd"}; // the list is another one
}

// Verifies files behind the panel, tells people how it ended, and keeps those that failed until the next
// check. They are the children of results(); after NewFileCheckResult, appendNewSubNodes() takes in the new
// ones. Main thread.
class VXFileCheckResultManager {
public:
    static VXFileCheckResultManager &singleton();

    // Folders and catalogues among the items stand for all that lies in them. Of one file alone, people are
    // told in an alert, and the list stays empty.
    void runFileCheckVerificationForFiles(const ItemList &items);
    void runFileCheckVerificationForCatalog(const ItemRef &catalog);

    const ItemList &items() const { return m_resultItems; }
    quint32 catID() const { return m_catID; } // of several catalogues, the first in which a file failed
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
    QSet<quint32> m_unchangedCatalogs; // of those that the last check was to read
    QObject m_observer;
};
