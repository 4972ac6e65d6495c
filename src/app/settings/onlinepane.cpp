#include "app/settings/panes.h"

#include "app/settings/settings.texts.h"
#include "controls/commands/socialtags.h"
#include "controls/maps/mapprefs.h"
#include "controls/settings/settingspane.h"
#include "core/web/webrequest.h"
#include "online/clouds/dropboxlink.h"
#include "online/services/onlineprefs.h"

#include <QLineEdit>

namespace {
// Stores what people type when they leave it: a service must not be asked under every beginning of its name.
class ServiceField : public QLineEdit {
public:
    explicit ServiceField(const Pref<QString> &preference)
        : m_preference(preference)
    {
        setFixedWidth(46 * fontMetrics().horizontalAdvance('0'));
        preference.follow(this, [this](const QString &text) {
            if (text != this->text())
                setText(text);
            setCursorPosition(0);
        });
        connect(this, &QLineEdit::returnPressed, this, &ServiceField::store);
    }

protected:
    void focusOutEvent(QFocusEvent *event) override
    {
        store();
        QLineEdit::focusOutEvent(event);
    }

private:
    void store()
    {
        if (const QString typed = text().trimmed(); typed != m_preference.get())
            m_preference.set(typed);
    }

    const Pref<QString> m_preference;
};

SettingRow serviceRow(TextID title, const Pref<QString> &preference)
{
    return SettingRow::titled(title(), new ServiceField(preference));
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
                serviceRow(Text::MovieDatabaseKey, Prefs::movieDatabaseKey)
                    .withNote(Text::MovieDatabaseKeyNote),
                serviceRow(Text::MastodonServer, Prefs::mastodonAddress).withNote(Text::MastodonServerNote),
                serviceRow(Text::WebContactAddress, Prefs::webContactAddress)
                    .withNote(Text::WebContactAddressNote),
            }},
    }})};
}
