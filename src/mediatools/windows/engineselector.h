#pragma once

#include "controls/dialogs/toolwindow.h"

class QVBoxLayout;

// The engines that can tag pictures, of which people choose one.
class KVAutoKeywordsSelector : public ToolWindow {
public:
    static constexpr Keys keys = {"taggingEnginesFrame", "taggingEnginesWO"};

    KVAutoKeywordsSelector();

protected:
    void showEvent(QShowEvent *event) override;

private:
    void showEngines();

    QVBoxLayout *const m_column;
    QWidget *m_engines = nullptr;
    QStringList m_shown; // their IDs
};
