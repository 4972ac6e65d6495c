/*
 * Checks the reading and writing of keyed archives, whose values sit in one flat list and refer to
 * each other by index. The round trip and the damage test start from bytes that the writer made.
 * The other tests build the property list by hand with the helpers below, because they need shapes
 * that the writer's own output would not cover. Refusal shows as an invalid QVariant when reading
 * and as empty bytes when writing.
 */
#include "core/formats/keyedarchive.h"

#include "core/formats/propertylist.h"
#include "core/values/dates.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

static QVariantMap packetOfEveryKind()
{
    return {{"name", QString::fromUtf8("Übersee 😀")}, {"fileSize", qint64(1) << 40}, {"real", -1.5},
        {"folder", true}, {"modDate", civilDateTime(2020, 7, 1, 12, 30, 15)},
        {"content", QByteArray("\0\1\xFF", 3)},
        {"catList", QVariantList{QVariantMap{{"name", "a"}}, QVariantMap{{"name", "a"}}, QVariantList()}}};
}

static QVariantMap uid(qint64 number)
{
    // A reference is a map with this single key; its number is an index into "$objects".
    return {{"CF$UID", number}};
}

static QByteArray archiveOf(const QVariantList &objects)
{
    // The root is object 1, so callers put "$null" at index 0 and the outermost value right after
    // it.
    return writePropertyList(QVariantMap{{"$archiver", "NSKeyedArchiver"}, {"$version", 100000},
                                 {"$top", QVariantMap{{"root", uid(1)}}}, {"$objects", objects}},
        true);
}

static QVariantMap classNamed(const QString &name)
{
    return {{"$classname", name}, {"$classes", QStringList{name, "NSObject"}}};
}

TEST(KeyedArchive, EveryKindOfValueCanBeReadBack)
{
    const QByteArray bytes = writeKeyedArchive(packetOfEveryKind());
    EXPECT_EQ(readKeyedArchive(bytes), packetOfEveryKind());
    // An invalid QVariant inside a list cannot be archived, and then nothing at all is written.
    EXPECT_TRUE(writeKeyedArchive(QVariantList{QVariant()}).isEmpty());
}

TEST(KeyedArchive, ReadsTextsAndDataThatOtherProgramsWriteAsObjects)
{
    // The indices count from "$null" as 0: the array is 1 with its class at 2, the text is 3 with
    // class 4, the data is 5 with class 7, and 6 is a bare number without a class.
    EXPECT_EQ(
        readKeyedArchive(archiveOf(
            {"$null", QVariantMap{{"$class", uid(2)}, {"NS.objects", QVariantList{uid(3), uid(5), uid(6)}}},
                classNamed("NSMutableArray"), QVariantMap{{"$class", uid(4)}, {"NS.string", "a"}},
                classNamed("NSMutableString"), QVariantMap{{"$class", uid(7)}, {"NS.data", QByteArray("b")}},
                qint64(-3), classNamed("NSMutableData")})),
        QVariantList({"a", QByteArray("b"), qint64(-3)}));
}

TEST(KeyedArchive, MaliciousOnesAreRefused)
{
    const auto array = [](qint64 ofClass, const QVariantList &objects) {
        return QVariantMap{{"$class", uid(ofClass)}, {"NS.objects", objects}};
    };
    QVariantList doubling{"$null"};
    // Objects 1 to 59 each hold the next one twice, object 60 is "a" and 61 is the class. The few
    // bytes would unfold into 2^59 texts, so the reader has to limit the result and not just the
    // input.
    for (qint64 i = 1; i < 60; ++i)
        doubling.append(array(61, {uid(i + 1), uid(i + 1)}));
    doubling << "a" << classNamed("NSArray");
    const struct {
        const char *fault;
        QByteArray archive;
    } cases[] = {
        {"contains itself", archiveOf({"$null", array(2, {uid(1)}), classNamed("NSArray")})},
        {"grows without end", archiveOf(doubling)},
        {"another class", archiveOf({"$null", array(2, {}), classNamed("NSTask")})},
        {"no such object", archiveOf({"$null", array(2, {uid(9)}), classNamed("NSArray")})},
        {"no reference", archiveOf({"$null", array(2, {"a"}), classNamed("NSArray")})},
        {"no archive", writePropertyList(QVariantMap{{"a", 1}}, true)},
        {"no bytes", {}},
    };
    for (const auto &c : cases)
        EXPECT_FALSE(readKeyedArchive(c.archive).isValid()) << c.fault;
}

TEST(KeyedArchive, SurvivesDamagedBytes)
{
    const QByteArray archive = writeKeyedArchive(packetOfEveryKind());
    // The result is ignored since damaged bytes may still be readable; the test fails only if
    // reading crashes or misbehaves.
    for (Fuzzer fuzzer; fuzzer.goesOn();)
        readKeyedArchive(fuzzer.damaged(archive));
}
