#pragma once

#include "controls/commands/itemkeys.h"

#include <QDeadlineTimer>
#include <QString>

class QSRIconView;

// Handles keys in the icon grid: they move the selection, scroll, select items by their first letters, and
// run the delegate's commands.
class IconViewKeys {
public:
    explicit IconViewKeys(QSRIconView &view);

    // Returns true if it has handled the key.
    bool handle(const QKeyEvent &event);
    bool handleTab(const QKeyEvent &event);

private:
    bool handleAltKey(int key);
    bool handleOwnKey(int key, bool shift);
    void select(int index);
    void moveSelection(int step, bool extend);
    bool typeSelect(const QKeyEvent &event);

    QSRIconView &m_view;
    ItemKeyCommands m_commands;
    QString m_typed;
    QDeadlineTimer m_typing; // until then, a letter is added to those typed before
};
