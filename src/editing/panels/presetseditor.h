#pragma once

#include "controls/dialogs/toolwindow.h"

class QListWidget;
class QScrollArea;

// Edits the XMP presets, which are shared by everyone who uses the open database. Each change is saved
// immediately, and applied to the current contents of the preset's file.
class VXXMPPresetsEditorGUI : public ToolWindow {
public:
    static constexpr Keys keys = {"xmpPresetsEditorFrame"};

    VXXMPPresetsEditorGUI();

    // Imports an XMP sidecar written by another program as a preset of the same name. Shows a message if that
    // fails.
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
