#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/toolwindow.h"

class VXInspector;

// The information window: the inspector for any file or folder, whether or not a catalogue has it. It takes
// another one that is dropped on it.
class KVFinderInfoController : public ToolWindow {
public:
    KVFinderInfoController();
    static KVFinderInfoController &sharedController();

    void showFinderInspectorForFile(const QString &path); // null: people choose a file

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    VXInspector *const m_inspector;
    QWidget *const m_footer; // with what can be done with the file
    QString m_path;
    ItemRef m_file;
};
