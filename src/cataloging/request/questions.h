#pragma once

#include <QString>
#include <functional>

struct catSettingsBlock;

// What to do when a new catalogue is asked for and there is one already.
enum class DuplicateAnswer { Cancel = 1, MakeNew, UpdateExisting, Eject };

struct DuplicateQuestion {
    quint32 catalog = 0; // the one there is
    QString folder; // what is to be catalogued; null: nothing on a disk
    bool isExact = true; // nothing has changed since
    bool canEject = false;
};

// What only people can decide. Windows fill it in (cataloging/windows), or a test; until then the answers are
// those of nobody being there. Main thread.
struct CatalogingQuestions {
    // Returns when the volume of the catalogue is mounted, with its mount path, or null when people give up.
    std::function<QString(quint32 catalog)> insertVolume = [](quint32) { return QString(); };
    std::function<DuplicateAnswer(const DuplicateQuestion &)> duplicate = [](const DuplicateQuestion &) {
        return DuplicateAnswer::Cancel;
    };
    // Before a run, where the preferences ask for it: people may change its settings. False: they cancel.
    std::function<bool(catSettingsBlock &)> editSettings = [](catSettingsBlock &) { return true; };
};
CatalogingQuestions &catalogingQuestions();
