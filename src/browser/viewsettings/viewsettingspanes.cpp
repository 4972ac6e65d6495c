/*
 * Builds the settings pane for one view style from groups of controls that are bound to
 * preferences. viewSettingsPane() starts with the rows that the tables of styles select, then adds
 * the group that only Icons, Details or List has. Controls write straight to the preferences, so
 * there is nothing to apply or cancel. The column list needs its own code to keep check boxes and
 * preferences equal in both directions.
 */
#include "browser/viewsettings/viewsettingspanes.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/listcolumns.h"
#include "browser/views/views.texts.h"
#include "browser/viewsettings/viewsettings.texts.h"
#include "catalog/items/annotationselector.h"
#include "catalog/records/catalogprefs.h"
#include "controls/look/controlsprefs.h"
#include "controls/settings/annotationmenu.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QComboBox>
#include <QHeaderView>
#include <QSpinBox>
#include <QTreeWidget>

using enum VXViewStyle;

// Packs styles into a set with one bit for each. Styles with the values 0 and 2, for example, give
// 1 | 4 = 5, and a style is in the set if & with its own bit isn't zero. The values must stay
// below 31 to fit an int.
static constexpr int in(std::initializer_list<VXViewStyle> styles)
{
    int set = 0;
    for (const VXViewStyle style : styles)
        set |= 1 << int(style);
    return set;
}
// A new style has to be added here by hand, or its pane lacks the common switches.
static constexpr int everywhere = in({Icons, List, Columns, Details, Gallery});

// The rows appear in the order of this table. A switch is offered only for the styles in its set.
static const struct {
    TextID text;
    Pref<bool> preference;
    int styles;
} switches[] = {
    {Text::ShowFileNameSuffixes, Prefs::showFilenameSuffix, everywhere},
    {Text::FoldersBeforeFiles, Prefs::sortFoldersTogether, everywhere},
    {Text::MarkOnlineItems, Prefs::markOnline, everywhere},
    {Text::NamesOnLabelColors, Prefs::colorLabelOnName, in({List})},
    {Text::ShowNamesOfPictures, Prefs::iconViewNames, in({Icons})},
    {Text::ShowRatings, Prefs::iconViewRatings, in({Icons, Gallery})},
    {Text::MarkPositions, Prefs::iconViewGeotags, in({Icons, Details, Gallery})},
    {Text::OfferQuickEdit, Prefs::iconViewQuickEdit, in({Icons, Details, Gallery})},
    {Text::DrawShadows, Prefs::iconViewShadows, in({Icons})},
};
// Gallery isn't in this set, so its pane has no row for the text size.
static constexpr int withTextSize = in({Icons, List, Columns, Details});

static SettingGroup itemsGroup(VXViewStyle style)
{
    SettingGroup group{Text::ItemsGroup, {}};
    if (withTextSize & in({style}))
        group.rows.push_back(SettingRow::number(Text::ViewTextSize, Prefs::viewTextSize, Text::PointsUnit));
    for (const auto &entry : switches) {
        if (entry.styles & in({style}))
            group.rows.push_back(SettingRow::checkBox(entry.text, entry.preference));
    }
    return group;
}

static SettingGroup belowPicturesGroup()
{
    SettingGroup group{Text::BelowPicturesGroup, {}};
    for (int row = 1; row <= Prefs::iconAnnotationCount; ++row) {
        const QString title = Text::ValueNumber(row);
        QComboBox *menu = annotationMenu(Prefs::iconAnnotation(row));
        menu->setAccessibleName(title);
        auto *lines = new QSpinBox;
        lines->setPrefix(Text::LinesPrefix());
        lines->setAccessibleName(title);
        bound(lines, Prefs::iconAnnotationLines(row));
        // Either preference posts the same notification, so views needn't observe each numbered
        // preference themselves.
        for (const AnyPref &changed :
            std::initializer_list<AnyPref>{Prefs::iconAnnotation(row), Prefs::iconAnnotationLines(row)})
            changed.observe(menu, [] { Notifications::center().post(Notify::IconViewSettingsChanged); });
        group.rows.push_back(SettingRow::titled(title, sideBySide({menu, lines})));
    }
    return group;
}

static SettingGroup moreValuesGroup()
{
    SettingGroup group{Text::MoreValuesGroup, {}};
    for (int column = 1; column <= Prefs::detailsAnnotationCount; ++column)
        group.rows.push_back(
            SettingRow::titled(Text::ValueNumber(column), annotationMenu(Prefs::detailsAnnotation(column))));
    return group;
}

static QTreeWidgetItem *addChoice(QTreeWidgetItem *group, const ListColumn &column, QObject *owner)
{
    auto *choice = new QTreeWidgetItem(group, {column.title()});
    // This is the way from the preference to the check box. The way back is the itemChanged
    // handler in columnChoices().
    column.preference().follow(
        owner, [choice](bool on) { choice->setCheckState(0, on ? Qt::Checked : Qt::Unchecked); });
    return choice;
}

// Each group has a check box for all of its columns.
static QTreeWidget *columnChoices()
{
    auto *choices = new QTreeWidget;
    choices->setHeaderHidden(true);
    choices->setFrameShape(QFrame::NoFrame);
    choices->setAccessibleName(Text::Columns());
    choices->setUniformRowHeights(true);
    // With a font height of 16, a row is 22 pixels high and the list at least 14 * 22 = 308.
    const int rowHeight = choices->fontMetrics().height() + 6;
    choices->setMinimumHeight(14 * rowHeight);
    choices->setIndentation(16);
    QHash<const QTreeWidgetItem *, const ListColumn *> columns;
    QHash<ListColumn::Group, QTreeWidgetItem *> groups;
    // The first column is skipped, so people get no check box to turn it off.
    for (const ListColumn &column : listColumns().subspan(1)) {
        // A reference into the hash: the first column of a group finds null here and stores the
        // new item for those that follow. Groups therefore appear in the order of their first
        // columns.
        QTreeWidgetItem *&group = groups[column.group];
        if (!group) {
            group = new QTreeWidgetItem(choices, {titleOfColumns(column.group)});
            group->setSizeHint(0, {0, rowHeight}); // this determines the height of all rows
            // With auto-tristate, a click on the group checks or clears all its columns, and the
            // group shows a partial check if they differ.
            group->setFlags(group->flags() | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate);
        }
        // The pointer is used as long as the tree exists, so the columns in listColumns() must
        // stay where they are.
        columns.insert(addChoice(group, column, choices), &column);
    }
    choices->topLevelItem(0)->setExpanded(true);
    // Connected after the tree is filled, so that building it doesn't write preferences. The
    // handler keeps its own copy of the hash.
    QObject::connect(choices, &QTreeWidget::itemChanged, choices, [columns](const QTreeWidgetItem *choice) {
        const ListColumn *column = columns.value(choice);
        const bool isChecked = choice->checkState(0) == Qt::Checked;
        // Groups aren't in the hash and give null; their columns report their own changes. The
        // comparison ends the circle in which a new preference sets the check box, which calls
        // this again.
        if (column && column->isSwitchedOn() != isChecked)
            column->preference().set(isChecked);
    });
    return choices;
}

QWidget *viewSettingsPane(VXViewStyle style)
{
    SettingsColumn groups = {itemsGroup(style)};
    if (style == Icons)
        groups.push_back(belowPicturesGroup());
    if (style == Details)
        groups.push_back(moreValuesGroup());
    if (style == List)
        groups.push_back({Text::Columns, {{columnChoices()}}});
    return settingsPane({groups});
}
