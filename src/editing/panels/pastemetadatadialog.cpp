/*
 * Lets people choose which copied values to paste. A list built once links each checkbox to a
 * stored preference and to functions that remove its values from a change. The dialog uses those
 * functions to find out which boxes have something to paste, and stores the boxes as preferences
 * when it is accepted. chosenOf() then works from the preferences alone, so call it after the
 * dialog has been accepted.
 */
#include "editing/panels/pastemetadatadialog.h"

#include "catalog/records/fields.texts.h"
#include "catalog/records/metadatafields.h"
#include "controls/dialogs/dialogparts.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "editing/panels/panels.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace {
// The values that a checkbox stands for.
struct ValuesToPaste {
    Pref<bool> areWanted;
    TextID title;
    // Holds several functions if several fields share the checkbox.
    std::vector<std::function<void(ItemChange &)>> leaveOut;
};

void leaveOutField(const MetadataField &field, ItemChange &change)
{
    using Form = MetadataField::Form;
    switch (field.form) {
    case Form::Keywords:
        change.keywords = {};
        return;
    case Form::People:
        change.people = {};
        return;
    case Form::Annotations:
        change.annotations.clear();
        return;
    case Form::Date:
        change.dateCreated.reset();
        return;
    case Form::Rating:
        change.rating.reset();
        return;
    // A label is held as a text and as an index. Both must go, or a part of it would still be
    // pasted.
    case Form::Label:
        change.label.reset();
        change.labelIndex.reset();
        return;
    default:
        change.texts.remove(field.code);
    }
}

std::vector<ValuesToPaste> makeValuesToPaste()
{
    std::vector<ValuesToPaste> values;
    for (const MetadataField &field : metadataFields()) {
        const QString key = field.copied;
        // Fields with the same key share one checkbox, which has the title of the first of them.
        // Later ones only add another function to it.
        auto place = std::ranges::find(values, key, [](const auto &value) { return value.areWanted.key(); });
        if (place == values.end())
            place = values.insert(values.end(), {Pref<bool>(key, true), field.title, {}});
        // The function keeps a reference to the field, so the fields must live as long as the
        // static list that holds these functions.
        place->leaveOut.push_back([&field](ItemChange &change) { leaveOutField(field, change); });
    }
    // The capture date is the one value here that is off until people choose it.
    const ValuesToPaste others[] = {
        {Pref<bool>("cpmFinderTags", true), Text::Tags, {[](ItemChange &change) { change.tags = {}; }}},
        {Pref<bool>("cpmComment", true), Text::Comment, {[](ItemChange &change) { change.comment.reset(); }}},
        {Pref<bool>("cpmXMPAlbums", true), Text::AlbumsOfItem,
            {[](ItemChange &change) { change.albums = {}; }}},
        {Pref<bool>("cpmGeoTag", true), Text::GPSPosition,
            {[](ItemChange &change) { change.position.reset(); }}},
        {Pref<bool>("cpmEXIFCaptureDate", false), Text::CaptureDate,
            {[](ItemChange &change) { change.captureDate.reset(); }}},
    };
    values.insert(values.end(), std::begin(others), std::end(others));
    return values;
}

const std::vector<ValuesToPaste> &valuesToPaste()
{
    // Built once, so that order and addresses stay the same. storeChoice() relies on the order,
    // and areAmong() on the addresses.
    static const std::vector<ValuesToPaste> values = makeValuesToPaste();
    return values;
}

bool areAmong(const ItemChange &change, const ValuesToPaste &values)
{
    // This checkbox stands for everything that the others don't cover.
    ItemChange rest = change;
    // Entries are told apart by address, so `values` must be an element of this list and not a
    // copy. For the comment's checkbox, for example, all other values are removed, and the box is
    // enabled if something is left.
    for (const ValuesToPaste &other : valuesToPaste()) {
        for (const auto &leaveOut : other.leaveOut) {
            if (&other != &values)
                leaveOut(rest);
        }
    }
    return !rest.isEmpty();
}
}

PasteMetadataDialog::PasteMetadataDialog(const ItemChange &copied)
    : QDialog(QApplication::activeWindow())
    , m_all(new QCheckBox(Text::AllValues()))
{
    constexpr int columns = 3;
    setWindowTitle(Text::PasteMetadataTitle());
    QVBoxLayout *layout = windowColumn(this);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(new QLabel(Text::PasteMetadataNote()));
    layout->addWidget(m_all);

    auto *grid = new QGridLayout;
    grid->setHorizontalSpacing(24);
    grid->setVerticalSpacing(6);
    // Rounds up, so 20 boxes would need (20 + 2) / 3 = 7 rows. The grid is filled column by
    // column: the box at place 8 would go to row 1 of column 1, counted from 0.
    const int rows = (int(valuesToPaste().size()) + columns - 1) / columns;
    for (const ValuesToPaste &values : valuesToPaste()) {
        auto *box = new QCheckBox(values.title());
        const int place = int(m_boxes.size());
        box->setEnabled(areAmong(copied, values));
        // Set before the signal is connected, so followBoxes() doesn't run on an unfinished list.
        // Disabled boxes show their stored choice too, and storeChoice() writes it back unchanged.
        box->setChecked(values.areWanted.get());
        connect(box, &QCheckBox::toggled, this, &PasteMetadataDialog::followBoxes);
        grid->addWidget(box, place % rows, place / rows);
        m_boxes << box;
    }
    layout->addLayout(grid);

    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::Paste());
    layout->addWidget(buttons);
    connect(this, &QDialog::accepted, this, &PasteMetadataDialog::storeChoice);
    // Uses clicked() because it isn't emitted when followBoxes() sets the state. A click can also
    // lead to the partial state, which counts as on. The state is read before the loop, since each
    // box that changes runs followBoxes(), which changes m_all.
    connect(m_all, &QCheckBox::clicked, this, [this] {
        const bool isOn = m_all->checkState() != Qt::Unchecked;
        for (QCheckBox *box : m_boxes)
            box->setChecked(box->isEnabled() ? isOn : box->isChecked());
    });
    followBoxes();
}

void PasteMetadataDialog::followBoxes()
{
    // Disabled boxes count as both on and off, so they don't influence the result. If all are
    // disabled, both tests succeed and "none" wins.
    const auto isOn = [](const QCheckBox *box) { return !box->isEnabled() || box->isChecked(); };
    const auto isOff = [](const QCheckBox *box) { return !box->isEnabled() || !box->isChecked(); };
    const bool all = std::ranges::all_of(m_boxes, isOn), none = std::ranges::all_of(m_boxes, isOff);
    m_all->setCheckState(none ? Qt::Unchecked : all ? Qt::Checked : Qt::PartiallyChecked);
}

void PasteMetadataDialog::storeChoice() const
{
    for (qsizetype i = 0; i < m_boxes.size(); ++i)
        valuesToPaste()[size_t(i)].areWanted.set(m_boxes[i]->isChecked());
}

ItemChange PasteMetadataDialog::chosenOf(ItemChange copied)
{
    // Starts from the full copy and takes away what isn't wanted, so values without a checkbox
    // stay in the change.
    for (const ValuesToPaste &values : valuesToPaste()) {
        for (const auto &leaveOut : values.leaveOut) {
            if (!values.areWanted.get())
                leaveOut(copied);
        }
    }
    return copied;
}
