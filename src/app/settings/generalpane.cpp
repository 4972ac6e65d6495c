/*
 * Builds the general pane: the database folder on top, and below it the appearance settings and
 * the names of the extra fields. The folder buttons only pass a path to VXPrefsManager; the label
 * changes when the notification about a new folder arrives. The menu of color schemes works with
 * KVAppearance and is disabled while the program follows the desktop.
 */
#include "app/settings/panes.h"

#include "app/settings/appprefs.h"
#include "app/settings/settings.texts.h"
#include "browser/navigation/browserprefs.h"
#include "browser/viewsettings/viewsettings.texts.h"
#include "catalog/records/catalogprefs.h"
#include "controls/look/appearance.h"
#include "controls/look/controlsprefs.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"

#include <QComboBox>
#include <QPushButton>

static void selectNewDatabaseFolder()
{
    VXPrefsManager &manager = VXPrefsManager::singleton();
    manager.prefSetDatabaseFolderPath(manager.chooseDatabaseFolder(manager.databaseFolderInUse()));
}

static void defaultDatabaseFolder()
{
    VXPrefsManager &manager = VXPrefsManager::singleton();
    const QString path = manager.prefDefaultDatabaseFolderPath();
    // Comes before the folder test, which could otherwise block on a server that doesn't answer.
    // If it returns false, the folder stays as it is.
    if (!awaitHangingServer(path))
        return;
    if (feLeadsToFolder(path))
        manager.prefSetDatabaseFolderPath(path);
    else // it may be on a disk that's away
        ioErrorNameRef(Text::ToOpenDefaultFolder, Result::FileNotFound, path);
}

static SettingGroup databaseGroup()
{
    auto *path = new ElidedLabel;
    path->setAccessibleName(Text::DatabaseFolderGroup());
    // With an ignored width, a long path can't widen the pane; the label takes the room it gets.
    path->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    const auto showPath = [path] { path->setText(VXPrefsManager::singleton().databaseFolderInUse()); };
    showPath();
    // Updates the label however the folder was changed, not just after the two buttons below. The
    // label is passed as the observer.
    Notifications::center().observe(Notify::DatabaseFolderChanged, path, showPath);
    QWidget *buttons = sideBySide({plainButton(Text::Choose.withEllipsis(), selectNewDatabaseFolder),
        plainButton(Text::DefaultDatabaseFolder(), defaultDatabaseFolder)});
    return {Text::DatabaseFolderGroup, {{path, buttons, Text::DatabaseFolderNote}}};
}

static QComboBox *appearanceMenu()
{
    KVAppearance &appearance = KVAppearance::singleton();
    auto *menu = new QComboBox;
    // A fixed width of 15 digits, so that the length of the scheme names doesn't affect the
    // layout.
    menu->setFixedWidth(15 * menu->fontMetrics().horizontalAdvance('0'));
    // An empty name stands for a separator: "A", "", "B" gives two entries with a line between
    // them.
    for (const QString &name : appearance.localizedAppearanceNames())
        name.isEmpty() ? menu->insertSeparator(menu->count()) : menu->addItem(name);
    menu->setCurrentText(appearance.currentAppearanceLocalizedName());
    Prefs::colorScheme.follow(menu, [menu](const QString &name) { menu->setCurrentText(name); });
    // Qt emits textActivated() only when a person picks an entry, so the setCurrentText() calls
    // above don't come back here. Picking the current scheme again changes nothing.
    QObject::connect(menu, &QComboBox::textActivated, menu, [&appearance](const QString &name) {
        if (name == appearance.currentAppearanceLocalizedName())
            return;
        // Must be stored first, because newAppearanceSelected() isn't told the name.
        Prefs::colorScheme.set(name);
        appearance.newAppearanceSelected();
    });
    Prefs::useSystemAppearance.follow(menu, [menu](bool follows) { menu->setEnabled(!follows); });
    // Switching the checkbox on takes over the look of the desktop, and switching it off returns
    // to the scheme chosen in the menu.
    Prefs::useSystemAppearance.observe(menu, [&appearance] {
        Prefs::useSystemAppearance.get() ? appearance.systemAppearanceHasChanged()
                                         : appearance.newAppearanceSelected();
    });
    return menu;
}

static SettingGroup appearanceGroup()
{
    return {Text::AppearanceGroup,
        {
            SettingRow::titled(Text::ColorSchemeSetting(), appearanceMenu()),
            SettingRow::checkBox(Text::FollowDesktopAppearance, Prefs::useSystemAppearance),
            SettingRow::number(Text::ViewTextSize, Prefs::viewTextSize, Text::PointsUnit),
            SettingRow::checkBox(Text::ShowFileNameSuffixes, Prefs::showFilenameSuffix),
            SettingRow::checkBox(Text::MarkOnlineItems, Prefs::markOnline),
            SettingRow::checkBox(Text::PlaySoundSetting, Prefs::playSound),
            SettingRow::checkBox(Text::SearchInPanelSetting, Prefs::showGlobalMenuBar),
        }};
}

static SettingGroup extraFieldsGroup()
{
    SettingGroup group{Text::ExtraFieldsGroup, {}};
    // Fields are numbered from 1, and the last number is included: a count of 3 gives rows for 1,
    // 2 and 3.
    for (int field = 1; field <= Prefs::extraFieldCount; ++field)
        group.rows.push_back(SettingRow::text(Text::ExtraFieldNumber(field), Prefs::extraFieldName(field)));
    return group;
}

PreferencesPane generalPane()
{
    return {oneBelowAnother(
        {settingsPane({{databaseGroup()}}), settingsPane({{appearanceGroup()}, {extraFieldsGroup()}})})};
}
