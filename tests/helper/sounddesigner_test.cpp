/*
 * Checks the reading of Sound Designer II files, whose format is in a resource fork and not in the
 * sound data. forkWith() builds such a fork byte by byte, and infoOf() wraps it in a companion
 * file beside the sound and passes the sound to caHandleMetaInfo(). The last test looks up a text
 * in forks with damaged bytes.
 */
#include "helper/sounddesigner.h"

#include "core/base/bytes.h"
#include "helper/resourcefork.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "support/fuzz.h"
#include "support/quietscan.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <vector>

namespace {
struct Text {
    qint16 id;
    QByteArray value;
};

// A resource fork with the type 'STR ' after another type that lacks the IDs we look for.
QByteArray forkWith(const std::vector<Text> &texts)
{
    constexpr auto big = ByteReader::BigEndian;
    // The type list begins with its 2-byte count and two entries of 8 bytes, so the references
    // follow at offset 18. Both types point there.
    constexpr quint32 dataOffset = 16, mapHead = 28, typeList = 2 + 2 * 8;
    ByteWriter data(big), list(big);
    for (const Text &text : texts) {
        // The reference must be written before its text, while data.size() is still the offset of
        // that text. 0xFFFF means that it has no name.
        list.u16(quint16(text.id)).u16(0xFFFF).u32(quint32(data.size())).u32(0);
        data.u32(quint32(text.value.size()) + 1).u8(quint8(text.value.size())).bytes(text.value);
    }
    ByteWriter map(big);
    map.zeros(24).u16(mapHead).u16(0);
    map.u16(1).bytes("vers").u16(0).u16(typeList).bytes("STR ");
    map.u16(quint16(texts.size() - 1)).u16(typeList).bytes(list.result());
    ByteWriter fork(big);
    fork.u32(dataOffset).u32(quint32(dataOffset + data.size()));
    return fork.u32(quint32(data.size()))
        .u32(quint32(map.size()))
        .bytes(data.result())
        .bytes(map.result())
        .result();
}

// The file that a Mac writes for it on a volume without extended attributes.
void write(const QString &path, const QByteArray &content)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
}

std::optional<tmMediaInfo> infoOf(const std::vector<Text> &texts, int size)
{
    // The head has 4 + 4 + 16 + 2 bytes and one entry of 12, which makes 38.
    constexpr quint32 headSize = 38, resourceFork = 2;
    const QTemporaryDir folder;
    const QByteArray fork = forkWith(texts);
    ByteWriter companion(ByteReader::BigEndian);
    companion.u32(0x00051607).u32(0x00020000).zeros(16).u16(1);
    companion.u32(resourceFork).u32(headSize).u32(quint32(fork.size())).bytes(fork);
    write(folder.filePath("._a.sd2"), companion.result());
    write(folder.filePath("a.sd2"), QByteArray(size, 'x'));
    QuietScan scan;
    const CrashGuard helper = crashGuardSimpleInit();
    FileReading reading{{folder.filePath("a.sd2"), "a.sd2"}, {}, scan, *helper};
    EXPECT_EQ(caHandleMetaInfo(reading), ReaderAnswer::Taken);
    return reading.result.mediaInfo;
}
}

TEST(SoundDesigner, ReturnsFormatAndDuration)
{
    // 1,000,000 bytes at 2 bytes, 48,000 Hz and 2 channels last 5.2 seconds, cut to 5. Without the
    // texts, 1 byte, 44,100 Hz and one channel are assumed, which gives 22.7 and so 22. A rate and
    // channel count of 0 must give a duration of 0, not a division by zero.
    const struct {
        std::vector<Text> texts;
        tmMediaInfo info;
    } cases[] = {
        {{{1000, "2"}, {1001, "48000.0000"}, {1002, "2"}}, {MediaType::SoundDesigner2, 5, 48000, 2, 16}},
        {{{1, "none of them"}}, {MediaType::SoundDesigner2, 22, 44100, 1, 8}},
        {{{1001, "0"}, {1002, "0"}}, {MediaType::SoundDesigner2, 0, 0, 0, 8}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(infoOf(c.texts, 1'000'000), c.info);
    EXPECT_TRUE(pmrThumbGetSoundDesignerData("/no/such/file", 0, nullptr).isEmpty());
}

TEST(ResourceFork, SurvivesDamagedBytes)
{
    const QByteArray sound = forkWith({{1000, "2"}, {-5, "48000"}});
    // The literal is split because \x05 would otherwise take the digits after it as part of the
    // escape.
    EXPECT_EQ(resourceFromFork(sound, "STR ", -5),
        "\x05"
        "48000");
    Fuzzer fuzzer;
    // A damaged length may give wrong bytes, but not more than the fork has.
    while (fuzzer.goesOn())
        EXPECT_LE(resourceFromFork(fuzzer.damaged(sound), "STR ", -5).size(), sound.size());
}
