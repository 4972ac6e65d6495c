/*
 * Builds a pane from plain descriptions: columns contain groups, and groups contain rows. The
 * SettingRow functions create the controls, mostly already bound to a preference, and
 * `settingsPane` then passes each group to `addGroup`, which gets the layout of each row from
 * `layoutOfRow`. The widgets of a row have no parent until that layout is added to a panel, so a
 * row can be used for one pane only.
 */
#include "controls/settings/settingspane.h"

#include "controls/displays/roundview.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settings.texts.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QSlider>
#include <QSpinBox>
#include <QStyle>

namespace {
constexpr int betweenGroups = 14, betweenControls = 6;

class GroupPanel : public QWidget {
protected:
    void paintEvent(QPaintEvent *) override { paintRoundedSection(this); }
};

// Measures in digits of the control's own font, so the width grows with the text size: 15 digits
// of 8 pixels make 120. It returns the control's own type so that calls can be nested.
template <typename Control>
Control *asWideAs(int letters, Control *control)
{
    control->setFixedWidth(control->fontMetrics().horizontalAdvance('0') * letters);
    return control;
}

// Aligns a note with the title of a check box, not with its box.
int indentOfWords(const QWidget *lead)
{
    if (!qobject_cast<const QCheckBox *>(lead))
        return 0;
    return lead->style()->pixelMetric(QStyle::PM_IndicatorWidth)
        + lead->style()->pixelMetric(QStyle::PM_CheckBoxLabelSpacing);
}

QLayout *layoutOfRow(const SettingRow &row)
{
    auto *line = new QHBoxLayout;
    line->setSpacing(2 * betweenControls);
    // Gives every row the same minimum height, whether or not it has a control on the right.
    line->addStrut(row.lead->fontMetrics().height() + 6);
    // The lead takes all spare width, which pushes the control to the right edge.
    line->addWidget(row.lead, 1);
    if (row.control)
        line->addWidget(row.control);
    if (!row.note)
        return line;
    // The note is also set as the accessible description of the widget that people operate: the
    // control, or the lead if there is no control.
    QWidget *note = smallPrint(row.note());
    note->setContentsMargins(indentOfWords(row.lead), 0, 0, 2);
    (row.control ? row.control : row.lead)->setAccessibleDescription(row.note());
    auto *lines = new QVBoxLayout;
    lines->setSpacing(row.control ? 3 : 0);
    lines->addLayout(line);
    lines->addWidget(note);
    return lines;
}

void addGroup(QVBoxLayout *column, const SettingGroup &group)
{
    auto *heading = new QLabel(group.heading());
    QFont bold;
    bold.setBold(true);
    heading->setFont(bold);
    // The first heading of a column has no space above it, so all columns start at the same
    // height. This works only because isEmpty is asked before the heading is added.
    heading->setContentsMargins(2, column->isEmpty() ? 0 : betweenGroups, 0, 5);
    // The heading keeps its height, so the panel takes the spare height if another column is
    // taller.
    heading->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *panel = new GroupPanel;
    panel->setAccessibleName(group.heading());
    column->addWidget(heading);
    column->addWidget(panel);

    auto *rows = new QVBoxLayout(panel);
    rows->setContentsMargins(12, 8, 12, 8);
    rows->setSpacing(4);
    // Keeps the rows together at the top of a panel that is taller than they need.
    rows->setAlignment(Qt::AlignTop);
    for (const SettingRow &row : group.rows)
        rows->addLayout(layoutOfRow(row));
}
}

SettingRow SettingRow::checkBox(TextID text, const Pref<bool> &preference)
{
    // The check box is the lead and brings its own title, so there is no separate control.
    return {bound(new QCheckBox(text()), preference)};
}

SettingRow SettingRow::checkBox(TextID text, const Pref<int> &preference)
{
    return {bound(new QCheckBox(text()), preference)};
}

SettingRow SettingRow::text(const QString &title, const Pref<QString> &preference)
{
    return titled(title, asWideAs(26, bound(new QLineEdit, preference)));
}

SettingRow SettingRow::number(TextID title, const Pref<int> &preference, TextID unit)
{
    auto *field = new QSpinBox;
    // Without a unit, the TextID is null and must not be called.
    if (unit)
        field->setSuffix(' ' + unit());
    return titled(title(), asWideAs(15, bound(field, preference)));
}

SettingRow SettingRow::percent(TextID title, const Pref<int> &preference)
{
    QAbstractSlider *slider = asWideAs(15, bound(new QSlider(Qt::Horizontal), preference));
    // `titled` gives its name to the widget that contains both parts, so the slider needs its own.
    slider->setAccessibleName(title());
    // The fixed width keeps the slider in place when the number gets longer, for example from 5 to
    // 100.
    auto *value = asWideAs(6, new QLabel);
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // The label follows the preference, not the slider. It still changes during a drag because the
    // slider stores each value at once, and it also shows changes made elsewhere.
    preference.follow(value, [value](int percent) { value->setText(Text::PercentValue(percent)); });
    return titled(title(), sideBySide({slider, value}));
}

SettingRow SettingRow::titled(const QString &title, QWidget *control)
{
    auto *label = new QLabel(title);
    // Lets a shortcut letter in the title move the focus to the control.
    label->setBuddy(control);
    control->setAccessibleName(title);
    return {label, control};
}

SettingRow SettingRow::readAtStart() const
{
    // Replaces a note that the row already has, as a row holds only one.
    return withNote(Text::AppliesAtNextStart);
}

QWidget *settingsPane(const std::vector<SettingsColumn> &columns)
{
    auto *pane = new QWidget;
    auto *across = new QHBoxLayout(pane);
    across->setContentsMargins({});
    across->setSpacing(betweenGroups + 2);
    for (const SettingsColumn &groups : columns) {
        auto *column = new QVBoxLayout;
        column->setSpacing(0);
        // Equal stretch factors divide the width evenly among the columns.
        across->addLayout(column, 1);
        for (const SettingGroup &group : groups)
            addGroup(column, group);
    }
    return pane;
}

static QWidget *inOneLine(
    QBoxLayout::Direction direction, int spacing, std::initializer_list<QWidget *> parts)
{
    auto *all = new QWidget;
    auto *line = new QBoxLayout(direction, all);
    line->setContentsMargins({});
    line->setSpacing(spacing);
    // The layout already belongs to `all`, so each part becomes its child and is deleted with it.
    for (QWidget *part : parts)
        line->addWidget(part);
    return all;
}

QWidget *oneBelowAnother(std::initializer_list<QWidget *> panes)
{
    return inOneLine(QBoxLayout::TopToBottom, betweenGroups, panes);
}

QWidget *sideBySide(std::initializer_list<QWidget *> controls)
{
    return inOneLine(QBoxLayout::LeftToRight, betweenControls, controls);
}

QWidget *smallPrint(const QString &text)
{
    auto *label = new QLabel(text);
    // Otherwise, QLabel could take text that looks like HTML for markup.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setForegroundRole(QPalette::PlaceholderText);
    QFont small;
    // fontInfo gives a size in points even if the font was set in pixels, where QFont itself would
    // return -1. A size of 10 becomes 9.
    small.setPointSizeF(label->fontInfo().pointSizeF() * 0.9);
    label->setFont(small);
    return label;
}
