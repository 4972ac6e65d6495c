#pragma once

#include "controls/dialogs/toolwindow.h"

class QLabel;
class QPlainTextEdit;
class VextalItem;

// The comments of a catalogue or folder, each once, to be read and copied.
class TavReportGenerator : public ToolWindow {
public:
    TavReportGenerator();
    static void reportCommentsForItemsInFolder(const VextalItem &folder); // in the one window

private:
    void show(const VextalItem &folder, const QString &comments);

    QLabel *const m_label;
    QPlainTextEdit *const m_result;
};
