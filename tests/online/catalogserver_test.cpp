/*
 * Tests how network packets are framed and how the catalog server answers requests. A packet is a
 * little-endian length of four bytes, then a body that holds a keyed archive. The fixture joins a
 * connection to a plain socket, so a test can write whole, split or impossible bytes and wait
 * until the recording delegate has heard enough events. The server's answers are taken directly
 * from a request and a folder, with no socket in between.
 */
#include "online/server/catalogserver.h"

#include "core/base/bytes.h"
#include "core/formats/keyedarchive.h"
#include "support/fuzz.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::SizeIs;

namespace {
struct Heard : ConnectionDelegate {
    void connectionAttemptFailed(Connection &) override { events << "failed"; }
    void connectionTerminated(Connection &) override { events << "terminated"; }
    void receivedNetworkPacket(const QVariantMap &packet, Connection &) override
    {
        events << "packet " + QString::number(packet.value("n").toInt());
    }
    bool hears(qsizetype count) const
    {
        // Waiting runs the event loop, in which the callbacks arrive. It ends as soon as there are
        // enough events, so it doesn't show that no others follow.
        return QTest::qWaitFor([&] { return events.size() >= count; }, 60'000);
    }
    QStringList events;
};

QByteArray packetOf(const QVariantMap &packet)
{
    const QByteArray body = writeKeyedArchive(packet);
    return ByteWriter().u32(quint32(body.size())).bytes(body).result();
}

// The other end is an ordinary socket.
class Connections : public testing::Test {
protected:
    Connections()
    {
        EXPECT_TRUE(server.listen(QHostAddress::LocalHost));
        connection = std::make_unique<Connection>("127.0.0.1", server.serverPort(), heard);
        EXPECT_TRUE(connection->connect());
        EXPECT_TRUE(server.waitForNewConnection(60'000));
        other = server.nextPendingConnection();
    }

    QTcpServer server;
    // Declared before the connection and so destroyed after it, because the connection reports to
    // it.
    Heard heard;
    std::unique_ptr<Connection> connection;
    QTcpSocket *other = nullptr;
};

QVariantMap entryNamed(const QVariantMap &list, const QString &name)
{
    for (const QVariant &entry : list.value("catList").toList()) {
        if (entry.toMap().value("name") == name)
            return entry.toMap();
    }
    return {};
}
}

TEST_F(Connections, DeliverCompletePacketsInOrder)
{
    const QByteArray third = packetOf({{"n", 3}});
    // The seven bytes of the third packet are its length and three bytes of its body, so only two
    // packets are complete.
    other->write(packetOf({{"n", 1}}) + packetOf({{"n", 2}}) + third.first(7));
    ASSERT_TRUE(heard.hears(2));
    // After the rest of packet 3 comes a body of three bytes that is no archive. Its length is
    // plausible, so it is passed over silently and packet 4 is still found.
    other->write(third.sliced(7) + QByteArray("\3\0\0\0abc", 7) + packetOf({{"n", 4}}));
    ASSERT_TRUE(heard.hears(4));
    EXPECT_THAT(heard.events, ElementsAre("packet 1", "packet 2", "packet 3", "packet 4"));
    other->close();
    EXPECT_TRUE(heard.hears(5));
    EXPECT_EQ(heard.events.last(), "terminated");
}

TEST(Packets, SurviveDamagedBytes)
{
    const QByteArray sound = packetOf({{"file", "a"}, {"list", QVariantList{1, "b"}}}) + packetOf({{"n", 1}});
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        QByteArray incoming = fuzzer.damaged(sound).toByteArray();
        // Each call takes a packet off the front of the bytes. Nothing is compared here: the test
        // fails by crashing or by never ending.
        for (auto packet = Connection::takePacket(&incoming); packet && !packet->isEmpty();)
            packet = Connection::takePacket(&incoming);
    }
}

TEST_F(Connections, CloseAfterAnImpossibleLength)
{
    // The lengths are -1, or 4'294'967'295 without a sign, and 0x04000001, which is one more than
    // 64 MiB.
    for (const char *length : {"\xFF\xFF\xFF\xFF", "\1\0\0\4"}) {
        heard.events.clear();
        ASSERT_TRUE(connection->connect());
        ASSERT_TRUE(server.waitForNewConnection(60'000));
        other = server.nextPendingConnection();
        other->write(length, 4);
        ASSERT_TRUE(heard.hears(1));
        EXPECT_THAT(heard.events, ElementsAre("terminated"));
    }
    // With nobody listening, connect() still succeeds, since it only starts the attempt; the
    // refusal is heard later.
    server.close();
    heard.events.clear();
    ASSERT_TRUE(connection->connect());
    ASSERT_TRUE(heard.hears(1));
    EXPECT_THAT(heard.events, ElementsAre("failed"));
}

TEST_F(Connections, UsePropertyLists)
{
    ASSERT_TRUE(connection->sendNetworkPacket({{"file", "Disk \u00e9"}, {"content", QByteArray("\0\1", 2)}}));
    QByteArray received;
    ASSERT_TRUE(QTest::qWaitFor(
        [&] {
            received += other->readAll();
            return received.size() > 4 && received.size() == 4 + ByteReader(received).i32();
        },
        60'000));
    QProcess python;
    // Python follows the UIDs from $top through the object table and compares keys and values.
    // Then it builds an archive by hand with the key n and the value 7, which has to arrive as
    // packet 7.
    python.start("python3", {"-c", R"(
import plistlib, struct, sys
from plistlib import UID
packet = sys.stdin.buffer.read()
assert struct.unpack('<i', packet[:4])[0] == len(packet) - 4
archive = plistlib.loads(packet[4:])
objects = archive['$objects']
root = objects[archive['$top']['root'].data]
assert objects[root['$class'].data]['$classname'] == 'NSDictionary'
values = {objects[k.data]: objects[v.data] for k, v in zip(root['NS.keys'], root['NS.objects'])}
assert values == {'file': 'Disk \u00e9', 'content': b'\0\1'}, values
body = plistlib.dumps({'$version': 100000, '$archiver': 'NSKeyedArchiver', '$top': {'root': UID(1)}, '$objects': [
    '$null', {'$class': UID(2), 'NS.keys': [UID(3)], 'NS.objects': [UID(4)]},
    {'$classname': 'NSDictionary', '$classes': ['NSDictionary', 'NSObject']}, 'n', 7]}, fmt=plistlib.FMT_BINARY)
sys.stdout.buffer.write(struct.pack('<i', len(body)) + body)
)"});
    python.write(received);
    // Python reads until its input ends, so without this it would never finish.
    python.closeWriteChannel();
    ASSERT_TRUE(python.waitForFinished(60'000));
    EXPECT_EQ(python.readAllStandardError().toStdString(), "");
    other->write(python.readAllStandardOutput());
    ASSERT_TRUE(heard.hears(1));
    EXPECT_THAT(heard.events, ElementsAre("packet 7"));
}

TEST(CatalogServer, SendsOnlyRegularFilesFromItsFolder)
{
    QTemporaryDir outside;
    const QString folder = outside.filePath("database");
    ASSERT_TRUE(QDir().mkpath(folder + "/Shelf"));
    const auto write = [](const QString &path) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write("secret");
    };
    write(folder + "/Disk.tavrolind7");
    write(folder + "/Shelf/inner");
    write(outside.filePath("above"));
    ASSERT_TRUE(QFile::link(outside.filePath("above"), folder + "/link"));
    // Opening a pipe for reading would block, as nobody writes to it.
    ASSERT_EQ(mkfifo(QFile::encodeName(folder + "/pipe"), 0600), 0);
    QFile large(folder + "/large");
    // The content alone would fill the longest body, which leaves no room for the rest of the
    // archive.
    ASSERT_TRUE(large.open(QFile::WriteOnly) && large.resize(Connection::longestBody));

    const QVariantMap list = VXCatalogServerEngine::answerTo({{"file", "x"}, {"catList", 1}}, folder);
    // The list names everything directly in the folder, even the link, the pipe and the large
    // file, whose contents are refused below. Shelf/inner is one level too deep for it.
    EXPECT_THAT(list.value("catList").toList(), SizeIs(5));
    EXPECT_EQ(entryNamed(list, "Disk.tavrolind7").value("fileSize"), 6);
    EXPECT_EQ(entryNamed(list, "Disk.tavrolind7").value("folder"), false);
    EXPECT_TRUE(entryNamed(list, "Shelf").value("folder").toBool());
    EXPECT_EQ(entryNamed(list, "Shelf").value("modDate").typeId(), QMetaType::QDateTime);

    const auto contentOf = [&](const QString &name) {
        const QVariantMap answer = VXCatalogServerEngine::answerTo({{"file", name}}, folder);
        EXPECT_EQ(answer.value("file"), name);
        return answer.value("content");
    };
    EXPECT_EQ(contentOf("Disk.tavrolind7"), QByteArray("secret"));
    for (const char *name :
        {"", ".", "..", "../above", "Shelf/inner", "Shelf", "link", "pipe", "large", "none"})
        EXPECT_FALSE(contentOf(name).isValid()) << name;
    EXPECT_TRUE(VXCatalogServerEngine::answerTo({{"file", 5}}, folder).isEmpty());
    EXPECT_TRUE(VXCatalogServerEngine::answerTo({{"delete", "a"}}, folder).isEmpty());
}
