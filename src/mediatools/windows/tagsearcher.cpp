/*
 * Asks for a tag, a least probability and optionally an album, then starts a search for that tag
 * in some catalogs. One window is created at first use and kept; showCatalogs() gives it new
 * catalogs and a new heading each time. validate() follows changes to the texts and the checkbox
 * and enables the Find button only when the input is complete, so find() passes on the values
 * without testing them again.
 */
#include "mediatools/windows/tagsearcher.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/editors/pickerfield.h"
#include "controls/look/itemicons.h"
#include "controls/settings/settings.texts.h"
#include "controls/settings/settingspane.h"
#include "core/text/common.texts.h"
#include "mediatools/analysis/contentsearch.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "mediatools/windows/tagging.texts.h"
#include "search/windows/query.texts.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QPushButton>
#include <QSlider>

// Tags that begin with the typed text come first.
static QStringList knownTags(const QString &typed)
{
    QStringList tags =
        QSRSceneDetectorEngine::sharedController().listOfSupportedTags().filter(typed, Qt::CaseInsensitive);
    // Sorting comes first, because the stable partition then keeps both groups in order. If
    // "Airbus", "Bus" and "Business" were known, typing "bus" would give "Bus", "Business",
    // "Airbus".
    std::ranges::sort(tags);
    std::ranges::stable_partition(
        tags, [&](const QString &tag) { return tag.startsWith(typed, Qt::CaseInsensitive); });
    return tags;
}

QSRAITagSearcher::QSRAITagSearcher()
    : ToolWindow({"tagSearcherFrame"})
    , m_column(windowColumn(this))
    , m_tag(new KVItemPickerTextField(knownTags))
    , m_probability(new QSlider(Qt::Horizontal))
    , m_usesAlbum(new QCheckBox(Text::PlaceFindsInAlbum()))
    , m_album(new QLineEdit)
{
    setWindowTitle(Text::FindByTags());
    auto *buttons = new QDialogButtonBox;
    m_find = buttons->addButton(Text::Find(), QDialogButtonBox::AcceptRole);
    setDialogButtons(m_find, addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole));
    connect(buttons, &QDialogButtonBox::accepted, this, &QSRAITagSearcher::find);
    connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    m_column->addLayout(makeForm());
    m_column->addWidget(buttons);
    // Nothing is entered yet, so this disables the Find button and the album field. It needs
    // m_find, which is set above.
    validate();
}

QLayout *QSRAITagSearcher::makeForm()
{
    constexpr int probabilityAtStart = 50;
    auto *percent = new QLabel;
    percent->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // Has room for a four-digit value, though the slider ends at 100, so the label keeps its width
    // while the number changes.
    percent->setFixedWidth(percent->fontMetrics().horizontalAdvance(Text::PercentValue(1000)));
    m_probability->setRange(0, 100);
    m_probability->setAccessibleName(Text::LeastProbability());
    connect(m_probability, &QSlider::valueChanged, percent,
        [percent](int value) { percent->setText(Text::PercentValue(value)); });
    // Must follow the connect() above: the change from the slider's initial 0 to 50 emits the
    // signal that gives the label its first text.
    m_probability->setValue(probabilityAtStart);
    m_tag->setPlaceholderText(Text::TagToFindHint());
    m_album->setPlaceholderText(Text::AlbumForFinds());
    m_album->setAccessibleName(Text::AlbumForFinds());
    for (QLineEdit *field : {static_cast<QLineEdit *>(m_tag), m_album})
        connect(field, &QLineEdit::textChanged, this, &QSRAITagSearcher::validate);
    connect(m_usesAlbum, &QCheckBox::toggled, this, [this](bool usesAlbum) {
        // Comes before setFocus(), because it enables the album field, and a disabled field can't
        // take the focus.
        validate();
        if (usesAlbum)
            m_album->setFocus();
    });

    QFormLayout *form = windowForm();
    form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    form->addRow(Text::TagToFind.withColon(), m_tag);
    form->addRow(Text::LeastProbability.withColon(), sideBySide({m_probability, percent}));
    form->addRow({}, m_usesAlbum);
    form->addRow({}, m_album);
    return form;
}

// Returns the catalogs that contain the items, each once.
static ItemList catalogsWith(const ItemList &items)
{
    ItemList places;
    QSet<quint32> known;
    for (const ItemRef &item : items) {
        const pmrToken real = item->realToken();
        // Anything but a single item is passed on as it is, for catalogListFromItemList() to find
        // its catalog. A single item adds its catalog, unless something from that catalog came
        // before: three photos from catalog 7 add one entry, or none if they follow an album from
        // catalog 7.
        if (real.theClass != ItemClass::Item)
            places << item;
        else if (!known.contains(real.catID))
            places << VextalItem::itemWithCatalog(real.catID);
        known << real.catID;
    }
    return VextalItem::catalogListFromItemList(places);
}

void QSRAITagSearcher::showTagSearcherForCatalogs(const ItemList &items)
{
    static auto *const window = new QSRAITagSearcher;
    if (const ItemList catalogs = catalogsWith(items); !catalogs.isEmpty())
        window->showCatalogs(catalogs);
}

void QSRAITagSearcher::showCatalogs(const ItemList &catalogs)
{
    // The window may still be open from an earlier call. Its old catalogs are dropped, so the
    // search covers those chosen last.
    m_catalogs.clear();
    for (const ItemRef &catalog : catalogs)
        m_catalogs << catalog->itemID();
    replaceHeading(m_column, m_heading,
        dialogHeading(iconForItem(*catalogs.first()), VextalItem::displayNameFromArray(catalogs),
            Text::FindByTagsNote()));
    showGUI();
    m_tag->setFocus();
    m_tag->selectAll();
}

void QSRAITagSearcher::validate()
{
    const bool usesAlbum = m_usesAlbum->isChecked();
    m_album->setEnabled(usesAlbum);
    // Text that consists of spaces counts as missing. The album's name matters only while the box
    // is checked.
    m_find->setEnabled(
        !m_tag->text().trimmed().isEmpty() && (!usesAlbum || !m_album->text().trimmed().isEmpty()));
}

void QSRAITagSearcher::find()
{
    close();
    if (!m_usesAlbum->isChecked())
        Commands::run("showMainWindow"); // it shows the results
    // The slider's percentage becomes a fraction, so 50 is passed as 0.5. Without the checkbox,
    // the album's name is a null string, even if the disabled field still contains text.
    dbFindAutoKeywordsForCatalogs(m_catalogs, m_tag->text().trimmed(),
        m_usesAlbum->isChecked() ? m_album->text().trimmed() : QString(), m_probability->value() / 100.);
}
