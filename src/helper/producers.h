#pragma once

#include "helper/archives/archivereply.h"
#include "metadata/client/helperprotocol.h"
#include "metadata/pictures/pictureorder.h"

#include <QHash>
#include <QString>
#include <functional>

// Who answers what. A command or kind that nobody answers gets the same reply as a file that gives
// nothing. Producers run one at a time on the main thread; paths are never empty.
struct Producers {
    // The data, or none. What is written into `info` reaches the client either way.
    using ForCommand = std::function<QByteArray(const QString &path, quint32 parameter, tmMediaInfo *info)>;
    // 0, or why the file could not be read. `result` may hold what an earlier producer found.
    using ForRecords = std::function<int(const QString &path, const cgSimpleParam &, cgSimpleResult *result)>;
    using ForArchives =
        std::function<ArchiveOutcome(const QString &path, const ArchiveOrder &, ArchiveReply &)>;

    QHash<quint32, ForCommand> commands; // by HelperCommand
    QHash<quint32, ForArchives> archives; // the same
    std::function<QByteArray(const QString &path, const PictureOrder &)> exportPicture;
    std::function<QByteArray(const QString &path, double seconds, quint32 longestSide)> movieFrame;
    ForRecords photo;
    ForRecords movie;
    ForRecords song;
    ForRecords pdf;
    ForRecords pdfWithText;
    ForRecords eps; // and Illustrator documents of which the PDF reader made no thumbnail
};

Producers allProducers();
