/*
 * Shows the camera and scanner texts, the lens and the capture date of the chosen items in a form,
 * and collects edits in m_change. Fields report each edit through callbacks, which add a value to
 * the change or take it out again if it equals the original. When the dialog is accepted with a
 * change that isn't empty, the same change is applied to all items. Where items differ, a field
 * starts empty with a placeholder.
 */
#include "editing/panels/exifeditor.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/editors.texts.h"
#include "controls/editors/pickerfield.h"
#include "core/text/common.texts.h"
#include "editing/panels/panelparts.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/valueeditors.h"

#include <QApplication>
#include <QFormLayout>

static constexpr struct {
    TextID title;
    ExifText::Code code;
} exifTexts[] = {
    {Text::CameraMaker, ExifText::CameraMake},
    {Text::CameraModel, ExifText::CameraModel},
    {Text::Software, ExifText::Software},
    {Text::Description, ExifText::ImageDescription},
    {Text::Artist, ExifText::Artist},
    {Text::Copyright, ExifText::Copyright},
    {Text::Comment, ExifText::UserComment},
};

// If people restore a field's original text, it doesn't count as a change. Otherwise, a text that was typed
// and deleted again would erase the different values of many files.
TavEXIFEditor::TavEXIFEditor(const ItemList &items)
    : QDialog(QApplication::activeWindow())
    , m_items(items)
    , m_date(new DatePickerControl)
{
    setWindowTitle(Text::ExifEditorTitle());
    QFormLayout *form = valueForm();
    const auto add = [&](TextID title, const std::function<QString(const VextalItem &)> &value,
                         const std::function<void(const std::optional<QString> &)> &changed) {
        const std::optional<QString> common = commonText(items, value);
        const QString before = common.value_or(QString());
        // If all items share "Canon", clearing the field passes on an empty text, which counts as
        // a change. Typing "Canon" again passes on nothing, which withdraws it.
        const auto take = [=](const QString &text) {
            changed(text == before ? std::nullopt : std::optional(text));
        };
        KVItemPickerTextField *field = textEditor("EXIF " + title(), before, take);
        field->setPlaceholderText(common ? QString() : Text::DifferentValues());
        addValueRow(form, title(), field);
    };
    for (const auto &[title, code] : exifTexts)
        add(
            title, [code](const VextalItem &item) { return item.exifTag(code); },
            [this, code](const std::optional<QString> &text) {
                // Remove the former entry first, so that restoring the original text leaves no
                // trace of earlier typing in the change.
                m_change.exifTexts.remove(code);
                if (text)
                    m_change.exifTexts.insert(code, *text);
            });
    // The lens has its own optional in the change, so one assignment both sets and withdraws it.
    add(
        Text::Lens, [](const VextalItem &item) { return item.exifTag(ExifTag::LensName); },
        [this](const std::optional<QString> &text) { m_change.lens = text; });
    addDate(form);

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(headingOf(items, Text::ExifEditorNote()));
    column->addLayout(form);
    column->addStretch();
    addDialogButtons(*this, column, Text::WriteMetadata());
    resize(64 * fontMetrics().horizontalAdvance('0'), sizeHint().height());
}

void TavEXIFEditor::addDate(QFormLayout *form)
{
    // This text form has no milliseconds, so dates that differ only in fractions of a second count
    // as equal, and the first item's date is shown for all.
    const auto dateOf = [](const VextalItem &item) { return item.EXIFCrDate().toString(Qt::ISODate); };
    if (commonText(m_items, dateOf))
        m_date->setDateValue(m_items.first()->EXIFCrDate());
    else
        m_date->setPlaceholderText(Text::DifferentValues());
    m_date->keepsWrongText = true;
    // The starting value is read back from the control after it was filled, so both sides of the
    // comparison come from the same source. Clearing an existing date puts an invalid date into
    // the change, which differs from having no change.
    m_date->dateChanged = [this, before = m_date->dateValueCanBeNULL()] {
        const QDateTime date = m_date->dateValueCanBeNULL();
        m_change.captureDate = date == before ? std::nullopt : std::optional(date);
    };
    addValueRow(form, Text::CaptureDate(), m_date);
}

void TavEXIFEditor::accept()
{
    // Finish the pending input first, because only then does isInEdit() tell whether the date was
    // accepted. If it wasn't, the dialog stays open with the focus on the date.
    m_date->endEditing();
    if (m_date->isInEdit())
        m_date->setFocus();
    else
        QDialog::accept();
}

void TavEXIFEditor::editEXIFDataForItems(const ItemList &items)
{
    // The heading and commonText() read the first item, so the dialog needs at least one.
    if (items.isEmpty())
        return;
    TavEXIFEditor editor(items);
    if (askAbout(items, editor) && !editor.m_change.isEmpty())
        changeItems(items, {Text::WritingMetadata, Text::ToWriteMetadata},
            [&editor](const VextalItem &) { return editor.m_change; });
}
