#pragma once

#include "core/base/notification.h"
#include "core/base/results.h"

#include <QStringList>
#include <functional>

namespace Notify {
inline constexpr Notification<QString> PresetsChanged{
    "xmpPresetsChanged"}; // the name of the new preset, or null
}

// The XMP presets of the open database, which all its users share. Each one is a file XMPPresets/NAME.xml in
// the folder for shared information. changeOfPreset() interprets their contents. Other programs and computers
// can change the folder at any time, so it is always read again. Main thread.
class VXXMPPresetsEngine {
public:
    static VXXMPPresetsEngine &singleton();

    QStringList presets() const; // sorted names
    QString copyPresetByName(const QString &name) const; // null if it doesn't exist or can't be read
    // For a command that writes the preset into files. Empty if it can't be read, and people have been told:
    // the command must not begin, because its files would lack these values.
    std::optional<QString> presetForFiles(const QString &name) const;

    // Returns EEXIST if there is a preset with this name.
    Result addPreset(const QString &preset, const QString &name);
    // Chooses another name if `wantedName` is taken or can't be used for a file.
    Result addPresetWithFreeName(const QString &preset, const QString &wantedName);
    Result changePreset(const QString &name, const std::function<void(QString &preset)> &edit);
    Result renamePreset(const QString &name, const QString &newName);
    Result deletePreset(const QString &name);

    static bool canBeName(const QString &name);

private:
    VXXMPPresetsEngine() = default;
};

QString emptyPreset();
// Sets one value in a preset, or removes it if it's empty. Doesn't change anything else.
void setValueInPreset(QString &preset, const QString &element, const QString &value);
