/*
 * Builds the settings pane for audio CDs: three checkboxes and a menu for the length of the
 * previews. The menu shows the stored setting and changes it when someone picks an entry.
 */
#include "app/settings/panes.h"

#include "app/settings/settings.texts.h"
#include "cataloging/discs/discprefs.h"
#include "controls/commands/popupmenus.h"
#include "controls/settings/settingspane.h"

#include <QComboBox>

static QComboBox *previewMenu()
{
    auto *menu = new QComboBox;
    // The entry for no previews carries the default value of the setting.
    menu->addItem(Text::NoDiscPreviews(), Prefs::discPreviews.byDefault());
    for (const auto &[stored, seconds] : discPreviewLengths)
        menu->addItem(Text::SecondsOfTrack(seconds), stored);
    Prefs::discPreviews.follow(
        menu, [menu](int stored) { safeSelectItemAtIndex(menu, menu->findData(stored)); });
    // Qt emits activated() only when a person picks an entry, so a selection made by follow()
    // isn't written back.
    QObject::connect(
        menu, &QComboBox::activated, menu, [menu] { Prefs::discPreviews.set(menu->currentData().toInt()); });
    return menu;
}

PreferencesPane audioCDsPane()
{
    using Row = SettingRow;
    return {settingsPane({{{Text::DiscDataGroup,
        {
            Row::checkBox(Text::ReadDiscCodes, Prefs::readDiscCodes).withNote(Text::ReadDiscCodesNote),
            Row::checkBox(Text::AskMusicBrainzForDisc, Prefs::askMusicBrainz)
                .withNote(Text::AskMusicBrainzNote),
            Row::checkBox(Text::LoadCoversOfDiscs, Prefs::loadDiscCovers),
            Row::titled(Text::KeepDiscPreviews(), previewMenu()),
        }}}})};
}
