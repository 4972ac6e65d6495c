#pragma once

#include "metadata/client/archiveprotocol.h"

#include <QStringList>
#include <functional>

// Runs a program that reads archives. It gets no input and uses UTF-8. There is no time limit: if the client
// hears nothing for too long, it ends Glintwick together with the program.
struct ArchiveTool {
    QString program;
    QString package; // the package that contains the program
    QStringList arguments;
    QString folder; // working folder
    // Needed for listings, because these tools apply today's daylight saving time to all dates.
    bool livesInUtc = true;

    // Both return the exit code, or nothing if the program isn't installed. Return false from `take` to end
    // the program.
    std::optional<int> run(const std::function<bool(QByteArrayView output)> &take) const;
    std::optional<int> runByLines(const std::function<void(QByteArrayView line)> &take) const;
    ArchiveOutcome missing() const;
};

TMTime timeInListing(QByteArrayView text); // "2001-12-31 23:59" followed by anything; 0 if there is no date
