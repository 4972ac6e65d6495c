#pragma once

#include "mediatools/ingest/ingestdevice.h"

class crashGuardBlock;

// Adds what Glintwick finds in a photo or video. Waits for Glintwick, so never call this on the main thread.
void addCaptureFacts(
    const QString &path, crashGuardBlock &helper, const std::function<bool()> &isWanted, IngestFile *file);
QByteArray ingestThumbnail(const QString &path, const std::function<bool()> &isWanted); // a JPEG
