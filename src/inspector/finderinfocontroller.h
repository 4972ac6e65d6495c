#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/toolwindow.h"

class VXInspector;

// The information window. It shows the inspector for any file or folder, whether it has been cataloged or
// not. People can drop another file on it.
class KVFinderInfoController : public ToolWindow {
public:
    KVFinderInfoController();
    static KVFinderInfoController &sharedController();

    void showFinderInspectorForFile(const QString &path); // null lets people choose a file
    bool changesItems() const override { return true; }

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void showNameOf(const VextalItem &file);

    VXInspector *const m_inspector;
    QWidget *const m_footer; // with the commands for the file
    QString m_path;
};
