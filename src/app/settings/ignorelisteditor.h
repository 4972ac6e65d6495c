#pragma once

#include "controls/dialogs/toolwindow.h"

class TextListEditor;

// Edits the seven lists of the open database (DatabaseSettings). Nothing is written before Save.
class IgnoreListEditor : public ToolWindow {
public:
    explicit IgnoreListEditor(QWidget *parent = nullptr);

    void open(); // filled from the file, unless it is open already

protected:
    void databaseLoaded() override;
    void closeEvent(QCloseEvent *event) override; // is Cancel
    void keyPressEvent(QKeyEvent *event) override;

private:
    void setupDatabaseSettings();
    bool saveIgnoreFilesAndFoldersSettings(); // false: people were told why not

    QList<TextListEditor *> m_lists;
    QString m_databaseFolder;
    bool m_wasRead = false;
};
