#include "helper/commandloop.h"

#include "core/base/bytes.h"
#include "support/fuzz.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <limits>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>

namespace {
constexpr quint64 noLimit = std::numeric_limits<quint64>::max();

struct Outcome {
    int status = 0;
    QByteArray replies;
};

// A client that sends all its requests at once and disconnects.
Outcome run(const Producers &producers, QByteArrayView requests, quint64 memoryLimit = noLimit)
{
    QTemporaryFile input, output;
    if (!input.open() || !output.open() || input.write(requests.data(), requests.size()) < 0
        || !input.flush())
        return {};
    Outcome outcome;
    const ClientPipes client{::open(QFile::encodeName(input.fileName()), O_RDONLY), output.handle()};
    outcome.status = CommandLoop(client, producers, memoryLimit).run();
    ::close(client.input); // the loop may have closed it already
    output.seek(0);
    outcome.replies = output.readAll();
    return outcome;
}

QByteArray littleEndian(quint32 word)
{
    return ByteWriter().u32(word).result();
}

QByteArray simpleReply(quint32 command, const tmMediaInfo &info, const QByteArray &data)
{
    return HelperReplyHead{command, info, quint32(data.size())}.encode() + data;
}

QByteArray recordsReply(const cgSimpleResult &result)
{
    return littleEndian(quint32(result.encode().size())) + result.encode();
}

cgSimpleResult withThumbnail(const QByteArray &picture)
{
    cgSimpleResult result;
    result.visualThumbnail = picture;
    return result;
}

Producers::ForRecords giving(const QByteArray &picture, int status = 0)
{
    return [=](const QString &, const cgSimpleParam &, cgSimpleResult *result) {
        result->visualThumbnail += picture;
        return status;
    };
}

QByteArray requestFor(quint8 kind, const QByteArray &path, bool withText = false)
{
    cgSimpleParam param;
    param.kind = kind;
    param.pdfFullContent = withText;
    return encodeRecordsRequest(param, path);
}
}

TEST(CommandLoop, AnswersEverySimpleCommand)
{
    const tmMediaInfo info{0, 8, 3, 4, 5};
    Producers producers;
    producers.commands[HelperCommand::Text] = [&](const QString &path, quint32 parameter,
                                                  tmMediaInfo *filled) {
        *filled = info;
        return path.toUtf8() + QByteArray::number(parameter);
    };
    producers.commands[HelperCommand::AudioPreview] = [&](auto &, auto, tmMediaInfo *filled) -> QByteArray {
        *filled = info;
        throw std::runtime_error("a damaged file");
    };
    const struct {
        QByteArray request, reply;
    } cases[] = {
        {encodeHelperRequest(HelperCommand::Text, 7, "/ä"), simpleReply(HelperCommand::Text, info, "/ä7")},
        {encodeHelperRequest(HelperCommand::AudioPreview, 7, "/a"),
            simpleReply(HelperCommand::AudioPreview, info, "")},
        {encodeHelperRequest(99, 7, "/a"), simpleReply(99, {}, "")},
        {encodeHelperRequest(HelperCommand::Text, 7, ""), simpleReply(HelperCommand::Text, {}, "")},
        {encodeHelperRequest(HelperCommand::Text, 7, "/\xFF"), simpleReply(HelperCommand::Text, {}, "")},
    };
    QByteArray requests, replies;
    for (const auto &c : cases) {
        requests += c.request;
        replies += c.reply;
    }
    const Outcome outcome = run(producers, requests);
    EXPECT_EQ(outcome.replies.toHex(' '), replies.toHex(' '));
    EXPECT_EQ(outcome.status, -1);
}

TEST(CommandLoop, OpensNeitherPipesNorDevices)
{
    const QTemporaryDir folder;
    const QByteArray pipe = QFile::encodeName(folder.filePath("pipe.jpg"));
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    Producers producers;
    producers.photo = giving("photo");
    producers.commands[HelperCommand::Text] = [](auto &, auto, auto *) { return QByteArray("text"); };
    for (const QByteArray &path : {pipe, QByteArray("/dev/zero")}) {
        EXPECT_EQ(run(producers, encodeHelperRequest(HelperCommand::Text, 7, path)).replies,
            simpleReply(HelperCommand::Text, {}, ""));
        EXPECT_EQ(run(producers, requestFor(cgSimpleParam::Photo, path)).replies, littleEndian(0));
    }
}

TEST(CommandLoop, AsksTheProducerOfEachKind)
{
    Producers producers;
    producers.photo = giving("photo");
    producers.movie = giving("movie", 5); // fails
    producers.pdf = giving("");
    producers.pdfWithText = giving("text");
    producers.eps = giving("eps");
    const struct {
        QByteArray request;
        const char *picture; // null if it couldn't be read
    } cases[] = {
        {requestFor(cgSimpleParam::Photo, "/a"), "photo"},
        {requestFor(cgSimpleParam::Movie, "/a"), nullptr},
        {requestFor(3, "/a"), nullptr},
        {requestFor(cgSimpleParam::Pdf, "/a.pdf"), ""},
        {requestFor(cgSimpleParam::Pdf, "/a.AI"), "eps"},
        {requestFor(cgSimpleParam::Pdf, "/a.ai", true), "text"},
        {requestFor(cgSimpleParam::Eps, "/a.eps"), "eps"},
        {requestFor(cgSimpleParam::Eps, ""), nullptr},
    };
    for (const auto &c : cases) {
        const QByteArray expected = c.picture ? recordsReply(withThumbnail(c.picture)) : littleEndian(0);
        EXPECT_EQ(run(producers, c.request).replies.toHex(' '), expected.toHex(' '))
            << c.request.toHex(' ').constData();
    }
    EXPECT_EQ(run({}, cases[0].request).replies, littleEndian(0)); // no producer can read it
}

TEST(CommandLoop, EndsWithItsClient)
{
    const QByteArray request = requestFor(cgSimpleParam::Photo, "/a");
    const QByteArray end = littleEndian(HelperCommand::End);
    EXPECT_EQ(run({}, end + request).replies, "");
    for (qsizetype length = 0; length < request.size(); length += 7) {
        const Outcome outcome = run({}, request.first(length));
        EXPECT_EQ(outcome.replies, "");
        EXPECT_EQ(outcome.status, -1);
    }
    const QByteArray absurd = encodeHelperRequest(HelperCommand::Text, 1, "").first(8) + "\xFF\xFF\xFF\xFF";
    EXPECT_EQ(run({}, absurd).replies, "");
}

TEST(CommandLoop, EndsAfterTheReplyIfItUsesTooMuchMemory)
{
    const QByteArray request = encodeHelperRequest(99, 1, "/a");
    const Outcome outcome = run({}, request + request, 1 << 20);
    EXPECT_EQ(outcome.replies, simpleReply(99, {}, ""));
    EXPECT_EQ(outcome.status, 0);
}

TEST(CommandLoop, SurvivesDamagedRequests)
{
    Producers producers;
    producers.photo = giving("photo");
    const QByteArray requests = requestFor(cgSimpleParam::Photo, "/a") + encodeHelperRequest(99, 1, "/a")
        + requestFor(cgSimpleParam::Pdf, "/b");
    Fuzzer fuzzer;
    while (fuzzer.goesOn())
        EXPECT_EQ(run(producers, fuzzer.damaged(requests)).status, -1);
}
