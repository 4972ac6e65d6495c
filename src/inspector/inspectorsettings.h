/*
 * Declares a tool window with a tree of checkboxes, which its constructor fills through
 * addChoice().
 */
#pragma once

#include "controls/dialogs/toolwindow.h"

class QTreeWidget;
class QTreeWidgetItem;

// Which sections and XMP fields the inspector shows.
class VXInspectorSettingsController : public ToolWindow {
public:
    static constexpr Keys keys = {"inspectorSettingsFrame"};

    VXInspectorSettingsController();

protected:
    void showEvent(QShowEvent *event) override;

private:
    template <typename Parent>
    QTreeWidgetItem *addChoice(Parent *parent, const QString &title, const QString &id);

    QTreeWidget *const m_choices;
    // Found while the constructor fills the tree; showEvent() needs it.
    QTreeWidgetItem *m_xmp = nullptr;
};
