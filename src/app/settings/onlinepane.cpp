/*
 * Builds the pane with the accounts, keys and addresses of online services. Most rows come from
 * serviceRow(), which ties a field to a text preference in both directions. The key of the movie
 * database is kept by MovieDatabaseKey instead, which delivers it through a callback, so
 * movieKeyRow() uses the field's modified flag to tell typed text from loaded text.
 */
#include "app/settings/panes.h"

#include "app/settings/settings.texts.h"
#include "controls/commands/socialtags.h"
#include "controls/maps/mapprefs.h"
#include "controls/settings/settingspane.h"
#include "core/web/webrequest.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/dropboxlink.h"
#include "online/services/moviedatabasekey.h"
#include "online/services/onlineprefs.h"

#include <QLineEdit>

namespace {
QLineEdit *serviceField()
{
    auto *field = new QLineEdit;
    // Wide enough for 46 digits, so that the fields of all rows line up.
    field->setFixedWidth(46 * field->fontMetrics().horizontalAdvance('0'));
    return field;
}

// Stores the text when people leave the field. Otherwise we would ask a service with an incomplete name after
// each key.
SettingRow serviceRow(TextID title, const Pref<QString> &preference)
{
    QLineEdit *field = serviceField();
    preference.follow(field, [field](const QString &text) {
        // setText() would clear the undo history, so a text that is already there is left alone.
        if (text != field->text())
            field->setText(text);
        // Shows the beginning of an address that is longer than the field.
        field->setCursorPosition(0);
    });
    // Comes with the Return key and again when the field loses the focus, hence the comparison.
    // The preference is captured by value because the lambda outlives this call.
    QObject::connect(field, &QLineEdit::editingFinished, field, [field, preference] {
        if (const QString typed = field->text().trimmed(); typed != preference.get())
            preference.set(typed);
    });
    return SettingRow::titled(title(), field);
}

SettingRow movieKeyRow()
{
    MovieDatabaseKey &key = MovieDatabaseKey::singleton();
    QLineEdit *field = serviceField();
    key.load(false, field, [field, &key](const QString &stored) {
        // An empty text although a key exists means that it can't be read now. The placeholder
        // says so, lest people think there is none.
        if (stored.isEmpty() && key.isThere())
            field->setPlaceholderText(Text::KeyringIsLocked());
        // What people have typed by the time the key arrives wins over the stored key.
        if (!field->isModified())
            field->setText(stored);
    });
    QObject::connect(field, &QLineEdit::editingFinished, field, [field, &key] {
        // Only typing sets this flag; setText() clears it. Without the test, leaving an untouched
        // field while the keyring is locked would replace the stored key with an empty one.
        if (field->isModified())
            key.set(field->text().trimmed());
        // Otherwise leaving the field after pressing Return would store the same key again.
        field->setModified(false);
    });
    return SettingRow::titled(Text::MovieDatabaseKey(), field).withNote(Text::MovieDatabaseKeyNote);
}
}

PreferencesPane onlinePane()
{
    return {settingsPane({{
        {Text::PlaceServicesGroup,
            {serviceRow(Text::GeoNamesAccount, Prefs::geoNamesUserName).withNote(Text::GeoNamesAccountNote)}},
        {Text::MapTilesGroup,
            {
                serviceRow(Text::MapTileAddress, Prefs::mapTileAddress).withNote(Text::MapTileAddressNote),
                serviceRow(Text::MapTileCredit, Prefs::mapTileAttribution),
                serviceRow(Text::SatelliteTileAddress, Prefs::mapSatelliteTileAddress),
                serviceRow(Text::MapTileCredit, Prefs::mapSatelliteTileAttribution)
                    .withNote(Text::SatelliteTilesNote),
            }},
        {Text::OtherServicesGroup,
            {
                serviceRow(Text::DropboxKey, Prefs::dropboxAppKey).withNote(Text::DropboxKeyNote),
                movieKeyRow(),
                serviceRow(Text::MastodonServer, Prefs::mastodonAddress).withNote(Text::MastodonServerNote),
                serviceRow(Text::WebContactAddress, Prefs::webContactAddress)
                    .withNote(Text::WebContactAddressNote),
            }},
    }})};
}
