#pragma once

#include "mediatools/ingest/ingestdevice.h"

class crashGuardBlock;

// What Glintwick finds in a photo or film. It waits for it, so never on the main thread.
void addCaptureFacts(
    const QString &path, crashGuardBlock &helper, const std::function<bool()> &isWanted, IngestFile *file);
QByteArray ingestThumbnail(const QString &path, const std::function<bool()> &isWanted); // JPEG
