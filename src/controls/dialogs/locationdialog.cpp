/*
 * Builds a form with one text field for each entry of placeFields and reads the edited text back
 * into a GeotagText. Each row keeps a field together with the member it was filled from, so
 * place() writes every text back to where it came from. The position can't be edited here, only
 * left out with the check box.
 */
#include "controls/dialogs/locationdialog.h"

#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/placefields.h"
#include "core/text/common.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

LocationDialog::LocationDialog(const GeotagText &place, const QString &question)
    : QDialog(QApplication::activeWindow())
    , m_position(place.position)
    , m_takesPosition(new QCheckBox(Text::PositionForItemsWithoutOne()))
{
    setWindowTitle(Text::PasteLocationTitle());
    QVBoxLayout *layout = windowColumn(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    auto *asked = new QLabel(question);
    asked->setTextFormat(Qt::PlainText);
    asked->setWordWrap(true);
    layout->addWidget(asked);

    QFormLayout *form = windowForm();
    for (const auto &[title, name, code] : placeFields) {
        auto *field = new QLineEdit(place.*name);
        field->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
        form->addRow(Text::WithColon(title()), field);
        m_rows.append({name, field});
    }
    // Without a position, the box is hidden and unchecked, so place() leaves the position unset.
    m_takesPosition->setVisible(place.hasPosition());
    m_takesPosition->setChecked(place.hasPosition());
    form->addRow(QString(), m_takesPosition);
    layout->addLayout(form);
    auto *note = new QLabel(Text::EmptyFieldsStay());
    note->setEnabled(false);
    layout->addWidget(note);

    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::Write());
    layout->addWidget(buttons);
}

GeotagText LocationDialog::place() const
{
    GeotagText place;
    // A field with only spaces becomes empty here, and pasteLocationInto() skips empty texts.
    for (const Row &row : m_rows)
        place.*row.name = row.field->text().trimmed();
    if (m_takesPosition->isChecked())
        place.position = m_position;
    return place;
}
