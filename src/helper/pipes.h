#pragma once

#include <QByteArray>

// The two pipes to the main program. Both calls take as long as it takes.
struct ClientPipes {
    int input = -1;
    int output = -1;

    // Takes them away from standard input and output, for good: no tool may read requests, and nothing that
    // a library prints may get into a reply. Before anything else.
    static ClientPipes takeStandardFiles();

    // Fewer bytes than that: the client has gone.
    QByteArray read(qsizetype size) const;
    bool write(QByteArrayView bytes) const;
    void closeInput();
};
