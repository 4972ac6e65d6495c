#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <gtest/gtest.h>

// A folder includes what stands below it, never what stands above or beside it. Linking alone does not
// catch a wrong include, so every one is held against the table of docs/architecture.md here.
static const QHash<QString, int> floorOf = {
    {"platform", 0},
    {"core", 1},
    {"catalog", 2},
    {"metadata", 3},
    {"cataloging", 4},
    {"search", 5},
    {"controls", 6},
    {"editing", 7},
    {"organize", 7},
    {"importers", 7},
    {"export", 7},
    {"mediatools", 7},
    {"online", 7},
    {"browser", 8},
    {"inspector", 8},
    {"app", 9},
    {"helper", 9},
    {"quickfind", 9},
    {"tagger", 9},
    {"docktile", 9},
};
static constexpr int controlsFloor = 6;

static QString wrongInclude(const QString &from, const QString &to, bool isWindow)
{
    if (from == to || !floorOf.contains(to))
        return {};
    if (to == "controls" && floorOf[from] < controlsFloor && isWindow)
        return {}; // a window that belongs to an engine
    if (from == "browser" && to == "inspector")
        return {}; // the main window holds the inspector
    if (floorOf[to] >= floorOf[from])
        return from + " includes " + to;
    return {};
}

TEST(House, FoldersIncludeOnlyWhatStandsBelow)
{
    const QString root = sourceFolder() + "/src";
    static const QRegularExpression include("^\\s*#include \"([a-z]+)/", QRegularExpression::MultilineOption);
    int files = 0;
    QDirIterator walk(root, {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        QFile file(walk.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        const QString path = file.fileName().mid(root.size() + 1);
        const QString folder = path.section('/', 0, 0);
        ASSERT_TRUE(floorOf.contains(folder)) << qPrintable(folder) << " has no place in the house";
        const QString text = file.readAll();
        for (const auto &match : include.globalMatch(text)) {
            const QString wrong = wrongInclude(folder, match.captured(1), path.contains("/windows/"));
            EXPECT_TRUE(wrong.isEmpty()) << qPrintable(path) << ": " << qPrintable(wrong);
        }
        if (floorOf[folder] < controlsFloor && !path.contains("/windows/")) {
            static const QRegularExpression widget(
                "#include <Q(Widget|Dialog|Menu|Label|Application|PushButton)>");
            EXPECT_FALSE(text.contains(widget)) << qPrintable(path) << ": an engine includes no widget";
        }
        ++files;
    }
    EXPECT_GT(files, 20);
}
