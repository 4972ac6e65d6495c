/*
 * Builds the pane that edits label names and colors, and moves them to and from XML files. The
 * fields are tied directly to the preferences, so there is no step that applies them. Import and
 * export ask for a path and hand it to loadLabelsFromXML() and saveLabelsToXML(), which go through
 * LabelFile and the preferences and don't touch the widgets.
 */
#include "app/settings/panes.h"

#include "app/settings/labelfile.h"
#include "app/settings/settings.texts.h"
#include "catalog/records/catalogprefs.h"
#include "controls/dialogs/savedialog.h"
#include "controls/fields/colorwell.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "core/text/common.texts.h"

#include <QFileDialog>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>

void saveLabelsToXML(const QString &path)
{
    if (const Result error = feSaveFile(path, LabelFile::ofPreferences().encode()))
        ioErrorNameRef(Text::ToSaveLabels, error, QFileInfo(path).fileName());
}

void loadLabelsFromXML(const QString &path)
{
    // 1 << 20 is 1,048,576 bytes, far more than a list of labels needs.
    constexpr quint64 largestFile = 1 << 20;
    const QString name = QFileInfo(path).fileName();
    QByteArray bytes;
    // OutOfMemory is not reported as a read error. The code goes on with what is in the bytes, and
    // if no label comes out of them, people get the alert about a file without labels.
    if (const int error = feLoadFile(path, &bytes, largestFile); error && error != Result::OutOfMemory)
        return ioErrorNameRef(Text::ToReadLabels, error, name);
    const LabelFile file = LabelFile::decode(bytes);
    // Stored before the alerts, so a short file still counts: one with 6 labels changes labels 1
    // to 6, leaves the others, and the alert then says so.
    file.storeInPreferences();
    if (file.labels.isEmpty())
        runAlert({Text::NoLabelFile(name), {}, {}});
    else if (file.labels.size() < Prefs::labelCount)
        runAlert({Text::LabelFileIsShort(name, file.labels.size(), Prefs::labelCount),
            Text::OtherLabelsStay(), {}});
}

static void importLabels(QWidget *parent)
{
    const QString path = QFileDialog::getOpenFileName(
        parent, Text::LabelsPane(), QDir::homePath(), Text::LabelsPane() + " (*.xml)");
    // The path is null if people cancel.
    if (!path.isNull())
        loadLabelsFromXML(path);
}

static void exportLabels(QWidget *parent)
{
    const QString path = askWhereToSave(parent,
        {.title = Text::LabelsPane(),
            .folder = QDir::homePath(),
            .name = "labels",
            .suffix = "xml",
            .kind = Text::LabelsPane()});
    if (!path.isNull())
        saveLabelsToXML(path);
}

static void setDefaultLabels()
{
    for (int label = 1; label <= Prefs::labelCount; ++label) {
        Prefs::labelName(label).reset();
        Prefs::labelColor(label).reset();
    }
}

static QWidget *labelFields()
{
    constexpr int labelsInColumn = 5;
    auto *fields = new QWidget;
    auto *grid = new QGridLayout(fields);
    grid->setContentsMargins(0, 4, 0, 4);
    grid->setHorizontalSpacing(20);
    grid->setVerticalSpacing(8);
    for (int label = 1; label <= Prefs::labelCount; ++label) {
        TavColorWell *color = bound(new TavColorWell, Prefs::labelColor(label));
        color->setAccessibleName(Text::ColorOfLabel(label));
        QLineEdit *name = bound(new QLineEdit, Prefs::labelName(label));
        name->setAccessibleName(Text::NameOfLabel(label));
        // Fills the columns from top to bottom. Label 7 goes to row (7 - 1) % 5 = 1 and column (7
        // - 1) / 5 = 1, so it is the second in the second column.
        grid->addWidget(
            sideBySide({color, name}), (label - 1) % labelsInColumn, (label - 1) / labelsInColumn);
    }
    return fields;
}

PreferencesPane labelsPane()
{
    QWidget *pane = settingsPane({{
        {Text::LabelsGroup, {{labelFields()}}},
        {Text::LabelOptionsGroup,
            {
                SettingRow::checkBox(Text::UseColorLabels, Prefs::useColorLabels),
                SettingRow::checkBox(Text::ReadColorLabels, Prefs::readColorLabels)
                    .withNote(Text::ReadColorLabelsNote),
            }},
    }});
    // The window gives the focus to the page, which passes it to this pane. From here it goes on
    // to a text field.
    pane->setFocusProxy(pane->findChild<QLineEdit *>());
    // The buttons keep a plain pointer to the pane as the parent of their dialogs, so they must
    // not outlive it. makePage() puts both into the same page.
    return {pane,
        {
            plainButton(Text::ImportLabels.withEllipsis(), [pane] { importLabels(pane); }),
            plainButton(Text::ExportLabels.withEllipsis(), [pane] { exportLabels(pane); }),
            plainButton(Text::RestoreDefaults(), setDefaultLabels),
        }};
}
