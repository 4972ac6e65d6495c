#pragma once

#include "catalog/items/captureitem.h"
#include "controls/settings/settingspane.h"
#include "mediatools/ingest/ingestbatch.h"
#include "mediatools/ingest/ingestsettings.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class VXPopupButton;

// Where the files go, and what is changed about them on the way: the controls of the ingest window.
class IngestOptions : public QObject {
public:
    // `destinationChanged` hears of the folder too that is there at first.
    IngestOptions(IngestSettings &settings, std::function<void(const QString &)> destinationChanged);

    std::vector<SettingGroup> controls(); // once
    void setExample(const IngestFile *file, const QString &device); // whose new name is shown; null: none

    IngestOrder order() const; // without the device and its files
    void setStartNumber(const QString &number);
    void showPresets();

private:
    void addDestinationMenu();
    void setDestination(const QString &folder);
    void chooseDestination();
    void enableNames();
    void updateExampleName();
    void keepText(QLineEdit *field, const IngestSetting<QString> &setting);

    IngestSettings &m_settings;
    const std::function<void(const QString &)> m_destinationChanged;
    QLineEdit *const m_destination;
    VXPopupButton *const m_recent;
    QComboBox *const m_subFolders;
    QComboBox *const m_presets;
    QCheckBox *const m_renames;
    QLineEdit *const m_template;
    VXPopupButton *const m_variables;
    QLineEdit *const m_startNumber;
    QLabel *const m_example;
    std::optional<VextalItemCapture> m_exampleFile;
};
