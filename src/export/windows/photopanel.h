/*
 * Declares the shared window for exporting photos, the function that opens it for a list of items,
 * and the commands that lead there from the menus.
 */
#pragma once

#include "catalog/items/asseen.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindow.h"

class ElidedLabel;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QSlider;
class QVBoxLayout;
class VXPopupButton;
struct PhotoExport;

// Asks how to export photos. The window isn't modal and stays open until people export or cancel.
class VXExportPhotoPanel : public ToolWindow {
public:
    static VXExportPhotoPanel &singleton();
    void runPhotoExportForItems(const ItemList &items);

protected:
    // The panel holds on to items while it is open, so it closes and drops them before a database
    // is loaded.
    void databaseWillLoad() override { cancel(); }

private:
    VXExportPhotoPanel();
    void addPictureOptions(QFormLayout &form);
    void addNameOptions(QFormLayout &form);
    void enableOptions();

    void showItems();
    void updateMetadataMenu();
    void updateWatermarkPresetMenu();
    void updateExampleName();
    void editPath();

    std::optional<PhotoExport> settings() const; // empty if the XMP preset can't be read
    // Needs the controls as well as the settings, because some choices are stored as menu indexes.
    void remember(const PhotoExport &settings) const;
    void doExport();
    void cancel();

    ItemList m_items;
    // The state of m_items when the panel was run; doExport() exports only if it still holds.
    ItemsAsSeen m_seen;
    QVBoxLayout *m_column;
    QWidget *m_heading = nullptr;
    ElidedLabel *m_folder;
    QLineEdit *m_customSize;
    QComboBox *m_format, *m_size, *m_colors, *m_metadata, *m_watermark;
    QSlider *m_quality;
    QCheckBox *m_exif, *m_marks, *m_renames;
    QPushButton *m_editMarks;
    QLineEdit *m_template, *m_startNumber;
    VXPopupButton *m_variables;
    QLabel *m_example;
};

void exportPhotos(const ItemList &items);

std::span<const ItemCommand> photoExportCommands();
