#include "core/text/texts.h"

#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QHash>
#include <QRegularExpression>
#include <gtest/gtest.h>

// Every text that the code asks for must stand in the table, or people read "STR#1100:12". The calls are
// found in the sources; a table or an index may be a number or a constant of the same file. Keys that
// stand in tables are found when they are shown (tests/app/showntexts_test.cpp).
namespace {

struct Source {
    QString name, code;
    QHash<QString, quint32> constants;
};

Source readSource(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << qPrintable(path);
    Source source{path, file.readAll(), {}};
    static const QRegularExpression constant("\\b(\\w+) = (\\d+)\\b");
    for (const auto &match : constant.globalMatch(source.code))
        source.constants.insert(match.captured(1), match.captured(2).toUInt());
    return source;
}

// Each number that an argument can be: "on ? 12 : 13" is two of them. Computed ones are passed over.
QList<quint32> values(const Source &source, const QString &argument)
{
    static const QRegularExpression plain("^(?:[^?]+\\? *)?(\\w+)(?: *: *(\\w+))?$");
    const auto match = plain.match(argument.trimmed());
    QList<quint32> found;
    for (const QString &word : {match.captured(1), match.captured(2)}) {
        bool isNumber = false;
        const quint32 number = word.toUInt(&isNumber);
        if (isNumber || source.constants.contains(word))
            found.append(isNumber ? number : source.constants[word]);
    }
    return found;
}

int checkCalls(const Source &source)
{
    static const QRegularExpression call(
        "\\b(?:StringFromTable(?:WithColon|WithEllipsis)?|PMRStringGetFromTable)\\(([^(),]+),([^(),]+)\\)");
    int checked = 0;
    for (const auto &match : call.globalMatch(source.code)) {
        for (const quint32 table : values(source, match.captured(1))) {
            for (const quint32 index : values(source, match.captured(2))) {
                EXPECT_TRUE(textExists(table, index))
                    << table << ':' << index << " is missing, asked for in " << qPrintable(source.name);
                ++checked;
            }
        }
    }
    return checked;
}

// Functions that know their table and take the index as their first argument.
int checkIndexes(const Source &source)
{
    QList<std::pair<QString, quint32>> functions = {{"dialogText", 1100}, {"uGetUnicodeString", 0},
        {"XMPStringFromTable", 1100}, {"XMPContactStringFromTable", 1100}, {"noteHandler", 1004},
        {"errorHandler", 1000}, {"ioError", 1005}, {"ioErrorNameRef", 1005}};
    static const QRegularExpression shortHand(
        R"(QString (\w+)\(\w+ (\w+)\)\s*\{\s*return \w+FromTable\((\w+), \2\);)");
    for (const auto &match : shortHand.globalMatch(source.code)) {
        for (const quint32 table : values(source, match.captured(3)))
            functions.append({match.captured(1), table});
    }
    int checked = 0;
    for (const auto &[function, table] : functions) {
        const QRegularExpression call("(?<![\\w.>])" + function + "\\(([^(),]+)[,)]");
        for (const auto &match : call.globalMatch(source.code)) {
            for (const quint32 index : values(source, match.captured(1))) {
                EXPECT_TRUE(textExists(table, index))
                    << table << ':' << index << " is missing, asked for in " << qPrintable(source.name);
                ++checked;
            }
        }
    }
    return checked;
}

// Of "{a, f(b, c)}", from behind its brace: 2.
int valuesInList(QStringView list)
{
    int count = 1, depth = 0;
    for (qsizetype at = 0; at < list.size() && depth >= 0; ++at) {
        depth += int(QStringView(u"({[").contains(list[at])) - int(QStringView(u")}]").contains(list[at]));
        count += depth == 0 && list[at] == ',';
    }
    return count;
}

// A text has a placeholder for each value that it is given.
int checkFormats(const Source &source)
{
    static const QRegularExpression call(R"(formatText\(\s*\w+FromTable\(([^(),]+),([^(),]+)\),\s*\{)");
    int checked = 0;
    for (const auto &match : call.globalMatch(source.code)) {
        const int given = valuesInList(QStringView(source.code).sliced(match.capturedEnd()));
        for (const quint32 table : values(source, match.captured(1))) {
            for (const quint32 index : values(source, match.captured(2))) {
                EXPECT_EQ(StringFromTable(table, index).remove("%%").count('%'), given)
                    << table << ':' << index << " in " << qPrintable(source.name);
                ++checked;
            }
        }
    }
    return checked;
}

// Layout tokens. "##12" means the general texts in windows and toolbars, the menu texts in menus and
// the tab texts on tabs.
int checkTokens(const Source &source)
{
    static const QHash<QString, QList<quint32>> tables = {{"##", {1100, 1011, 1008}}, {"!!", {1100}},
        {"!#", {1105}}, {"+#", {1001}}, {"++", {1011}}, {"#XMP#", {1100}}, {"#XMP-Contact#", {1100}}};
    static const QRegularExpression token(
        "\"(##|!!|!#|\\+#|\\+\\+|#XMP#|#XMP-Contact#)(\\d+)(?:\\.\\.\\.|:)?\"");
    int checked = 0;
    for (const auto &match : token.globalMatch(source.code)) {
        const quint32 index = match.captured(2).toUInt();
        const QList<quint32> possible = tables[match.captured(1)];
        EXPECT_TRUE(
            std::any_of(possible.begin(), possible.end(), [&](quint32 t) { return textExists(t, index); }))
            << qPrintable(match.captured()) << " has no text, in " << qPrintable(source.name);
        ++checked;
    }
    return checked;
}

int checkAll(int (*check)(const Source &))
{
    int checked = 0;
    QDirIterator walk(sourceFolder() + "/src", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext())
        checked += check(readSource(walk.next()));
    return checked;
}

}

TEST(TextKeys, EveryTextThatCodeAsksForExists)
{
    EXPECT_GT(checkAll(checkCalls), 150);
    EXPECT_GT(checkAll(checkIndexes), 30);
    checkAll(checkTokens);
}

TEST(TextKeys, FormatsTakeWhatTheyAreGiven)
{
    EXPECT_GT(checkAll(checkFormats), 20);
}
