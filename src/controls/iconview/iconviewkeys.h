#pragma once

#include "controls/commands/itemkeys.h"

#include <QDeadlineTimer>
#include <QString>

class QSRIconView;

// What the keys do in the icon grid: they move the selection, scroll, select by the letters typed, and give
// the delegate its commands.
class IconViewKeys {
public:
    explicit IconViewKeys(QSRIconView &view);

    // Whether the key is used up.
    bool handle(const QKeyEvent &event);
    bool handleTab(const QKeyEvent &event);

private:
    bool handleAltKey(int key);
    bool handleOwnKey(int key, bool shift);
    void moveSelection(int step, bool extend);
    bool typeSelect(const QKeyEvent &event);

    QSRIconView &m_view;
    ItemKeyCommands m_commands;
    QString m_typed;
    QDeadlineTimer m_typing; // until when a key continues what was typed
};
