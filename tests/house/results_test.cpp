/*
 * Searches the headers below src/ for functions that change something but return a plain int, and
 * fails with the list of them.
 */
#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

// A match is reported behind the bare file name, without its folder, which the exceptions below
// compare with.
static QStringList matchesInSources(const QStringList &files, const QRegularExpression &pattern)
{
    QStringList found;
    for (QDirIterator walk(sourceFolder() + "/src", files, QDir::Files, QDirIterator::Subdirectories);
         walk.hasNext();) {
        QFile file(walk.next());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        for (const QRegularExpressionMatch &match : pattern.globalMatch(QString::fromUtf8(file.readAll())))
            found << walk.fileName() + ": " + match.captured().trimmed();
    }
    return found;
}

// The compiler refuses a dropped Result, but not a dropped int.
TEST(House, FunctionsThatSaveMoveOrChangeReturnAResult)
{
    // After the verb must come a capital or the bracket: int dbSetName( and int save( match, int
    // saved( does not.
    const QRegularExpression bareInt(
        "^ *(static |virtual )?int "
        "((db|ls|fe)\\w*(Set|Save|Write|Store|Change|Replace|Move|Rename|Delete|Kill|Create)|"
        "save|move|rename|trash)([A-Z]\\w*)?\\(",
        QRegularExpression::MultilineOption);
    QStringList found = matchesInSources({"*.h"}, bareInt);
    found.removeIf([](const QString &line) {
        // System calls, and stores in memory, which fail only if memory runs out.
        return line.startsWith("filelayer.h") || line.startsWith("stringfields.h")
            || line.startsWith("blocks.h");
    });
    EXPECT_EQ(found.join('\n').toStdString(), "");
}
