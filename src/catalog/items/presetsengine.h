#pragma once

#include "core/base/notification.h"
#include "core/base/results.h"

#include <QStringList>
#include <functional>

namespace Notify {
inline constexpr Notification<QString> PresetsChanged{
    "xmpPresetsChanged"}; // the preset that was added, or null
}

// The XMP presets that everybody shares who works with the open database: the files XMPPresets/NAME.xml
// among its shared information. What a preset's text means says changeOfPreset(). Other programs and
// computers change the folder at any time, so each question reads it anew. Main thread.
class VXXMPPresetsEngine {
public:
    static VXXMPPresetsEngine &singleton();

    QStringList presets() const; // their names in order
    QString copyPresetByName(const QString &name) const; // null: there is none, or it cannot be read

    // Replaces no other preset: EEXIST.
    Result addPreset(const QString &preset, const QString &name);
    // Another name that is free when somebody has the wanted one, or when that cannot be a file's.
    Result addPresetWithFreeName(const QString &preset, const QString &wantedName);
    Result changePreset(const QString &name, const std::function<void(QString &preset)> &edit);
    Result renamePreset(const QString &name, const QString &newName);
    Result deletePreset(const QString &name);

    static bool canBeName(const QString &name);

private:
    VXXMPPresetsEngine() = default;
};

QString emptyPreset();
// Puts one value into a preset, or takes it out when it is empty; all else stays as it is.
void setValueInPreset(QString &preset, const QString &element, const QString &value);
