#pragma once

#include "cataloging/request/settings.h"
#include "controls/settings/settingspane.h"
#include "core/base/notification.h"

#include <QWidget>

namespace Notify {
inline constexpr Notification<> CatalogingDefaultsChanged{"vxCatPrefsChnged"}; // a dialog has changed them
}

class QCheckBox;
class QComboBox;
class QPushButton;

// The controls for the options in a catSettingsBlock. Used in the preferences and in the dialog before
// cataloging.
class CatalogingPreferencesController : public QWidget {
public:
    enum class Use {
        Preferences, // loads and saves them automatically
        NewCatalog,
        Update,
        StoredSettings, // those that a catalog stores for its updates
    };

    explicit CatalogingPreferencesController(Use use);

    void setupFromSettings(const catSettingsBlock &settings);
    void saveToSettings(catSettingsBlock &settings) const; // leaves options without a control unchanged
    QPushButton *makeToolsButton(); // has a menu of presets; add it to your layout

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
