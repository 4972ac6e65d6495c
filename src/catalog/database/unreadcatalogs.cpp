/*
 * Collects the catalogs and folders that couldn't be read, with the reasons, and shows them in a
 * single message.
 */
#include "catalog/database/unreadcatalogs.h"

#include "catalog/database/database.texts.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"

UnreadCatalogs::UnreadCatalogs(const QString &databaseFolder)
    : m_databaseFolder(databaseFolder)
{
}

void UnreadCatalogs::add(const QString &path, Result error)
{
    // With the slash, "/data/db2/a" isn't taken for a part of "/data/db".
    const QString database = m_databaseFolder + '/';
    const QString shown = path.startsWith(database) ? path.sliced(database.size()) : path; // links lead away
    const std::lock_guard lock(m_mutex);
    m_lines << withReason(shown, error);
}

void UnreadCatalogs::tell() const
{
    constexpr qsizetype mostLines = 10;
    if (m_lines.isEmpty())
        return;
    QStringList lines = m_lines;
    lines.sort();
    lines.removeDuplicates(); // a folder may have been checked twice
    // With 12 lines, 9 are shown and the tenth says that there are 3 more.
    if (lines.size() > mostLines)
        lines = lines.first(mostLines - 1) << Text::AndMoreCatalogs(lines.size() - mostLines + 1);
    displayMessageAndInformation(
        Text::CatalogsAreUnread(), Text::UnreadCatalogsAdvice(lines.join('\n'), m_databaseFolder));
}
