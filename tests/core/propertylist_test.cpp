/*
 * Writes property lists in the XML and the binary form, reads them back, and feeds the reader
 * lists built by hand. The reader finds out the form itself and returns an invalid QVariant for a
 * list it refuses. The helpers for binary lists join the parts in file order: header, values,
 * offset table, trailer. Other lists are small but expand enormously, nest too deeply or are
 * damaged.
 */
#include "core/formats/propertylist.h"
#include "core/formats/propertylistreaders.h"
#include "core/values/dates.h"
#include "support/fuzz.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>

static QVariantMap everyKind()
{
    return {{"text", "a & <b>"}, {"accents", QString::fromUtf8("Übersee 中文 😀")}, {"empty", ""},
        {"number", qint64(300)}, {"negative", qint64(-5)}, {"large", qint64(1) << 40}, {"real", 1.5},
        {"yes", true}, {"no", false}, {"bytes", QByteArray("\0\1\xFF", 3)}, {"noBytes", QByteArray("")},
        {"date", civilDateTime(2020, 7, 1, 12, 30, 15)},
        {"list", QVariantList({"a", "a", qint64(1), QVariantList(), QVariantMap()})},
        {"long", QString(400, 'x')}};
}

TEST(PropertyList, EveryKindOfValueCanBeReadBack)
{
    for (const bool binary : {false, true}) {
        const QByteArray bytes = writePropertyList(everyKind(), binary);
        EXPECT_EQ(bytes.startsWith("bplist00"), binary);
        const QVariantMap back = readPropertyList(bytes).toMap();
        for (const auto &[key, value] : everyKind().asKeyValueRange()) {
            // The types are compared too because QVariant finds numbers of different types equal,
            // such as 1 and 1.0.
            EXPECT_EQ(back.value(key).typeId(), value.typeId()) << binary << qPrintable(key);
            EXPECT_EQ(back.value(key), value) << binary << qPrintable(key);
        }
        EXPECT_EQ(readPropertyList(writePropertyList(QStringList({"red\n6", "b"}), binary)),
            QVariantList({"red\n6", "b"}));
        // XML 1.0 can't contain U+0001 or U+FFFE, so writing it drops them, while the binary form
        // keeps them.
        EXPECT_EQ(readPropertyList(writePropertyList(QString("a\x01\uFFFEb"), binary)),
            QString(binary ? "a\x01\uFFFEb" : "ab"));
        // An invalid value has no form in a property list, so the whole output is empty rather
        // than a list with a gap.
        EXPECT_TRUE(writePropertyList(QVariantList({QVariant()}), binary).isEmpty());
    }
}

TEST(PropertyList, ReadsXmlOfOtherPrograms)
{
    // An invalid QVariant means that the whole list is refused. An unreadable date is milder: it
    // becomes an invalid QDateTime and its neighbour stays. The plist element itself may be
    // missing, and whitespace around base64 text is ignored.
    const struct {
        const char *xml;
        QVariant expected;
    } cases[] = {
        {"<?xml version=\"1.0\"?><!DOCTYPE plist PUBLIC \"-//x//\" "
         "\"http://x/p.dtd\">\n<plist><string>a</string></plist>",
            "a"},
        {"<plist><dict><key>a</key><data>\n AAEC\n </data><!-- c --></dict></plist>",
            QVariantMap({{"a", QByteArray("\0\1\2", 3)}})},
        {"<array><real>-2.5e1</real><string/></array>", QVariantList({-25.0, ""})},
        {"<array><date>2020-07-01T10:30:15Z</date><date>soon</date></array>",
            QVariantList({civilFromUnixTime(1593599415), QDateTime()})},
        {"<!DOCTYPE plist [<!ENTITY a 'b'>]><plist><string>&a;</string></plist>", {}},
        {"<plist></plist>", {}},
        {"<plist><array><true/></plist>", {}},
        {"<plist><dict><string>x</string></dict></plist>", {}},
        {"<plist><dict><key>a</key></dict></plist>", {}},
        {"<html><p/></html>", {}},
        {"no list", {}},
        {"", {}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(readPropertyList(c.xml), c.expected) << c.xml;
}

TEST(PropertyList, MaliciousDeclarationsTakeNoTime)
{
    QByteArray attributes;
    for (int i = 0; i < 20'000; ++i)
        attributes += " a" + QByteArray::number(i) + " CDATA ''";
    const QByteArray entity = "<!ENTITY % a '" + QByteArray("<!ELEMENT a ANY>").repeated(250) + "'>";
    // Expanded, the first list declares an element 250 * 100,000 = 25 million times. In the
    // second, 20,000 default attributes on each of 50,000 elements make a billion.
    const QByteArray cases[] = {
        "<!DOCTYPE plist [" + entity + QByteArray("%a;").repeated(100'000) + "]><plist><true/></plist>",
        "<!DOCTYPE plist [<!ATTLIST string" + attributes + ">]><array>"
            + QByteArray("<string/>").repeated(50'000) + "</array>",
    };
    for (const QByteArray &list : cases) {
        QElapsedTimer timer;
        timer.start();
        EXPECT_FALSE(readPropertyList(list).isValid()) << list.first(30).constData();
        EXPECT_LT(timer.elapsed(), 3000) << list.first(30).constData();
    }
}

static QByteArray trailer(qsizetype values, char offsets)
{
    // The trailer has 32 bytes: six left at zero, the sizes of an offset and of a reference, then
    // three big-endian 64-bit numbers for the count of values, the top value (0) and the start of
    // the offset table. Count and start get just their lowest byte, so both must stay below 256.
    return QByteArray("\0\0\0\0\0\0\1\1", 8) + QByteArray(7, 0) + char(values) + QByteArray(15, 0) + offsets;
}

// A binary property list of these values, with one-byte offsets and references.
static QByteArray binaryList(const QList<QByteArray> &values)
{
    QByteArray bytes = "bplist00", offsets;
    for (const QByteArray &value : values) {
        // Taken before the value is appended and counted from the start of the header, so the
        // first offset is 8.
        offsets.append(char(bytes.size()));
        bytes += value;
    }
    const char start = char(bytes.size());
    return bytes + offsets + trailer(values.size(), start);
}

TEST(PropertyList, ReadsBinaryValuesOfOtherPrograms)
{
    // An array of the values 1 to 3: a UID, a 32-bit float (0x40200000 is 2.5) and a two-byte
    // integer, which is unsigned, so 0x8000 is 32768. Zero bytes are added separately because a
    // plain literal would end at the first one.
    EXPECT_EQ(readPropertyList(binaryList({"\xA3\1\2\3", "\x80\x07", "\x22\x40\x20" + QByteArray(2, 0),
                  "\x11\x80" + QByteArray(1, 0)})),
        QVariantList({QVariantMap({{"CF$UID", qint64(7)}}), 2.5, qint64(32768)}));
}

TEST(PropertyList, MaliciousListsAreRefused)
{
    // The array's single reference is 0, its own number.
    EXPECT_FALSE(readPropertyList(binaryList({QByteArray("\xA1\0", 2)})).isValid()) << "contains itself";
    EXPECT_FALSE(readPropertyList(binaryList({"\xAF\x13\x7F\xFF\xFF\xFF\xFF\xFF\xFF\xFF"})).isValid())
        << "huge size";
    EXPECT_FALSE(readPropertyList(binaryList({"\x6F\x13\x7F\xFF\xFF\xFF\xFF\xFF\xFF\xFF"})).isValid())
        << "huge text";
    QList<QByteArray> doubling;
    // Each array names the next value twice, so 39 arrays of three bytes stand for 2^39 copies of
    // the last value.
    for (char i = 1; i < 40; ++i)
        doubling.append(QByteArray("\xA2") + i + i);
    EXPECT_FALSE(readPropertyList(binaryList(doubling + QList<QByteArray>({"\x09"}))).isValid())
        << "grows without end";

    QByteArray repeating = "bplist00\xAF\x10\x32"; // 50 values, all at the same offset
    for (char i = 1; i <= 50; ++i)
        repeating += i;
    // The text starts at 8 + 3 + 50 = 61. The 50 references differ and just their offsets are
    // equal, so watching for repeated references would miss this.
    const char text = char(repeating.size());
    repeating += "\x5F\x10\x64" + QByteArray(100, 'x');
    const char offsets = char(repeating.size());
    repeating += "\x08" + QByteArray(50, text) + trailer(51, offsets);
    EXPECT_FALSE(readPropertyList(repeating).isValid()) << "repeats one text many times";

    const int tooDeep = maxPropertyListDepth + 2;
    for (const int depth : {tooDeep, 200000}) {
        const QByteArray xml = QByteArray("<array>").repeated(depth) + QByteArray("</array>").repeated(depth);
        EXPECT_FALSE(readPropertyList(xml).isValid()) << depth;
    }
}

TEST(PropertyList, SurvivesDamagedBytes)
{
    const QByteArray binary = writePropertyList(everyKind(), true),
                     xml = writePropertyList(everyKind(), false);
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        // The results don't matter; reading has to end without a crash.
        readPropertyList(fuzzer.damaged(binary));
        readPropertyList(fuzzer.damaged(xml));
    }
}
