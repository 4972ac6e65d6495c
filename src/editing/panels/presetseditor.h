#pragma once

#include "controls/dialogs/toolwindow.h"

class QListWidget;
class QScrollArea;

// Edits the XMP presets that everybody shares who works with the open database. Each edit is stored at once,
// into what the preset's file has by then.
class VXXMPPresetsEditorGUI : public ToolWindow {
public:
    static constexpr Keys keys = {"xmpPresetsEditorFrame"};

    VXXMPPresetsEditorGUI();

    // A file that other programs wrote beside a photo becomes a preset of its name. Tells people why not.
    void importXMPFilePreset(const QString &path);

protected:
    void databaseLoaded() override { reload(); }
    void changeEvent(QEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    QWidget *listAndButtons();
    QString selectedPreset() const;
    void reload(const QString &select = {});
    void showPreset();
    void fillForm(const QString &name, const QString &preset);
    void store(const QString &name, const QString &element, const QString &value);
    void addPreset();
    void renamePreset(int row);
    void removePreset();
    void chooseFileToImport();

    QListWidget *m_list;
    QScrollArea *m_form;
    QString m_shownName, m_shownPreset;
};
