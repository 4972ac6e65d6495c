#pragma once

#include "core/base/hook.h"

#include <QString>
#include <optional>

struct catSettingsBlock;

// What to do if the volume or folder already has a catalog. NotSure: it should be updated, but it may be of a
// different volume, and nobody is there to ask.
enum class DuplicateAnswer { Cancel = 1, MakeNew, UpdateExisting, Eject, NotSure };

struct DuplicateQuestion {
    quint32 catalog = 0; // the existing catalog
    QString folder; // what to catalog; null: it isn't on a disk
    std::optional<bool> isExact = true; // whether nothing has changed since; empty: unknown
    bool canEject = false;
    bool isCertain = true; // false: the catalog may be of another volume, which this one is a copy of
};

// Questions that only people can answer. Windows ask them (cataloging/windows). The defaults here apply if
// nobody is there. Main thread.
class CatalogingQuestions : public Hook<CatalogingQuestions> {
public:
    // Returns the mount path when the catalog's volume is mounted, or null if people give up.
    virtual QString insertVolume(quint32 /*catalog*/) { return {}; }
    virtual DuplicateAnswer duplicate(const DuplicateQuestion &) { return DuplicateAnswer::Cancel; }
    // If the preferences say so, lets people change the settings before cataloging starts. Returns false if
    // they cancel.
    virtual bool editSettings(catSettingsBlock &) { return true; }

protected:
    CatalogingQuestions() = default;
};
