/*
 * Feeds packets straight from memory to XmpMeta::parse() and to the functions that fill catalog
 * records. Huge or deeply nested packets must be refused while large but sound ones are taken, and
 * randomly damaged ones must not crash any step from parsing to encoding the records. Two smaller
 * tests cover character references and the removal of bytes around a packet.
 */
#include "core/base/results.h"
#include "metadata/xmp/xmpmeta.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpreading.h"
#include "support/fuzz.h"
#include "xmpsamples.h"

#include <QStringEncoder>

// Without our checks, each of these packets would crash the program or block it for hours.
TEST(XmpPackets, AbsurdOnesAreRefusedAtOnce)
{
    const auto repeated = [](const QByteArray &text, int count) { return text.repeated(count); };
    QByteArray properties, descriptions, attributes, items;
    for (int i = 0; i < 300'000; ++i) {
        const QByteArray name = "xmp:a" + QByteArray::number(i);
        properties += '<' + name + ">1</" + name + '>';
        descriptions += "<rdf:Description rdf:about='' " + name + "='1'/>";
        attributes += ' ' + name + "='1'";
        items += "<rdf:li>" + name + "</rdf:li>";
    }
    const QByteArray open = "<dc:x rdf:parseType='Resource'>";
    const QByteArray deep = xmpPacket(repeated(open, 200'000) + repeated("</dc:x>", 200'000));
    const auto wide = [](const QByteArray &text,
                          QStringConverter::Encoding encoding = QStringConverter::Utf16LE) {
        return QByteArray(QStringEncoder(encoding).encode(QString::fromUtf8(text)));
    };
    // Puts a text before the deep nesting. Whoever misreads that text as the start of something
    // longer would skip the nesting behind it and let the packet through.
    const auto deepAfter = [&](const QByteArray &text) {
        return xmpPacket(text + repeated(open, 200'000) + repeated("</dc:x>", 200'000));
    };
    // In little-endian UTF-16, U+3F3C is stored as 3C 3F, the same bytes as "<?". A check that
    // looks at bytes instead of letters would see a processing instruction there. This packet has
    // the letter but no nesting, so it must be taken.
    const QByteArray sound = xmpPacket("<xmp:Label>\u3F3C</xmp:Label>");
    // In "<!-->", the comment has only begun and lasts until the later "-->", so the CDATA mark is
    // mere text. The same holds for the comment with a zero, whose length of 23 is given because
    // the literal would otherwise end at the zero. In the document type, the lone apostrophe
    // stands in a comment and opens no string; the replacement of the later ones leaves none that
    // could seem to close it. Many list items are fine, unlike as many properties, and tags in a
    // comment don't count as nesting.
    const struct {
        const char *what;
        QByteArray packet;
        bool isTaken;
    } table[] = {
        {"deep", deep, false},
        {"deep in UTF-16", wide(deep), false},
        {"behind a letter whose bytes are <?", wide(deepAfter("<xmp:Label>\u3F3C</xmp:Label>")), false},
        {"the same big-endian", wide(deepAfter("<xmp:Label>\u3C3F</xmp:Label>"), QStringConverter::Utf16BE),
            false},
        {"UTF-16 inside UTF-16", wide(wide(deep.mid(deep.indexOf("<x:")))), false},
        {"behind a comment that seems to end", deepAfter("<!--> <![CDATA[ -->"), false},
        {"behind a zero in a comment", deepAfter(QByteArray("<!-- -\0-> <![CDATA[ -->", 23)), false},
        {"behind a document type",
            "<!DOCTYPE a [<!-- ' -->]>" + deep.mid(deep.indexOf("<x:")).replace('\'', '"'), false},
        {"sound UTF-16", wide(sound), true},
        {"declared UTF-16",
            wide("\uFEFF<?xml version='1.0' encoding='UTF-16'?>" + sound, QStringConverter::Utf16BE), true},
        {"deep and cut off", xmpPacket(repeated(open, 200'000)), false},
        {"many properties", xmpPacket(properties), false},
        {"many descriptions",
            xmpPacket("</rdf:Description>" + descriptions + "<rdf:Description rdf:about=''>"), false},
        {"many attributes", xmpPacket("<rdf:Description rdf:about=''" + attributes + "/>"), false},
        {"entities", "<!DOCTYPE a [<!ENTITY b 'c'>]>" + xmpPacket("<xmp:Label>&b;</xmp:Label>"), false},
        {"many keywords", xmpPacket("<dc:subject><rdf:Bag>" + items + "</rdf:Bag></dc:subject>"), true},
        {"a comment", xmpPacket("<!--" + repeated(open, 2000) + "-->"), true},
    };
    for (const auto &row : table) {
        XmpMeta meta;
        EXPECT_EQ(meta.parse(row.packet) == 0, row.isTaken) << row.what;
    }
    iptcFullData iptc;
    ASSERT_EQ(getProcessXMPDataFromMemory(
                  xmpPacket("<dc:subject><rdf:Bag>" + items + "</rdf:Bag></dc:subject>"), {.iptc = &iptc}),
        0);
    // All 300,000 keywords differ and would take about 3.5 million characters with their
    // separators, so the list has to be cut when it goes into the record.
    EXPECT_LT(iptc.texts[IptcText::Keywords].size(), 70'000);
}

TEST(XmpPackets, DamagedOnesAreHarmless)
{
    const QByteArray sound = xmpPacket(xmpList("dc:subject", {"a", "b"}) + xmpList("em:CatalogSets", {"a|b"})
        + xmpList("em:UserFields", {"a=b"})
        + "<exif:GPSLatitude>48,51.5N</exif:GPSLatitude><exif:GPSLongitude>2,17,40E</exif:GPSLongitude>"
          "<exif:GPSAltitude>1/2</exif:GPSAltitude><exif:FNumber>28/10</exif:FNumber>"
          "<photoshop:DateCreated>2021-06-01T10:00:00+02:00</photoshop:DateCreated>"
          "<xmpTPg:NPages>12</xmpTPg:NPages><xmpTPg:MaxPageSize stDim:w='210' stDim:h='1e9' stDim:unit='mm'/>"
          "<xmpDM:Tracks><rdf:Bag><rdf:li rdf:parseType='Resource'><xmpDM:frameRate>f30s1</xmpDM:frameRate>"
          "<xmpDM:markers><rdf:Seq><rdf:li rdf:parseType='Resource'><xmpDM:startTime>300</xmpDM:startTime>"
          "<xmpDM:name>Goal</xmpDM:name></rdf:li></rdf:Seq></xmpDM:markers></rdf:li></rdf:Bag></"
          "xmpDM:Tracks>");
    Fuzzer fuzzer;
    int taken = 0, refused = 0;
    while (fuzzer.goesOn()) {
        iptcFullData iptc;
        exifDataRecord exif;
        ItemDetails details;
        xmpExtrasRecord pages;
        QByteArray thumbnail;
        QString content;
        XmpMeta meta;
        meta.parse(fuzzer.damaged(sound)) == 0 ? ++taken : ++refused;
        // Runs even if parsing failed, since a refused packet must leave an object that can still
        // be read. The targets are given by position, so their order has to match the declaration
        // of XmpTargets.
        xmpProcessRecord(meta, {&iptc, &exif, &details, &thumbnail, &pages, &content});
        iptc.encode();
        exif.encode();
    }
    // If one of these stayed at zero, the damage would be too heavy or too light, and the loop
    // would have tested only one of the two outcomes.
    EXPECT_GT(taken, 0);
    EXPECT_GT(refused, 0);
}

TEST(XmpPackets, LettersMayBeWrittenAsNumbers)
{
    XmpMeta meta;
    // Covers hexadecimal digits in both cases, decimal numbers and a line break. The last two
    // references stand for "<" and "&", which must arrive as text; putting the bare letters into
    // the packet before it is parsed would break its markup.
    ASSERT_EQ(
        meta.parse(xmpPacket("<xmp:Label>K&#xF6;ln&#x0A;&#xe9;&#246;&#x65E5;&#x3C;&#x26;</xmp:Label>")), 0);
    EXPECT_EQ(meta.property(XmpSchema::xmp, "Label"), QString("Köln\néö日<&"));
}

TEST(XmpPackets, BytesAroundThemAreIgnored)
{
    const QByteArray packet = xmpPacket("");
    EXPECT_EQ(withoutBytesAroundPacket("abc" + packet + "def"), packet);
    // Without a packet, the input comes back unchanged instead of empty.
    EXPECT_EQ(withoutBytesAroundPacket("no packet"), "no packet");
}
