/*
 * Builds sample files for the document tests in memory and writes them to disk. pdfWith and
 * epsWith write formats made of text, while oldWordDocument and oldWorkbook fill a single stream
 * that compoundFile wraps. SampleFolder saves such bytes under a name, or packs several of them
 * into an archive.
 */
#include "helper/documents/samples.h"

#include "core/base/bytes.h"
#include "core/formats/zipfile.h"

#include <QDir>
#include <QFileInfo>
#include <gtest/gtest.h>

QByteArray pdfWith(const PdfPage &page)
{
    // The order fixes the object numbers, which the references rely on: 1 catalog, 2 page tree, 3
    // page, 4 content, 5 font, 6 information. More objects go behind them, from 7.
    QByteArrayList objects{
        "<< /Type /Catalog /Pages 2 0 R >>",
        "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        "<< /Type /Page /Parent 2 0 R /MediaBox [" + page.mediaBox + "] " + page.entries
            + " /Contents 4 0 R /Resources << /Font << /F 5 0 R >> /XObject << " + page.drawings
            + " >> >> >>",
        "<< /Length " + QByteArray::number(page.content.size()) + " >> stream\n" + page.content
            + "\nendstream",
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
        "<< " + page.info + " >>",
    };
    objects += page.more;
    QByteArray file = "%PDF-1.4\n", positions = "0000000000 65535 f \n";
    int number = 0;
    for (const QByteArray &object : std::as_const(objects)) {
        // Taken before the object is added, so that it points at its start: the first gives
        // 0000000009, as the header has nine bytes. Each entry must have exactly 20 bytes.
        positions += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    const QByteArray start = QByteArray::number(file.size());
    const QByteArray count = QByteArray::number(number + 1);
    return file + "xref\n0 " + count + "\n" + positions + "trailer << /Size " + count
        + " /Root 1 0 R /Info 6 0 R >>\nstartxref\n" + start + "\n%%EOF\n";
}

QByteArray epsWith(const QByteArray &program)
{
    return "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 100 200 400 300\n%%EndComments\n" + program
        + "\nshowpage\n%%EOF\n";
}

// A file system in a file: its header, the table of sectors, the folder, and a single stream.
static QByteArray compoundFile(const QString &streamName, const QByteArray &stream)
{
    constexpr quint32 none = 0xFFFFFFFF, end = none - 1, isTable = none - 2;
    constexpr int sector = 512, tableEntries = sector / 4, streamSize = 8 * sector;
    ByteWriter head;
    head.bytes("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1").zeros(16).u16(0x3E).u16(3).u16(0xFFFE).u16(9).u16(6);
    // Sector 0 holds the table, sector 1 the folder, and the stream starts at 2. A stream of at
    // least streamSize is kept in whole sectors, so the structure for small streams can stay
    // empty.
    head.zeros(10).u32(1).u32(1).zeros(4).u32(streamSize).u32(end).u32(0).u32(end).u32(0).u32(0);
    while (head.size() < sector)
        head.u32(none);

    ByteWriter table;
    table.u32(isTable).u32(end);
    // Each entry names the next sector: 2 leads to 3 and so on to 9, which ends the chain of 8
    // sectors or 4096 bytes.
    for (quint32 next = 3; next < 10; ++next)
        table.u32(next);
    table.u32(end);
    while (table.size() < 4 * tableEntries)
        table.u32(none);

    ByteWriter folder;
    const auto entry = [&](const QString &name, quint8 type, quint32 child, quint32 start, quint32 size) {
        const QByteArray units(reinterpret_cast<const char *>(name.utf16()), 2 * name.size());
        folder.field(units, 64).u16(quint16(units.size() + 2)).u8(type).u8(1).u32(none).u32(none).u32(child);
        folder.zeros(36).u32(start).u64(size);
    };
    entry("Root Entry", 5, 1, end, 0);
    entry(streamName, 2, none, 2, streamSize);
    // Padding does not cut, so a stream must not exceed 4096 bytes, or it would outgrow its chain.
    return head.result() + table.result() + folder.zeros(sector - folder.size()).result()
        + stream.leftJustified(streamSize, '\0');
}

QByteArray oldWordDocument(const QByteArray &text)
{
    constexpr quint32 textStart = 0x200;
    ByteWriter stream;
    stream.u16(0xA5EC).u16(0xC1).zeros(2).u16(0x409).zeros(16).u32(textStart);
    // The fields up to here take 32 bytes, so these zeros make the text start at byte 512, as
    // announced.
    stream.u32(textStart + quint32(text.size())).zeros(textStart - 32).bytes(text);
    return compoundFile("WordDocument", stream.result());
}

// Records with a type and a length: those of the workbook, then those of its only sheet.
QByteArray oldWorkbook(const QByteArray &cell)
{
    constexpr quint16 begin = 0x809, end = 0x0A, label = 0x204, version = 0x600, book = 5, sheet = 0x10;
    const auto size = quint16(cell.size());
    ByteWriter stream;
    stream.u16(begin).u16(16).u16(version).u16(book).zeros(12).u16(end).u16(0);
    stream.u16(begin).u16(16).u16(version).u16(sheet).zeros(12);
    // The 9 counts what precedes the text: six zeros, the length in two bytes and one more byte.
    stream.u16(label).u16(9 + size).zeros(6).u16(size).u8(0).bytes(cell).u16(end).u16(0);
    return compoundFile("Workbook", stream.result());
}

QString SampleFolder::save(const QString &name, const QByteArray &content) const
{
    // A name may contain folders, as in a.key/QuickLook/Thumbnail.jpg.
    QDir().mkpath(QFileInfo(path(name)).path());
    QFile file(path(name));
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
    return file.fileName();
}

QString SampleFolder::archive(const QString &name, const QMap<QString, QByteArray> &members) const
{
    const SampleFolder unpacked;
    for (auto member = members.begin(); member != members.end(); ++member)
        unpacked.save("in/" + member.key(), member.value());
    EXPECT_EQ(compressToZIPFile(unpacked.path("in"), path(name), false), 0);
    return path(name);
}
