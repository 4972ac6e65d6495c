#pragma once

#include "controls/dialogs/toolwindow.h"

class IgnoreListEditor;

// Settings that few people change.
class TavExpertPrefsController : public ToolWindow {
public:
    static constexpr Keys keys = {"expertWinPos"};

    TavExpertPrefsController();

protected:
    void hideEvent(QHideEvent *event) override;

private:
    void showIgnoreFilesAndFoldersSettingsWindow();

    IgnoreListEditor *m_ignoreLists = nullptr; // null until first opened
};
