/*
 * Shifts the capture dates of several items by one common amount of time. The static entry
 * function builds the dialog, gives up if no item has a date, and after confirmation hands
 * changeItems() a function that computes each item's new date. The direction box and the number
 * fields feed seconds(), which serves both the preview and the final change, so people get the
 * shift that they saw. The direction is remembered between uses, but the amount isn't.
 */
#include "editing/panels/adjustdates.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "core/base/localeformats.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "editing/panels/panelparts.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/valueeditors.h"

#include <QApplication>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

static const Pref<QString> signOfShift{"exifDateEditorPlusMinus3", "+"};

// The order must match m_parts, since seconds() pairs them by position. The largest shift is
// 99,999 days, 23:59:59, or 8,639,999,999 seconds, which doesn't fit into 32 bits.
static constexpr struct {
    TextID title;
    int most;
    qint64 seconds;
} partsOfShift[] = {
    {Text::DaysOfShift, 99'999, 86'400},
    {Text::HoursOfShift, 23, 3600},
    {Text::MinutesOfShift, 59, 60},
    {Text::SecondsOfShift, 59, 1},
};

static QString dateText(const QDateTime &date)
{
    return date.toString(numericDateFormat(QLocale()) + "  HH:mm:ss");
}

VXEXIFAdjustDates::VXEXIFAdjustDates(const ItemList &items)
    : QDialog(QApplication::activeWindow())
    , m_direction(new QComboBox)
    , m_before(new QLabel)
    , m_after(new QLabel)
{
    setWindowTitle(Text::AdjustDatesTitle());
    const auto dated =
        std::ranges::find_if(items, [](const ItemRef &item) { return item->EXIFCrDate().isValid(); });
    // Null means that no item has a date. The constructor then stops before it builds the window,
    // so callers must test m_example before they show the dialog or call showExample().
    m_example = dated == items.end() ? nullptr : *dated;
    if (!m_example)
        return;

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(headingOf(items, Text::AdjustDatesNote()));
    column->addLayout(shiftLine());
    QFormLayout *example = valueForm();
    addValueRow(example, m_example->name(), m_before);
    addValueRow(example, Text::DateAfter(), m_after);
    column->addLayout(example);
    m_accept = addDialogButtons(*this, column, Text::AdjustDates());
    // Comes after the buttons are added, so that the accept button starts disabled while the shift
    // is zero.
    showExample();
    m_parts.first()->setFocus();
}

QLayout *VXEXIFAdjustDates::shiftLine()
{
    m_direction->addItem(Text::ShiftForward(), "+");
    m_direction->addItem(Text::ShiftBack(), "-");
    // The comparison gives index 0 or 1, which matches the order in which the two directions were
    // added.
    m_direction->setCurrentIndex(signOfShift.get() == "-");
    m_direction->setAccessibleName(Text::DirectionOfShift());
    connect(m_direction, &QComboBox::currentIndexChanged, this, [this] { showExample(); });

    auto *line = new QGridLayout;
    line->addWidget(m_direction, 1, 0);
    for (const auto &part : partsOfShift) {
        auto *field = new QSpinBox;
        field->setRange(0, part.most);
        field->setAccessibleName(part.title());
        connect(field, &QSpinBox::valueChanged, this, [this] { showExample(); });
        m_parts << field;
        // The field is already in m_parts, so the first one gets column 1, next to the direction
        // box in column 0.
        line->addWidget(new QLabel(part.title()), 0, int(m_parts.size()));
        line->addWidget(field, 1, int(m_parts.size()));
    }
    return line;
}

qint64 VXEXIFAdjustDates::seconds() const
{
    // For example, 1 day, 2 hours and 30 seconds give 86,400 + 7,200 + 30 = 93,630, or -93,630
    // when shifting back.
    qint64 sum = 0;
    for (qsizetype part = 0; part < m_parts.size(); ++part)
        sum += m_parts[part]->value() * partsOfShift[part].seconds;
    return m_direction->currentData() == "-" ? -sum : sum;
}

void VXEXIFAdjustDates::showExample()
{
    const QDateTime date = m_example->EXIFCrDate();
    m_before->setText(dateText(date));
    m_after->setText(dateText(date.addSecs(seconds())));
    if (m_accept)
        m_accept->setEnabled(seconds() != 0);
}

void VXEXIFAdjustDates::showEXIFAdjustDateWindowForFiles(const ItemList &items)
{
    VXEXIFAdjustDates dialog(items);
    if (!dialog.m_example)
        return displayMessageAndInformation(Text::NoDatesToAdjust(), Text::NoDatesToAdjustNote());
    if (!askAbout(items, dialog))
        return;
    // Reached only after people accept, so cancelling keeps the former direction.
    signOfShift.set(dialog.m_direction->currentData().toString());
    // The shift is computed once and copied into the function, while the date is read from each
    // item. Items without a valid date return an empty change.
    changeItems(items, {Text::WritingMetadata, Text::ToWriteMetadata},
        [by = dialog.seconds()](const VextalItem &item) {
            ItemChange change;
            if (const QDateTime date = item.EXIFCrDate(); date.isValid()) {
                change.captureDate = date.addSecs(by);
                change.captureDateShift = by; // the date in the file may have changed meanwhile
            }
            return change;
        });
}
