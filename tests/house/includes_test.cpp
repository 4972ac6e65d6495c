#include "house/sourcetexts.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <gtest/gtest.h>

// A folder may include what is below it, never what is above or beside it. The linker doesn't notice a wrong
// include, so this test compares all of them with the table in docs/architecture.md.
static const QHash<QString, int> floorOf = {
    {"platform", 0},
    {"core", 1},
    {"vision", 2},
    {"catalog", 3},
    {"metadata", 4},
    {"typing", 5},
    {"cataloging", 6},
    {"search", 7},
    {"controls", 8},
    {"editing", 9},
    {"organize", 9},
    {"importers", 9},
    {"export", 9},
    {"mediatools", 9},
    {"online", 9},
    {"browser", 10},
    {"inspector", 10},
    {"app", 11},
    {"helper", 11},
    {"quickfind", 11},
    {"tagger", 11},
    {"docktile", 11},
};
static constexpr int controlsFloor = 8;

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

static QStringList includesOf(const QString &text)
{
    static const QRegularExpression include("^\\s*#include \"(.+/.+)\"", QRegularExpression::MultilineOption);
    QStringList paths;
    for (const auto &match : include.globalMatch(text))
        paths << match.captured(1);
    return paths;
}

TEST(House, FoldersIncludeOnlyThoseBelowThem)
{
    const QMap<QString, QString> texts = sourceTexts();
    for (const auto &[path, text] : texts.asKeyValueRange()) {
        if (path.endsWith(".txt"))
            continue;
        const QString folder = path.section('/', 0, 0);
        ASSERT_TRUE(floorOf.contains(folder)) << qPrintable(folder) << " has no place in the house";
        for (const QString &included : includesOf(text)) {
            const QString wrong =
                wrongInclude(folder, included.section('/', 0, 0), path.contains("/windows/"));
            EXPECT_TRUE(wrong.isEmpty()) << qPrintable(path) << ": " << qPrintable(wrong);
        }
        if (floorOf[folder] < controlsFloor && !path.contains("/windows/")) {
            static const QRegularExpression widget(
                "#include <Q(Widget|Dialog|Menu|Label|Application|PushButton)>");
            EXPECT_FALSE(text.contains(widget)) << qPrintable(path) << ": an engine includes no widget";
        }
    }
    EXPECT_GT(texts.size(), 20);
}

// The folders of each library from the bottom up, as its floor() lists them: its rooms, then the folder
// itself.
static QList<QStringList> roomsOfLibraries(const QMap<QString, QString> &texts)
{
    static const QRegularExpression floor(R"(floor\((\w+)(?: FOLDER (\S+))?\s+ROOMS\s([a-z/\s]+))");
    QList<QStringList> libraries;
    for (const auto &[path, text] : texts.asKeyValueRange()) {
        for (const auto &match : floor.globalMatch(path.endsWith(".txt") ? text : QString())) {
            const QString folder = match.captured(match.hasCaptured(2) ? 2 : 1);
            QStringList rooms;
            for (const QString &room : match.captured(3).simplified().split(' '))
                rooms << folder + '/' + room;
            libraries << rooms + QStringList{folder};
        }
    }
    return libraries;
}

TEST(House, RoomsIncludeOnlyThoseBeforeThem)
{
    // One call compresses an old log. A hook only for that would be worse.
    const std::pair<QString, QString> exception = {"core/base/log.cpp", "core/formats/zipfile.h"};
    const QMap<QString, QString> texts = sourceTexts();
    const QList<QStringList> libraries = roomsOfLibraries(texts);
    ASSERT_GE(libraries.size(), 8);
    for (const QStringList &rooms : libraries) {
        const auto roomOf = [&](const QString &path) { return rooms.indexOf(path.section('/', 0, -2)); };
        for (const auto &[path, text] : texts.asKeyValueRange()) {
            for (const QString &included : roomOf(path) < 0 ? QStringList() : includesOf(text)) {
                EXPECT_TRUE(roomOf(included) <= roomOf(path) || std::pair(path, included) == exception)
                    << qPrintable(path) << " includes " << qPrintable(included);
            }
        }
    }
}
