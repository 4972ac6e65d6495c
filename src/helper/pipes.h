#pragma once

#include <QByteArray>

// The two pipes to the main program. Reading and writing block until they are done.
struct ClientPipes {
    int input = -1;
    int output = -1;

    // Takes over standard input and output and replaces them with /dev/null, so that no tool can read
    // requests and no library's output can get into a reply. Call this first.
    static ClientPipes takeStandardFiles();

    // Returns fewer bytes if the client has disconnected.
    QByteArray read(qsizetype size) const;
    bool write(QByteArrayView bytes) const;
    void closeInput();
};
