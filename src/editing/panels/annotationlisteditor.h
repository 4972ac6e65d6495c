#pragma once

#include "controls/dialogs/toolwindow.h"

class TextListEditor;

// Edits the names and order of annotations, shared by everyone who uses the open database. Changes are saved
// immediately. If a name is removed, files keep their values for it.
class VXAnnoationsListEditor : public ToolWindow {
public:
    static constexpr Keys keys = {"annotationsListFrame"};

    VXAnnoationsListEditor();

protected:
    void databaseLoaded() override { reload(); }
    void changeEvent(QEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    void reload();
    void store();

    TextListEditor *m_names;
    QStringList m_shown;
};
