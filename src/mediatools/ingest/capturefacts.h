#pragma once

#include "mediatools/ingest/ingestdevice.h"

class crashGuardBlock;

// Adds what Glintwick finds in a photo or video. Waits for Glintwick, so never call this on the main thread.
void addCaptureFacts(
    const QString &path, crashGuardBlock &helper, const std::function<bool()> &isWanted, IngestFile *file);
// MP4 videos should state their date in UTC, but many cameras write local time there. Then the stated date is
// wrong by the computer's offset from UTC, and that of the file is right. It is later by up to the length of
// the video, because cameras write it at the end.
QDateTime captureDateOfVideo(const QDateTime &stated, quint64 seconds, const QDateTime &dateOfFile);
QByteArray ingestThumbnail(const QString &path, const std::function<bool()> &isWanted); // a JPEG
