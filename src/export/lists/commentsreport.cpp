/*
 * Gathers the comments in the order in which they are first found, with a set to recognize
 * repeated ones.
 */
#include "export/lists/commentsreport.h"

#include "catalog/items/realitem.h"

#include <QSet>

QString uniqueCommentsOfItemsInFolder(const VextalItem &folder)
{
    const ManyItemReads reads;
    const RealItem real(folder);
    std::vector<quint32> items;
    dbGetAllCatItemsInFolderAndSubFolders(real.catID, real.catItemID, &items, false);
    QStringList comments;
    QSet<QString> known;
    for (const quint32 item : items) {
        const QString comment = dbGetCatItemString(real.catID, item, ItemString::Comment);
        // Comments "A", "", "B" and "A" become the two lines "A" and "B".
        if (comment.isEmpty() || known.contains(comment))
            continue;
        known.insert(comment);
        comments << comment;
    }
    return comments.isEmpty() ? QString() : comments.join('\n');
}
