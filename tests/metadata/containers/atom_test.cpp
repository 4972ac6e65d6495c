/*
 * Tests the reading of atoms, the nested boxes of MPEG-4 and QuickTime files, on bytes built in
 * memory. The helpers write heads with chosen sizes, right or wrong, and turn the atoms found into
 * one line of text or a total size that can be compared. The tests cover the end of a list, the
 * search by path, the two layouts of times, and damaged input.
 */
#include "metadata/containers/atom.h"

#include "support/fuzz.h"
#include "support/mediafiles.h"

#include <QBuffer>

namespace {
QByteArray headOf(quint32 size, const char *type)
{
    return ByteWriter(ByteReader::BigEndian).u32(size).bytes(type).result();
}

// A 32-bit size of 1 says that the true size follows in 64 bits. The head then takes 16 bytes, so
// a size of 18 leaves 2 for content.
QByteArray longHeadOf(quint64 size, const char *type)
{
    return headOf(1, type) + ByteWriter(ByteReader::BigEndian).u64(size).result();
}

QByteArray outline(const Atom &parent)
{
    QByteArrayList parts;
    for (const Atom &atom : parent.children())
        parts << atom.type() + '=' + atom.bytes();
    return parts.join(' ');
}

// Adds up the content of neighbours, but for nested atoms takes the larger of the parent's bytes
// and the sum of its children, so nothing counts twice. Atoms that keep within their parent can't
// add up to more than the file.
qint64 deepestContent(const Atom &parent)
{
    qint64 size = 0;
    for (const Atom &atom : parent.children())
        size += std::max(deepestContent(atom), qint64(atom.bytes().size()));
    return size;
}

QByteArray taggedMovie(const QByteArray &version)
{
    const QByteArray list = atomOf("ilst", itemAtomOf("\xA9nam", "Dawn"));
    return atomOf("ftyp", "isom") + atomOf("moov", atomOf("meta", version + atomOf("hdlr") + list));
}
}

TEST(Atom, AnImpossibleSizeEndsTheList)
{
    const QByteArray first = atomOf("free", "a"), last = atomOf("last", "z");
    // A size of 0 reaches to the end of the file. Sizes of 7 and 15 are smaller than their own
    // heads, 100 passes the end, and -9 as an unsigned number would wrap round when added to a
    // position. The last case cuts a head after 6 bytes.
    const std::pair<QByteArray, QByteArray> cases[] = {
        {first + last, "free=a last=z"},
        {first + longHeadOf(18, "mdat") + "xy" + last, "free=a mdat=xy last=z"},
        {first + headOf(0, "mdat") + "rest", "free=a mdat=rest"},
        {first + headOf(7, "tiny") + last, "free=a"},
        {first + headOf(100, "huge") + last, "free=a"},
        {first + longHeadOf(15, "tiny") + last, "free=a"},
        {first + longHeadOf(quint64(-9), "wrap") + last, "free=a"},
        {first + last.first(6), "free=a"},
    };
    for (auto [bytes, expected] : cases) {
        QBuffer file(&bytes);
        file.open(QIODevice::ReadOnly);
        EXPECT_EQ(outline(Atom::wholeFile(file)), expected);
    }
}

TEST(Atom, FindsItemsInBothKindsOfMeta)
{
    // QuickTime puts the children of 'meta' right at its start, MPEG-4 puts four bytes of version
    // and flags before them.
    for (const QByteArray &version : {QByteArray(), QByteArray(4, '\0')}) {
        QByteArray bytes = taggedMovie(version);
        QBuffer file(&bytes);
        file.open(QIODevice::ReadOnly);
        const Atom all = Atom::wholeFile(file);
        const auto title = AtomValue::of(all.child("moov/meta/ilst/\xA9nam"));
        ASSERT_TRUE(title);
        EXPECT_EQ(title->bytes, "Dawn");
        EXPECT_FALSE(all.child("moov/udta/meta"));
    }
}

TEST(Atom, ReadsTimesOfBothVersions)
{
    const auto writer = [] { return ByteWriter(ByteReader::BigEndian); };
    // Version 0 has 32-bit times: 900 ticks at 600 per second are 1.5 seconds.
    const auto old = AtomTimes::decode(writer().u32(0).u32(7).u32(8).u32(600).u32(900).result());
    // The version is the top byte, hence the shift by 24. Its 64-bit duration of 2^33 ticks at 2
    // per second gives 2^32 seconds.
    const auto wide = AtomTimes::decode(writer().u32(1 << 24).u64(7).u64(8).u32(2).u64(1ull << 33).result());
    ASSERT_TRUE(old && wide);
    EXPECT_EQ(std::pair(old->made, old->duration), std::pair(7ull, 1.5));
    EXPECT_EQ(std::pair(wide->made, wide->duration), std::pair(7ull, 4294967296.0));
    EXPECT_FALSE(AtomTimes::decode("short"));
}

TEST(Atom, DamagedFilesAreNeverReadBeyondTheirEnd)
{
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        QByteArray bytes = fuzzer.damaged(taggedMovie({})).toByteArray();
        QBuffer file(&bytes);
        file.open(QIODevice::ReadOnly);
        ASSERT_LE(deepestContent(Atom::wholeFile(file)), bytes.size());
    }
}
