#pragma once

#include "helper/archives/archivereply.h"
#include "metadata/client/helperprotocol.h"
#include "metadata/pictures/pictureorder.h"

#include <QHash>
#include <QString>
#include <functional>

// The functions that handle each request. If there is none for a command or a kind of file, the reply is the
// same as for a file without any data. Producers run one at a time on the main thread. Paths are never empty.
struct Producers {
    // Returns the data, or nothing. `info` is sent to the client in either case.
    using ForCommand = std::function<QByteArray(const QString &path, quint32 parameter, tmMediaInfo *info)>;
    // Returns 0, or the error if the file could not be read. `result` may already have values from a previous
    // producer.
    using ForRecords = std::function<int(const QString &path, const cgSimpleParam &, cgSimpleResult *result)>;
    using ForArchives =
        std::function<ArchiveOutcome(const QString &path, const ArchiveOrder &, ArchiveReply &)>;

    QHash<quint32, ForCommand> commands; // by HelperCommand
    QHash<quint32, ForArchives> archives; // by HelperCommand, too
    std::function<QByteArray(const QString &path, const PictureOrder &)> exportPicture;
    std::function<QByteArray(const QString &path, double seconds, quint32 longestSide)> movieFrame;
    ForRecords photo;
    ForRecords movie;
    ForRecords song;
    ForRecords pdf;
    ForRecords pdfWithText;
    ForRecords eps; // also for Illustrator documents if the PDF reader made no thumbnail
};

Producers allProducers();
