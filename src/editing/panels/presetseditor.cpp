/*
 * Manages metadata presets: a list on the left to add, rename, remove and import them, and a form
 * on the right that saves edits to the selected one. The presets themselves belong to the engine.
 * Its notification and each activation of the window lead to reload(), which updates the list and
 * then calls showPreset(). The form is rebuilt only if the selected name or its content differs
 * from m_shownName and m_shownPreset, so store() keeps the latter up to date to leave the form
 * alone while people type.
 */
#include "editing/panels/presetseditor.h"

#include "catalog/changes/presetsengine.h"
#include "catalog/database/database.h"
#include "catalog/records/metadatachange.h"
#include "catalog/records/metadatafields.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/colorview.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/listbuttons.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/valueeditors.h"
#include "metadata/xmp/xmppreset.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QSignalBlocker>

// The name under which the engine knows the preset. The visible text changes as soon as people
// edit a row, so it can't serve to look up the preset.
static constexpr int storedName = Qt::UserRole;

static VXXMPPresetsEngine &engine()
{
    return VXXMPPresetsEngine::singleton();
}

// Returns the annotation names of the database, and any others that the preset uses.
static QStringList annotationNames(const QString &lines)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    QStringList names = database ? database->annoationsFieldNames() : QStringList();
    // Names used by the preset but missing in the database get a field too, so their values stay
    // visible and can be edited.
    for (const QString &line : componentLines(lines)) {
        if (const QString name = annotationFieldName(line); !name.isEmpty() && !names.contains(name))
            names << name;
    }
    return names;
}

static QString annotationValue(const QString &lines, const QString &name)
{
    // If a name occurs more than once, the first line counts. A name without a line gives a null
    // text.
    for (const QString &line : componentLines(lines)) {
        if (annotationFieldName(line) == name)
            return annotationFieldValue(line);
    }
    return {};
}

VXXMPPresetsEditorGUI::VXXMPPresetsEditorGUI()
    : ToolWindow(keys)
    , m_list(new QListWidget)
    , m_form(new QScrollArea)
{
    setWindowTitle(Text::PresetsTitle());
    m_form->setFrameShape(QFrame::NoFrame);
    m_form->setWidgetResizable(true);
    m_form->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_form->setAccessibleName(Text::ValuesOfPreset());

    auto *line = new KVColorView(&KVAppearance::dividerColor);
    line->setFixedWidth(1);
    auto *across = new QHBoxLayout(this);
    across->setContentsMargins({});
    across->setSpacing(0);
    across->addWidget(listAndButtons());
    across->addWidget(line);
    across->addWidget(m_form, 1);
    resize(86 * fontMetrics().horizontalAdvance('0'), 34 * fontMetrics().height());

    connect(m_list, &QListWidget::itemSelectionChanged, this, &VXXMPPresetsEditorGUI::showPreset);
    // This signal is also emitted when code changes a row, not just when people do. Such code must
    // block the list's signals, or it would start a rename.
    connect(m_list, &QListWidget::itemChanged, this,
        [this](const QListWidgetItem *item) { renamePreset(m_list->row(item)); });
    Notifications::center().observe(
        Notify::PresetsChanged, this, [this](const QString &added) { reload(added); });
}

QWidget *VXXMPPresetsEditorGUI::listAndButtons()
{
    m_list->setAccessibleName(Text::PresetsTitle());
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->viewport()->setAutoFillBackground(false);
    const QList<QWidget *> buttons = addAndRemoveButtons(
        m_list, {Text::AddPreset, [this] { addPreset(); }}, {Text::RemovePreset, [this] { removePreset(); }});
    QPushButton *import = plainButton(Text::ImportPreset(), [this] { chooseFileToImport(); });

    auto *side = new QWidget;
    auto *column = new QVBoxLayout(side);
    column->setContentsMargins(8, 8, 8, 8);
    column->addWidget(m_list, 1);
    column->addLayout(buttonLine(buttons, {import}));
    side->setFixedWidth(30 * fontMetrics().horizontalAdvance('0'));
    return side;
}

// Someone else may have changed the folder while another window was active.
void VXXMPPresetsEditorGUI::changeEvent(QEvent *event)
{
    ToolWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        reload();
}

void VXXMPPresetsEditorGUI::showEvent(QShowEvent *)
{
    reload();
}

QString VXXMPPresetsEditorGUI::selectedPreset() const
{
    const QList<QListWidgetItem *> selected = m_list->selectedItems();
    // Returns a null text if nothing is selected, which callers test with isNull().
    return selected.isEmpty() ? QString() : selected.first()->data(storedName).toString();
}

void VXXMPPresetsEditorGUI::reload(const QString &select)
{
    // Without an argument, the current selection is kept. It must be read before the list is
    // cleared below.
    const QString selected = select.isNull() ? selectedPreset() : select;
    const QStringList names = engine().presets();
    QStringList shown;
    for (int row = 0; row < m_list->count(); ++row)
        shown << m_list->item(row)->data(storedName).toString();
    // Rows are left alone if the names are the same, because reload() runs at each activation and
    // rebuilding would end the editing of a name.
    if (shown != names) {
        // Filling the rows would otherwise emit itemChanged() and call renamePreset(). The block
        // ends with these braces, so selecting a row below emits signals again.
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        for (const QString &name : names) {
            auto *row = new QListWidgetItem(name, m_list);
            row->setFlags(row->flags() | Qt::ItemIsEditable);
            row->setSizeHint({0, fontMetrics().height() + 8});
            row->setData(storedName, name);
        }
    }
    // If the selected preset is gone, the first one is selected: with "B" missing from A and C,
    // indexOf() gives -1 and the row becomes 0. An empty list gets -1, which means no row.
    const qsizetype row = names.isEmpty() ? -1 : qMax<qsizetype>(0, names.indexOf(selected));
    m_list->setCurrentRow(int(row));
    // Called directly as well, because no selection signal comes if the row stays the same while
    // its content has changed.
    showPreset();
}

void VXXMPPresetsEditorGUI::showPreset()
{
    const QString name = selectedPreset(), preset = name.isNull() ? name : engine().copyPresetByName(name);
    // Keeps the form, with its focus and cursor, if it already shows this content. The first call
    // has no widget yet and always builds one.
    if (m_form->widget() && name == m_shownName && preset == m_shownPreset)
        return;
    m_shownName = name;
    m_shownPreset = preset;
    fillForm(name, preset);
}

void VXXMPPresetsEditorGUI::fillForm(const QString &name, const QString &preset)
{
    auto *page = new QWidget;
    QVBoxLayout *column = windowColumn(page);
    column->addWidget(smallPrint(name.isNull() ? Text::NoPresetsNote()
            : preset.isNull()                  ? Text::PresetUnreadable()
                                               : Text::PresetNote()));
    QFormLayout *form = valueForm();
    column->addLayout(form);
    column->addStretch();
    for (const MetadataField &field : metadataFields()) {
        // Without a readable preset, the page has just the note that explains why.
        if (preset.isNull())
            break;
        const QString value = PMRStringSimpleXMLParserFindData(preset, field.preset);
        if (field.form != MetadataField::Form::Annotations) {
            // The name is copied into the callback, so a page goes on saving to its own preset
            // even after another one has been selected.
            addValueRow(form, field.title(),
                valueEditor(field, value, [=, this](const QString &now) { store(name, field.preset, now); }));
            continue;
        }
        // All annotations are stored in one element, so their fields share this text. With a copy
        // for each field, editing a second annotation would write back the old value of the first.
        const auto lines = std::make_shared<QString>(value);
        for (const QString &annotation : annotationNames(value)) {
            const auto changed = [=, this](const QString &now) {
                *lines = changedAnnotations(*lines, {{annotation, now}});
                store(name, field.preset, *lines);
            };
            addValueRow(
                form, annotation, textEditor(annotation, annotationValue(value, annotation), changed));
        }
    }
    // Delete the old page later, because it still saves the text being typed to its own preset.
    if (QWidget *former = m_form->takeWidget())
        former->deleteLater();
    // The former page had to be taken out first, because setWidget() immediately deletes a widget
    // that the area still holds.
    m_form->setWidget(page);
    m_form->viewport()->setAutoFillBackground(false);
    // Must come after setWidget(), which turns the filling of the background on.
    page->setAutoFillBackground(false);
}

void VXXMPPresetsEditorGUI::store(const QString &name, const QString &element, const QString &value)
{
    // Replaces one element in the preset's text that the engine passes in. The shown copy is
    // updated along with it, but only for the preset on display, since a page about to be deleted
    // may still save to another one.
    const Result error = engine().changePreset(name, [&](QString &preset) {
        setValueInPreset(preset, element, value);
        if (name == m_shownName)
            m_shownPreset = preset;
    });
    if (!error)
        return;
    // The function above may already have put the unsaved text here. Once cleared, it differs from
    // any preset text that can be read, so reload() rebuilds the form from the stored values.
    m_shownPreset.clear(); // the form no longer matches the file
    ioErrorNameRef(Text::ToSavePreset, error, name);
    reload();
}

void VXXMPPresetsEditorGUI::addPreset()
{
    if (const Result error = engine().addPresetWithFreeName(emptyPreset(), Text::NewPreset()))
        return ioErrorNameRef(Text::ToAddPreset, error, Text::NewPreset());
    m_list->setFocus();
    // Edits the current row, so this relies on the notification about the new preset having
    // reached reload(), which selects it.
    m_list->editItem(m_list->currentItem());
}

void VXXMPPresetsEditorGUI::renamePreset(int row)
{
    const QString before = m_list->item(row)->data(storedName).toString();
    const QString name = m_list->item(row)->text().trimmed();
    // An empty or unchanged name never reaches the engine. Changing "Trip" to " Trip " counts as
    // unchanged after trimming, and the row gets its former text back below.
    const Result error =
        name == before || name.isEmpty() ? Result(Result::Ok) : engine().renamePreset(before, name);
    if (error == Result::BadParameter)
        displayMessageAndInformation(Text::PresetNameUnfit(name), Text::PresetNameRule());
    else if (error)
        ioErrorNameRef(Text::ToRenamePreset, error, before);
    if (error || name == before || name.isEmpty()) {
        // Without this, restoring the text would emit itemChanged() and call this method again.
        const QSignalBlocker quiet(m_list);
        m_list->item(row)->setText(before);
    }
}

void VXXMPPresetsEditorGUI::removePreset()
{
    const QString name = selectedPreset();
    // Asks for confirmation only if a preset is selected. The row isn't removed here; that is left
    // to reload().
    if (name.isNull() || !confirm(Text::RemovePresetQuestion(name), Text::RemovePresetNote(), Text::Delete))
        return;
    if (const Result error = engine().deletePreset(name))
        ioErrorNameRef(Text::ToRemovePreset, error, name);
}

void VXXMPPresetsEditorGUI::chooseFileToImport()
{
    const QString path =
        QFileDialog::getOpenFileName(this, Text::ChooseXmpFile(), {}, Text::XmpFiles() + " (*.xmp *.XMP)");
    if (!path.isEmpty())
        importXMPFilePreset(path);
}

void VXXMPPresetsEditorGUI::importXMPFilePreset(const QString &path)
{
    // 16 × 1,048,576 = 16,777,216 bytes, passed on as the limit for loading.
    constexpr quint64 largestFile = 16 << 20;
    // Only the last extension is dropped, so "Trip.2.xmp" suggests the name "Trip.2".
    const QString name = QFileInfo(path).completeBaseName();
    QByteArray packet;
    if (const int error = feLoadFile(path, &packet, largestFile))
        return ioErrorNameRef(Text::ToImportPreset, error, name);
    // A null result means that the file was read but gave no preset, so people get a different
    // message than for a file error.
    const QString preset = xmpConvertXMPtoTavrolindPresetXML(packet);
    if (preset.isNull())
        return displayMessageAndInformation(Text::NoPresetInFile(name), Text::NoPresetInFileNote());
    if (const Result error = engine().addPresetWithFreeName(preset, name))
        ioErrorNameRef(Text::ToImportPreset, error, name);
}
