#pragma once

#include "core/base/hook.h"

#include <QString>
#include <optional>

struct catSettingsBlock;

// What to do when a new catalogue is asked for and there is one already. NotSure: it is to be updated,
// but may be that of another volume, and nobody can be asked.
enum class DuplicateAnswer { Cancel = 1, MakeNew, UpdateExisting, Eject, NotSure };

struct DuplicateQuestion {
    quint32 catalog = 0; // the one there is
    QString folder; // what is to be catalogued; null: nothing on a disk
    std::optional<bool> isExact = true; // nothing has changed since; empty: not known
    bool canEject = false;
    bool isCertain = true; // false: the catalog may be that of another volume, and this one a copy
};

// What only people can decide. Windows answer (cataloging/windows); these are the answers of nobody being
// there. Main thread.
class CatalogingQuestions : public Hook<CatalogingQuestions> {
public:
    // Returns when the volume of the catalogue is mounted, with its mount path, or null when people give up.
    virtual QString insertVolume(quint32 /*catalog*/) { return {}; }
    virtual DuplicateAnswer duplicate(const DuplicateQuestion &) { return DuplicateAnswer::Cancel; }
    // Before a run, where the preferences ask for it: people may change its settings. False: they cancel.
    virtual bool editSettings(catSettingsBlock &) { return true; }
    virtual void tellInPassing(const QString &) { } // what needs no answer

protected:
    CatalogingQuestions() = default;
};
