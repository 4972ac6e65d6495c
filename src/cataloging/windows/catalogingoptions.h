#pragma once

#include "cataloging/request/settings.h"
#include "controls/settings/settingspane.h"
#include "core/base/notification.h"

#include <QWidget>

namespace Notify {
inline constexpr Notification<> CatalogingDefaultsChanged{"vxCatPrefsChnged"}; // a dialog has written them
}

class QCheckBox;
class QComboBox;
class QPushButton;

// The options of a catSettingsBlock as controls, for the preferences and for the dialog before a run.
class CatalogingPreferencesController : public QWidget {
public:
    enum class Use {
        Preferences, // shows and writes them by itself
        NewCatalog,
        Update,
        StoredSettings, // of a catalogue, for its later updates
    };

    explicit CatalogingPreferencesController(Use use);

    void setupFromSettings(const catSettingsBlock &settings);
    void saveToSettings(catSettingsBlock &settings) const; // what has no control stays
    QPushButton *makeToolsButton(); // with a menu of presets; whoever shows the options finds it a place

protected:
    void hideEvent(QHideEvent *event) override;

private:
    using Flag = bool catSettingsBlock::*;

    SettingRow flagRow(TextID text, Flag flag, QComboBox *menu = nullptr);
    SettingGroup mediaGroup();
    SettingGroup archivesGroup();
    SettingGroup ignoreGroup();
    SettingGroup newCatalogsGroup();
    void setupFromDefaults();
    void saveToDefaults() const;
    void change(const std::function<void(catSettingsBlock &)> &preset);
    void showOptions(const catSettingsBlock &settings);

    const Use m_use;
    std::vector<std::pair<Flag, QCheckBox *>> m_switches;
    QComboBox *const m_photoSize;
    QComboBox *const m_videoSize;
    QComboBox *const m_audioDuration;
    QComboBox *const m_depth;
};
