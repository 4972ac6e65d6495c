#pragma once

#include "controls/dialogs/toolwindow.h"

class QLabel;
class QPlainTextEdit;
class VextalItem;

// Shows the comments in a catalog or folder, each once, so that people can read and copy them.
class TavReportGenerator : public ToolWindow {
public:
    TavReportGenerator();
    static void reportCommentsForItemsInFolder(const VextalItem &folder); // reuses an open window

private:
    void show(const VextalItem &folder, const QString &comments);

    QLabel *const m_label;
    QPlainTextEdit *const m_result;
};
