#pragma once

#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <vector>

class QWidget;

// A line of a settings pane. The functions make its widgets, bound to the preference (bindings.h); they
// belong to the pane that is then made of it.
struct SettingRow {
    QWidget *lead = nullptr; // on the left: a title, a check box, or what takes the whole line
    QWidget *control = nullptr; // on the right; may be missing
    TextID note = {}; // in small print below both

    static SettingRow checkBox(TextID text, const Pref<bool> &preference);
    static SettingRow checkBox(TextID text, const Pref<int> &preference);
    static SettingRow text(const QString &title, const Pref<QString> &preference);
    static SettingRow number(TextID title, const Pref<int> &preference, TextID unit = {});
    static SettingRow percent(TextID title, const Pref<int> &preference); // a slider, and its value
    static SettingRow titled(const QString &title, QWidget *control); // any other control

    SettingRow withNote(TextID text) const { return {lead, control, text}; }
    SettingRow readAtStart() const; // says so
};

struct SettingGroup {
    TextID heading;
    std::vector<SettingRow> rows;
};
using SettingsColumn = std::vector<SettingGroup>;

// Columns of equal width side by side, in which each group is a panel under its heading. It has no margins.
//
//     settingsPane({{{Text::Views, {SettingRow::number(Text::TextSize, Prefs::viewTextSize)}}}});
QWidget *settingsPane(const std::vector<SettingsColumn> &columns);

QWidget *oneBelowAnother(std::initializer_list<QWidget *> panes);
QWidget *sideBySide(std::initializer_list<QWidget *> controls); // where a row has several
QWidget *smallPrint(const QString &text); // in the scheme's secondary colour; it wraps
