/*
 * Builds the cataloging pane from a note and the options controller, and passes a checkbox and the
 * controller's tools button along as a separate list.
 */
#include "app/settings/panes.h"

#include "app/settings/settings.texts.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/windows/catalogingoptions.h"

#include <QPushButton>

PreferencesPane catalogingPane()
{
    auto *options = new CatalogingPreferencesController(CatalogingPreferencesController::Use::Preferences);
    return {oneBelowAnother({smallPrint(Text::CatalogingPaneNote()), options}),
        {SettingRow::checkBox(Text::AskForSettings, Prefs::askSettings).lead, options->makeToolsButton()}};
}
