#pragma once

#include "core/preferences/pref.h"

// The remembered settings of an import window. Each of the two windows has its own map in the preferences.
template <typename T>
struct IngestSetting {
    const char *key;
};

namespace IngestChoice {
inline constexpr IngestSetting<QString> Destination{"TavImageCaptureDestinationPath"};
inline constexpr IngestSetting<QStringList> RecentFolders{"imgCapRecentList"}; // newest first
inline constexpr IngestSetting<int> SubFolders{"ticSubFolderMenuIdx"}; // a DatedFolders::Scheme
inline constexpr IngestSetting<QString> CatalogToUpdate{"TICupdateCatID"}; // its persistent ID
inline constexpr IngestSetting<int> Afterwards{"TICAfterwardsMnuIdx"}; // an AfterIngest
inline constexpr IngestSetting<bool> ShowsInCatalog{"icShowInCat"};
inline constexpr IngestSetting<bool> ShowsInFileManager{"icShowInFindr"};
inline constexpr IngestSetting<bool> ClosesWindow{"icCloseICWin"};
inline constexpr IngestSetting<bool> Ejects{"icEjectCamVol"};
inline constexpr IngestSetting<bool> Renames{"icRenameCheckbox"};
inline constexpr IngestSetting<QString> Template{"ICRenameString"};
inline constexpr IngestSetting<QString> StartNumber{"ICRenameStartIndex"};
inline constexpr IngestSetting<QString> XmpPreset{"TICxmpPresetName"};
inline constexpr IngestSetting<bool> AddsImageId{"icAddImageID"};
}

// What happens to catalogs after an import. These numbers are stored in the settings. 1 is a separator in the
// menu.
enum class AfterIngest { Nothing = 0, UpdateCatalog = 2, NewCatalog = 3 };

class IngestSettings {
public:
    explicit IngestSettings(const QString &key);

    // Returns false, 0 or null if the setting was never stored.
    template <typename T>
    T get(const IngestSetting<T> &setting) const
    {
        return from(m_values.value(setting.key), T());
    }
    // Saves the setting immediately.
    template <typename T>
    void set(const IngestSetting<T> &setting, const T &value)
    {
        m_values.insert(setting.key, value);
        m_record.set(m_values);
    }

    static constexpr int mostRecentFolders = 30;
    void addRecentFolder(const QString &folder); // a folder that is already listed keeps its position

private:
    // The settings file returns numbers and booleans as text.
    static bool from(const QVariant &stored, bool);
    static int from(const QVariant &stored, int);
    static QString from(const QVariant &stored, const QString &) { return stored.toString(); }
    static QStringList from(const QVariant &stored, const QStringList &) { return stored.toStringList(); }

    const Pref<QVariantMap> m_record;
    QVariantMap m_values;
};
