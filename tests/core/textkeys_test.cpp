/*
 * Goes through the .texts files of the source folder and looks up what they define with the
 * functions the program uses. textFiles() supplies the contents, and regular expressions pick out
 * the lines with a constant or a run of numbers. Further tests check the constants themselves:
 * lists, formats with values, and the endings a TextID can add.
 */
#include "core/text/common.texts.h"
#include "core/text/texts.h"
#include "core/values/values.texts.h"

#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

// The compiler checks that a text has a constant. These tests check that the build and the running program
// read the text files the same way.
namespace {

// The contents of all text files by their paths below src/.
QMap<QString, QString> textFiles()
{
    const QString root = sourceFolder() + "/src";
    QMap<QString, QString> files;
    QDirIterator walk(root, {"*.texts"}, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        QFile file(walk.next());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        // The length of the root plus one for the slash is cut off, because keys start with the
        // path below src.
        files.insert(file.fileName().mid(root.size() + 1), file.readAll());
    }
    return files;
}

}

TEST(TextKeys, EveryTextUsedInCodeExists)
{
    // Captures the table, the number and the name of the constant. Both numbers may be absent, and
    // a number without a table gives an empty first capture, which toUInt() turns into table 0.
    static const QRegularExpression named(
        R"(^(?:(?:(\d+):)?(\d+) +)?([A-Z]\w*) +")", QRegularExpression::MultilineOption);
    int checked = 0;
    const QMap<QString, QString> files = textFiles();
    for (const auto &[path, content] : files.asKeyValueRange()) {
        for (const auto &line : named.globalMatch(content)) {
            // TextID gets a pointer into this string, so it needs a name of its own and must not
            // be a temporary.
            const std::u16string key = (path + ':' + line.captured(3)).toStdU16String();
            const QString words = TextID(key.c_str()).words();
            // A text that isn't found comes back as its key, so getting the key means that it is
            // missing.
            EXPECT_NE(words.toStdU16String(), key) << qPrintable(line.captured());
            if (line.hasCaptured(2)) {
                EXPECT_EQ(StringFromTable(line.captured(1).toUInt(), line.captured(2).toUInt()), words);
            }
            ++checked;
        }
    }
    // Without this the test would also pass if the folder or the expression matched nothing.
    EXPECT_GT(checked, 400);
}

TEST(TextKeys, RunsHaveNoGaps)
{
    static const QRegularExpression run(R"(^(\d+):(\d+)-(\d+) )", QRegularExpression::MultilineOption);
    for (const auto &line : run.globalMatch(textFiles().values().join('\n'))) {
        // The last number belongs to the run, so 3-5 checks 3, 4 and 5.
        for (quint32 index = line.captured(2).toUInt(); index <= line.captured(3).toUInt(); ++index)
            EXPECT_TRUE(textExists(line.captured(1).toUInt(), index)) << qPrintable(line.captured()) << index;
    }
    EXPECT_EQ(Text::MediaNames[0], "Hard disk");
    EXPECT_EQ(Text::MediaNames[Text::MediaNames.size() - 1], "Solid-state disk");
    // An index outside the list, on either side, gives a null string and doesn't run on into
    // neighbouring numbers of the table.
    EXPECT_TRUE(Text::MediaNames[Text::MediaNames.size()].isNull());
    EXPECT_TRUE(Text::MediaNames[-1].isNull());
}

TEST(TextKeys, FormatsTakeTheRightNumberOfValues)
{
    // A wrong number of values must already stop the compiler, so these lines are checked before
    // anything runs.
    static_assert(std::is_invocable_v<decltype(Text::WithColon), QString>);
    static_assert(!std::is_invocable_v<decltype(Text::WithColon)>);
    static_assert(!std::is_invocable_v<decltype(Text::WithColon), QString, int>);
    static_assert(!std::is_invocable_v<decltype(Text::Name), QString>);
    EXPECT_EQ(Text::CoordinateInDegrees(QChar('N'), 48.0, 8.0, 1.5), "N 48°8'1.500\"");
    // Percent and at signs in a value are plain text and are not filled in again.
    EXPECT_EQ(Text::WithColon("100%@"), "100%@:");
}

TEST(TextKeys, ATextCanEndWithAColonOrDots)
{
    const TextID name = Text::Name;
    EXPECT_EQ(name(), "Name");
    EXPECT_EQ(name.withColon(), "Name:");
    EXPECT_EQ(name.withEllipsis(), "Name...");
    EXPECT_TRUE(name && name == Text::Name && name != Text::Size);
    EXPECT_TRUE(!TextID() && TextID()().isNull());
}
