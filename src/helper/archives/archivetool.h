#pragma once

#include "metadata/client/archiveprotocol.h"

#include <QStringList>
#include <functional>

// A program that reads archives for us. It has no input and speaks UTF-8. Nothing limits
// how long it runs: the client ends Glintwick, and the program with it, when it hears nothing.
struct ArchiveTool {
    QString program;
    QString package; // that brings it
    QStringList arguments;
    QString folder; // in which it runs
    bool livesInUtc = true; // for listings: the tools apply today's summer time to all dates

    // These answer its exit code, and nothing when it is not installed. `take` ends it with false.
    std::optional<int> run(const std::function<bool(QByteArrayView output)> &take) const;
    std::optional<int> runByLines(const std::function<void(QByteArrayView line)> &take) const;
    ArchiveOutcome missing() const;
};

TMTime timeInListing(QByteArrayView text); // "2001-12-31 23:59" and anything behind it; 0: none
