/*
 * Checks the reader for archives of objects that were stored as a sequence of typed values. The
 * archives are built by ArchiveWriter, mostly by nesting begin and end and by announcing the types
 * before the values. The reader either returns a complete archive or nothing; its objects are then
 * asked by position or by key. Besides sound archives in both byte orders, the tests use
 * truncated, very deep and randomly damaged ones.
 */
#include "core/formats/objectarchive.h"
#include "core/values/dates.h"
#include "support/archivewriter.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

// An object that contains a text, itself, a picture, null, an array and a dictionary.
static QByteArray folder(ByteReader::Order order)
{
    ArchiveWriter writer(order);
    const int root = writer.begin({"Folder", "NSObject"});
    writer.types("@");
    writer.text("M\xC3\xBCll");
    writer.types("@");
    // The folder contains itself, so following its members without a limit would never end.
    writer.refer(root);

    writer.types("@");
    writer.begin({"NSImage", "NSObject"});
    // The types announce two floats and a double in nested structures, an array of 12 bytes and a
    // single byte. The values below must match that in order and size: the text of the picture has
    // exactly 12 bytes, and the last plain call supplies the single one.
    writer.types("{_NSRect={_NSPoint=ff}d}[12c]c");
    writer.decimal(1.5f);
    writer.integer(2);
    writer.decimal(3.5);
    writer.plain("\x86\x84 a picture");
    writer.plain("\x86");
    writer.types("[3s]");
    // Neither -300 nor 300 fits in one byte, so sign and byte order both matter.
    for (const int number : {-300, 0, 300})
        writer.integer(number);
    writer.end();

    writer.types("@@");
    writer.nil();
    writer.beginArray(2);
    writer.types("@");
    writer.number('Q', 200);
    writer.types("@");
    // Too large for a signed 32-bit number, so it must not come back negative.
    writer.number('Q', 3'000'000'000);
    writer.end();

    writer.types("@");
    writer.beginDictionary(1);
    writer.types("@");
    writer.text("when");
    writer.types("@");
    writer.date(86'400.5);
    writer.end();
    writer.end();
    return writer.result();
}

TEST(ObjectArchive, ReturnsTheValuesOfEachObject)
{
    for (const ByteReader::Order order : {ByteReader::LittleEndian, ByteReader::BigEndian}) {
        const QByteArray bytes = folder(order);
        const auto archive = ObjectArchive::read(bytes);
        ASSERT_TRUE(archive);
        const ArchivedObject root = archive->root();
        EXPECT_EQ(root.className(), "Folder");
        EXPECT_EQ(root.member(0).text(), "Müll");
        // The object that contains itself is found again under the same number and not as a copy.
        EXPECT_EQ(root.member(1).number(), root.number());
        EXPECT_EQ(root.member(2).className(), "NSImage");
        // A stored null keeps its place among the members. Position 6 below lies past the end and
        // gives null too.
        EXPECT_TRUE(root.member(3).isNull());
        EXPECT_EQ(root.member(4).count(), 2u);
        EXPECT_EQ(root.member(4).at(0).integer(), 200u);
        EXPECT_EQ(root.member(4).at(1).integer(), 3'000'000'000u);
        // Dates count seconds from the start of 2001, which is 978,307,200 in Unix time; the half
        // second is dropped.
        EXPECT_EQ(root.member(5).value("when").date(), civilFromUnixTime(978'307'200 + 86'400));
        EXPECT_TRUE(root.member(5).value("where").isNull());
        EXPECT_TRUE(root.member(6).isNull());
    }
}

TEST(ObjectArchive, IsReadCompletelyOrNotAtAll)
{
    const QByteArray bytes = folder(ByteReader::LittleEndian);
    // Every shorter beginning of the archive must be refused, down to no bytes at all.
    for (qsizetype length = 0; length < bytes.size(); ++length)
        EXPECT_FALSE(ObjectArchive::read(bytes.first(length))) << length;
}

TEST(ObjectArchive, ManyEmptyListsTakeNoMemory)
{
    ArchiveWriter writer;
    writer.begin({"Box", "NSObject"});
    // Makes 60,000 lists without elements from few bytes. They do not count as members, so the
    // text after them is member 0.
    for (int i = 0; i < 1000; ++i) // each one after the first takes a single byte
        writer.types(QByteArray("[0c]").repeated(60));
    writer.types("@");
    writer.text("inside");
    writer.end();
    const auto archive = ObjectArchive::read(writer.result());
    ASSERT_TRUE(archive);
    EXPECT_EQ(archive->root().member(0).text(), "inside");
}

TEST(ObjectArchive, ObjectsCanBeNestedToAnyDepth)
{
    // A reader that called itself for each level could run out of stack here.
    constexpr int depth = 100'000;
    ArchiveWriter writer;
    for (int i = 0; i < depth; ++i) {
        writer.begin({"Box", "NSObject"});
        writer.types("@");
    }
    writer.text("inside");
    for (int i = 0; i < depth; ++i)
        writer.end();
    const QByteArray bytes = writer.result();
    const auto archive = ObjectArchive::read(bytes);
    ASSERT_TRUE(archive);
    ArchivedObject object = archive->root();
    for (int i = 0; i < depth; ++i)
        object = object.member(0);
    EXPECT_EQ(object.text(), "inside");
}

static void askAll(const ArchivedObject &object)
{
    // Asks for kinds that the object may not have. The answers do not matter, only that asking is
    // possible for whatever the damaged bytes produced.
    object.text();
    object.integer();
    object.date();
    object.value("when");
    EXPECT_LE(object.className().size(), 1000);
}

TEST(ObjectArchive, SurvivesDamagedBytes)
{
    const QByteArray sound[] = {folder(ByteReader::LittleEndian), folder(ByteReader::BigEndian)};
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto archive = ObjectArchive::read(fuzzer.damaged(sound[fuzzer.upTo(2)]));
        if (!archive)
            continue;
        askAll(archive->root());
        for (size_t i = 0; i < 8; ++i) {
            // The damaged root may have fewer than 8 members, so positions past the end are asked
            // for as well.
            askAll(archive->root().member(i));
            askAll(archive->root().member(i).at(0));
        }
    }
}
