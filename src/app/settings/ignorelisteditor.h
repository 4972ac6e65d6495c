#pragma once

#include "controls/dialogs/toolwindow.h"

class TextListEditor;

// Edits the seven ignore lists of the open database (DatabaseSettings). Nothing is written until people press
// Save.
class IgnoreListEditor : public ToolWindow {
public:
    explicit IgnoreListEditor(QWidget *parent = nullptr);

    void open(); // reads the lists from the file, unless the window is already open

protected:
    void databaseLoaded() override;
    void closeEvent(QCloseEvent *event) override; // works like Cancel
    void keyPressEvent(QKeyEvent *event) override;

private:
    void setupDatabaseSettings();
    bool hasChanges() const; // includes a text that people are typing
    bool saveIgnoreFilesAndFoldersSettings(); // false if it failed and people were told why

    QList<TextListEditor *> m_lists;
    QList<QStringList> m_textsBefore; // for each list, as it was opened
    QString m_databaseFolder;
    bool m_wasRead = false;
};
