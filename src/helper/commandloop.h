#pragma once

#include "helper/pipes.h"
#include "helper/producers.h"

#include <optional>

// Reads one request after the other and answers each, until the client goes or memory has grown too much.
// Nothing is kept between requests.
class CommandLoop {
public:
    CommandLoop(ClientPipes client, Producers producers, quint64 memoryLimit);
    int run(); // the exit status of the program

private:
    // In two parts, since pictures are too large to be copied behind their head.
    struct Reply {
        QByteArray head, data;
    };

    // Empty when the request did not arrive whole.
    std::optional<Reply> handleSimpleCommand(quint32 command);
    std::optional<Reply> handleNewMultiCommand();
    bool write(const Reply &reply) { return m_client.write(reply.head) && m_client.write(reply.data); }
    // Writes all portions but the last, which it answers.
    std::optional<Reply> handleArchiveCommand(quint32 command, quint32 orderSize, const QString &path);
    std::optional<quint32> readWord();
    std::optional<QString> readThePath();
    int readRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

    ClientPipes m_client;
    const Producers m_producers;
    const quint64 m_memoryLimit;
};
