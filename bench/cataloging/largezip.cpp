// Catalogs a ZIP archive with 200,000 members, compared with the time that `unzip -l` takes to list it. A
// number on the command line changes the number of members.
#include "runs.h"

#include "core/base/bytes.h"
#include "platform/system/childprocess.h"

#include <cstdio>

namespace {
// Makes an archive of empty members, 100 per folder, with 64-bit end records.
QByteArray zipWith(quint32 members)
{
    constexpr quint32 dosMoment = 0x52E3'7320;
    ByteWriter zip, directory;
    for (quint32 number = 0; number < members; ++number) {
        // Number 12,345 becomes "Department 01/Project 0123/Document 012345.txt".
        const QByteArray name = QString::asprintf(
            "Department %02u/Project %04u/Document %06u.txt", number / 10'000, number / 100, number)
                                    .toUtf8();
        // These 26 bytes are the same in the header before a member and in its directory entry, so
        // they are built once. The zeros stand for the checksum and both sizes of an empty member.
        const QByteArray facts =
            ByteWriter().u16(20).u32(0).u32(dosMoment).zeros(12).u16(quint16(name.size())).u16(0).result();
        // Has to come before the header is written, while zip.size() is still the offset of that
        // header.
        directory.bytes("PK\1\2").u16(20).bytes(facts).zeros(10).u32(quint32(zip.size())).bytes(name);
        zip.bytes("PK\3\4").bytes(facts).bytes(name);
    }
    // Taken before the directory is appended, as start is the place where it begins.
    const auto start = quint64(zip.size()), size = quint64(directory.size());
    zip.bytes(directory.result());
    // 44 is the length of what follows it in this record: 2 + 2 + 8 + 4 * 8 bytes.
    zip.bytes("PK\6\6").u64(44).u16(45).u16(45).u64(0).u64(members).u64(members).u64(size).u64(start);
    zip.bytes("PK\6\7").u32(0).u64(start + size).u32(1);
    // The four bytes of ~0u fill both 16-bit member counts with 0xFFFF, which sends readers to the
    // 64-bit record; 200,000 doesn't fit into 16 bits.
    return zip.bytes("PK\5\6").u32(0).u32(~0u).u32(quint32(size)).u32(quint32(start)).u16(0).result();
}

void measure(const QString &folder, quint32 members)
{
    QFile archive(folder + "/large.zip");
    // The file stays open, so it must be flushed before unzip reads it.
    if (!archive.open(QFile::WriteOnly) || archive.write(zipWith(members)) < 0 || !archive.flush())
        qFatal("the archive could not be written");
    const double unzip = bestOf([&] {
        const auto tool = platform::ChildProcess::start("unzip", {"-l", archive.fileName()}, 0);
        if (!tool || tool->wait(600'000) != 0)
            qFatal("unzip failed");
    });
    const auto report = [=](const char *what, double seconds) {
        std::printf("%-32s %6.3f s  %5.2f of unzip\n", what, seconds, seconds / unzip);
    };
    report("unzip -l", unzip);
    quint32 id = 0;
    report("new catalog (target 2.00)", bestOf([&] {
        catSettingsBlock request = requestFor(folder);
        request.zipArchives = true;
        // Keeps the ID of the last round's catalog, which is the one updated below.
        id = waitForCatalog(caPBCatalog(request), members);
    }));
    report("update, unchanged", bestOf([&] { waitForCatalog(caDoUpdate(id, true, false), members); }));
}
}

int main(int argc, char **argv)
{
    const BenchDatabase bench(argc, argv);
    const QTemporaryDir folder;
    measure(folder.path(), QCoreApplication::arguments().value(1, "200000").toUInt());
}
