#pragma once

#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <vector>

class QWidget;

// A row of a settings pane. These functions create its widgets and connect them to the preference
// (bindings.h). The widgets belong to the pane that you then create from the rows.
struct SettingRow {
    QWidget *lead = nullptr; // on the left: a title, a check box, or a widget that fills the whole row
    QWidget *control = nullptr; // on the right; can be null
    TextID note = {}; // small text below both

    static SettingRow checkBox(TextID text, const Pref<bool> &preference);
    static SettingRow checkBox(TextID text, const Pref<int> &preference);
    static SettingRow text(const QString &title, const Pref<QString> &preference);
    static SettingRow number(TextID title, const Pref<int> &preference, TextID unit = {});
    static SettingRow percent(TextID title, const Pref<int> &preference); // a slider with its value
    static SettingRow titled(const QString &title, QWidget *control); // any other control

    SettingRow withNote(TextID text) const { return {lead, control, text}; }
    SettingRow readAtStart() const; // adds a note that the setting takes effect after a restart
};

struct SettingGroup {
    TextID heading;
    std::vector<SettingRow> rows;
};
using SettingsColumn = std::vector<SettingGroup>;

// Creates a pane of columns with equal widths. Each group is a panel with a heading. The pane has no margins.
//
//     settingsPane({{{Text::Views, {SettingRow::number(Text::TextSize, Prefs::viewTextSize)}}}});
QWidget *settingsPane(const std::vector<SettingsColumn> &columns);

QWidget *oneBelowAnother(std::initializer_list<QWidget *> panes);
QWidget *sideBySide(std::initializer_list<QWidget *> controls); // for rows with several controls
QWidget *smallPrint(const QString &text); // in the color scheme's secondary color; the text wraps
