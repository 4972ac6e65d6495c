#pragma once

#include "helper/pipes.h"
#include "helper/producers.h"

#include <optional>

// Handles requests one by one until the client disconnects or this process uses too much memory. Nothing is
// kept between requests.
class CommandLoop {
public:
    CommandLoop(ClientPipes client, Producers producers, quint64 memoryLimit);
    int run(); // returns the program's exit status

private:
    // Two separate parts, because pictures are too large to be copied after their head.
    struct Reply {
        QByteArray head, data;
    };

    // Empty if the request is incomplete.
    std::optional<Reply> handleSimpleCommand(quint32 command);
    std::optional<Reply> handleNewMultiCommand();
    bool write(const Reply &reply) { return m_client.write(reply.head) && m_client.write(reply.data); }
    // Writes all portions except the last one, which it returns.
    std::optional<Reply> handleArchiveCommand(quint32 command, quint32 orderSize, const QString &path);
    std::optional<quint32> readWord();
    std::optional<QString> readThePath();
    int readRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

    ClientPipes m_client;
    const Producers m_producers;
    const quint64 m_memoryLimit;
};
