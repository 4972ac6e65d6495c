/*
 * Enforces ways of writing code by matching patterns against the map from sourceTexts(). A pattern
 * that finds nothing could simply be wrong, so the tests require a hit in a known file or sample
 * first, or enough hits at the end. Apart from that, a match in the wrong place is a failure whose
 * message holds the path.
 */
#include "core/preferences/pref.h"
#include "house/sourcetexts.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

TEST(House, PreferencesAreReachedThroughTheirPref)
{
    static const QRegularExpression byKey(
        R"(\b(pref[GS]et(Number|UInt64|Double|BOOL|Color)|getStringForKey\w*|copyArrayForKey|dictForKey)"
        R"(|hasValueForKey|UserDefaults)\b|(PrefsManager::singleton\(\)|\bpreferences)\s*\.set(String|Value)\()");
    const QMap<QString, QString> texts = sourceTexts();
    ASSERT_TRUE(texts.value("core/preferences/pref.cpp").contains(byKey));
    for (const auto &[path, text] : texts.asKeyValueRange()) {
        if (!path.startsWith("core/preferences/")) {
            // captured() is empty without a match, so comparing it with "" makes a failure print
            // the first offending text.
            EXPECT_EQ(byKey.match(text).captured().toStdString(), "") << qPrintable(path);
        }
    }
}

TEST(House, APreferenceAndItsDefaultAreDeclaredOnce)
{
    // Captures the key: shown{"ShowIcons", true} behind the Pref type gives ShowIcons.
    static const QRegularExpression declaration(R"re(\bPref<[\w:]+>(?:\s+\w+)?[{(]\s*"([^"]+)"\s*[,})])re");
    // Lines that are comments are removed first, so an example in one does not count as a
    // declaration.
    static const QRegularExpression comment("^\\s*//.*$", QRegularExpression::MultilineOption);
    const QMap<QString, QString> texts = sourceTexts();
    const QString waiting = texts.value("core/preferences/preferencedefaults.cpp");
    // An empty text would contain no key and let a second default pass.
    ASSERT_FALSE(waiting.isEmpty());
    QHash<QString, QString> owners;
    for (const auto &[path, text] : texts.asKeyValueRange()) {
        for (const auto &match : declaration.globalMatch(QString(text).remove(comment))) {
            const QString key = match.captured(1);
            SCOPED_TRACE(qPrintable(key + " in " + path));
            EXPECT_FALSE(owners.contains(key)) << "is also declared in " << qPrintable(owners.value(key));
            // The quotes belong to the search, or else the key Size would be found in "FontSize".
            EXPECT_FALSE(waiting.contains('"' + key + '"'))
                << "has a second default in preferencedefaults.cpp";
            owners.insert(key, path);
        }
    }
    EXPECT_GT(owners.size(), 100);
}

// Otherwise, files are replaced without a question on some desktops.
TEST(House, PeopleChooseWhereToSaveInOneDialog)
{
    static const QRegularExpression ownDialog(R"(\b(AcceptSave|setDefaultSuffix\(\w|getSaveFile\w+)\b)");
    const QMap<QString, QString> texts = sourceTexts();
    ASSERT_TRUE(texts.value("controls/dialogs/savedialog.cpp").contains(ownDialog));
    for (const auto &[path, text] : texts.asKeyValueRange()) {
        if (path != "controls/dialogs/savedialog.cpp") {
            EXPECT_EQ(ownDialog.match(text).captured().toStdString(), "") << qPrintable(path);
        }
    }
}

TEST(House, FloorsCallHigherOnesOnlyThroughHooks)
{
    // Matches only at the start of a line, so indented members and local variables pass. The
    // second form is a function such as FileHooks &hooks().
    static const QRegularExpression drawer(R"(^(static |inline )?std::function<[^;{]*> \w+( = [^;]*)?;)"
                                           R"(|^\w+(Services|Hooks|Neighbours) &\w+\(\))",
        QRegularExpression::MultilineOption);
    ASSERT_TRUE(QString("static std::function<bool(int)> test;").contains(drawer));
    const QMap<QString, QString> texts = sourceTexts();
    for (const auto &[path, text] : texts.asKeyValueRange())
        EXPECT_EQ(drawer.match(text).captured().toStdString(), "") << qPrintable(path) << ": make it a Hook";
}
