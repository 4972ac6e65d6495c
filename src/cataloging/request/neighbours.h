#pragma once

#include "cataloging/request/settings.h"

#include <functional>
#include <optional>

class CatalogBuilder;
struct FoundEntry;
struct FoundFolder;

// What cataloguing asks of the rest of the program. Until they are filled in, the answers are honest ones for
// a program without those parts. Filled in at start; called on the main thread unless it says otherwise.
struct CatalogingNeighbours {
    // Kinds of catalogues that are made in other ways. Empty: not theirs, the files are walked.
    std::function<std::optional<int>(const catSettingsBlock &)> catalogAudioDisc =
        [](const catSettingsBlock &) { return std::nullopt; };
    std::function<std::optional<int>(quint32 catalog, bool unattended)> updateCloudCatalog =
        [](quint32, bool) { return std::nullopt; };

    // On the thread of a run that wants archives opened, for each of its files: adds what the file holds.
    std::function<void(CatalogBuilder &, const FoundFolder &, const FoundEntry &file)> listArchive =
        [](CatalogBuilder &, const FoundFolder &, const FoundEntry &) {};

    // After a catalogue was made or updated.
    std::function<void(quint32 catalog, quint32 item, const QStringList &groups)> addToAlbumGroups =
        [](quint32, quint32, const QStringList &) {};
    std::function<void(quint32 catalog)> addKeywordsFromCatalog = [](quint32) {};
    std::function<void()> playShortSound = [] {};

    std::function<void(const QString &line)> addUpdaterLogEntry = [](const QString &) {};
    std::function<void()> quit = [] {}; // after the last run, when a request wants it
};
CatalogingNeighbours &catalogingNeighbours();
