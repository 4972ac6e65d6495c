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
    // The whole reply; empty when the request did not arrive whole.
    std::optional<QByteArray> handleSimpleCommand(quint32 command);
    std::optional<QByteArray> handleNewMultiCommand();
    // Writes all portions but the last, which it answers.
    std::optional<QByteArray> handleArchiveCommand(quint32 command, quint32 orderSize, const QString &path);
    std::optional<quint32> readWord();
    std::optional<QString> readThePath();
    int readRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

    ClientPipes m_client;
    const Producers m_producers;
    const quint64 m_memoryLimit;
};
