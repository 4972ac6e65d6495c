#pragma once

#include "controls/dialogs/toolwindow.h"

class TextListEditor;

// Edits the names of the annotations that everybody has who works with the open database, in their order.
// Each edit is stored at once. What files hold under a name that goes stays in them.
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
