#pragma once

#include "controls/dialogs/toolwindow.h"

class QVBoxLayout;

// Lists the engines that can tag pictures, so that people can choose one.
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
    QStringList m_shown; // IDs of the listed engines
};
