#pragma once

#include "catalog/items/captureitem.h"
#include "controls/settings/settingspane.h"
#include "mediatools/ingest/ingestbatch.h"
#include "mediatools/ingest/ingestsettings.h"

class ElidedLabel;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class VXPopupButton;

// The controls in the import window that set where files go and what to change in the copies.
class IngestOptions : public QObject {
public:
    // `destinationChanged` is also called for the initial folder.
    IngestOptions(IngestSettings &settings, std::function<void(const QString &)> destinationChanged);

    std::vector<SettingGroup> controls(); // call this only once
    // Shows the new name of this file as an example; null for none.
    void setExample(const IngestFile *file, const QString &device);

    // Tells which files of a folder are where they would be copied to, perhaps because they are earlier
    // copies.
    std::function<bool(const IngestFile &)> filesAtDestination(const QString &folder) const;
    // Without the device and its files. Empty if the XMP preset can't be read; people have been told.
    std::optional<IngestOrder> order() const;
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
    ElidedLabel *const m_destination;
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
