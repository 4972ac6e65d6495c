/*
 * Renames one text of a place, such as its city, in the list of places and, if people want, in the
 * catalogs or files of items. renamePlace() asks for the name and the extent, changes the list
 * first, and goes on to the items if that succeeded. NamedPlace decides what counts as the same
 * place; it keeps a copy with the old names, so the items can still be found after the list has
 * changed.
 */
#include "online/windows/places/placerenaming.h"

#include "catalog/changes/fieldsearch.h"
#include "catalog/changes/itemchange.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "online/places/placesengine.h"
#include "online/windows/places/placepanels.h"
#include "online/windows/places/places.texts.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {
// In the order of the pop-up menu in RenamePanel, because where() turns the menu's index into this
// type.
enum class RenameWhere { ListOnly, Catalogs, FilesToo };

class RenamePanel : public QDialog {
public:
    RenamePanel(const QString &question, const QString &name)
        : QDialog(QApplication::activeWindow())
        , m_name(new QLineEdit(name))
        , m_where(popUpOf({Text::RenameInList, Text::RenameInCatalogs, Text::RenameInFiles}))
    {
        setWindowTitle(Text::RenamePlaceTitle());
        auto *label = new QLabel(question);
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        m_name->setAccessibleName(Text::NewPlaceName());
        m_name->setMinimumWidth(fontMetrics().averageCharWidth() * 48);
        m_name->selectAll();
        auto *buttons = new QDialogButtonBox;
        QPushButton *rename = addAcceptAndCancel(buttons, *this, Text::Rename());
        // Refuses a name of nothing but spaces, which name() would trim to an empty one.
        connect(m_name, &QLineEdit::textChanged, rename,
            [rename](const QString &text) { rename->setEnabled(!text.trimmed().isEmpty()); });

        QVBoxLayout *column = windowColumn(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->addWidget(label);
        column->addWidget(m_name);
        column->addWidget(m_where);
        column->addWidget(buttons);
    }

    QString name() const { return m_name->text().trimmed(); }
    RenameWhere where() const { return RenameWhere(m_where->currentIndex()); }

private:
    QLineEdit *m_name;
    QComboBox *m_where;
};

// One of the texts of a place. Many cities have an "Old Town", so it is the same only if the larger places
// are the same, too.
class NamedPlace {
public:
    // The name has to be one of the fields in placeTexts, as text() reads the entry found here.
    NamedPlace(const TavOnePlace &place, PlaceName name)
        : m_place(place)
        , m_text(std::ranges::find(placeTexts, name, &PlaceText::name))
    {
    }
    const PlaceText &text() const { return *m_text; }
    QString name() const { return m_place.*m_text->name; }
    // For the city Bern, this compares city, state and country; the location may differ.
    bool isIn(const TavOnePlace &other) const
    {
        return isSame([&](const PlaceText &text) { return other.*text.name; });
    }
    bool isIn(QByteArrayView iptc) const
    {
        return isSame([&](const PlaceText &text) {
            QString name;
            // A text that can't be read counts as empty, so it matches a place without that text.
            return iptcGetText(iptc, text.ofItem, &name) == 0 ? name : QString();
        });
    }

private:
    bool isSame(const auto &textOfOther) const
    {
        // Starts at the renamed text and goes to the end of the table, so the table has to list
        // larger places after smaller ones.
        return std::all_of(m_text, std::end(placeTexts),
            [&](const PlaceText &text) { return textOfOther(text) == m_place.*text.name; });
    }

    const TavOnePlace m_place;
    const PlaceText *const m_text;
};

bool renameInList(const NamedPlace &renamed, const QString &to)
{
    const Result error = TavPlacesEngine::singleton().change([&](TavPlacesEngine::Places &places) {
        const TavPlacesEngine::Places before = places;
        places.clear();
        bool hasChanged = false;
        for (TavOnePlace place : before) {
            // Tested before the new name is set, because the place wouldn't match afterwards.
            const bool isRenamed = renamed.isIn(place);
            hasChanged |= isRenamed;
            if (isRenamed)
                place.*renamed.text().name = to;
            // If Bern becomes Berne and an equal Berne is already listed, the renamed place is
            // dropped and the listed one stays.
            if (!isRenamed || !before.contains(place)) // the list may already have a place of the new name
                places << place;
        }
        return hasChanged;
    });
    // People hear about the error here, and the false result keeps renamePlace() from changing
    // items.
    if (error)
        ioErrorNameRef(Text::ToChangePlaces, error, renamed.name());
    return !error;
}

// Doesn't ask people for media. Items whose files are offline stay unchanged, and are counted.
void bulkRenamePlace(const NamedPlace &renamed, const QString &to, ChangeWhere where)
{
    const auto hasPlace = [&](const QByteArrayView &iptc) { return renamed.isIn(iptc); };
    std::optional<ItemList> items =
        findItems({Text::RenamingPlaces, Text::ToRenamePlace, {{ItemField::Iptc, hasPlace}}});
    if (!items)
        return;
    // Changes in the catalog need no files. Otherwise, of 10 items with 3 offline, away is 3 and 7
    // remain.
    const qsizetype away = where == ChangeWhere::CatalogOnly
        ? 0
        : items->removeIf([](const ItemRef &item) { return !item->isOnlineNow(); });
    qsizetype corrected = 0;
    const ItemChangeJob job = {.title = Text::RenamingPlaces,
        .operation = Text::ToRenamePlace,
        .where = where,
        .changedSince = &corrected};
    // With no items left, there is nothing to change, but people still get the message below, with
    // the count of offline items.
    const bool isDone = items->isEmpty() || changeItems(*items, job, [&](const VextalItem &) {
        ItemChange change;
        change.texts.insert(renamed.text().ofItem, to);
        change.renamesTexts = true;
        return change;
    });
    if (!isDone)
        return;
    constexpr CountedText unavailable = {Text::OneItemIsAway, Text::ItemsAreAway},
                          different = {Text::OneCorrectedPlace, Text::CorrectedPlaces};
    QStringList kept;
    if (away > 0)
        kept << unavailable(away);
    if (corrected > 0)
        kept << different(corrected);
    // Of 7 items with 2 corrected, the message reports 5 as renamed and mentions the 2 separately.
    displayMessageAndInformation(
        renamedInItemsText(renamed.name(), to, items->size() - corrected), kept.join('\n'));
}
}

void renamePlace(const TavOnePlace &place, PlaceName name)
{
    // In the order of placeTexts, because the distance of the text from the start of that table is
    // the index: 1 for the second text, which asks about the city.
    constexpr TextTaking<1> questions[] = {
        Text::RenameLocation, Text::RenameCity, Text::RenameState, Text::RenameCountry};
    const NamedPlace renamed(place, name);
    const QString from = renamed.name();
    RenamePanel panel(questions[&renamed.text() - placeTexts](onOneLine(from)), from);
    // The list is changed last in this condition, after people have accepted a different name.
    // With the same name, the items stay untouched, too.
    if (panel.exec() != QDialog::Accepted || panel.name() == from || !renameInList(renamed, panel.name()))
        return;
    if (panel.where() != RenameWhere::ListOnly)
        bulkRenamePlace(renamed, panel.name(),
            panel.where() == RenameWhere::Catalogs ? ChangeWhere::CatalogOnly : ChangeWhere::FileAndCatalog);
}
