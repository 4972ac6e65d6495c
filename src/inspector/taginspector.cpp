#include "inspector/taginspector.h"

#include "catalog/hooks/wordlists.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/dialogs/typing.h"
#include "controls/settings/settings.texts.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/formats/imagedata.h"
#include "inspector/editing/fieldmenus.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/inspector.texts.h"
#include "inspector/previewview.h"
#include "inspector/roweditor.h"
#include "inspector/rowview.h"
#include "inspector/sections/editability.h"
#include "inspector/sections/sections.texts.h"
#include "mediatools/tagging/scenedetectorengine.h"

#include <QApplication>
#include <QBoxLayout>
#include <QHeaderView>
#include <QTreeWidget>

static constexpr int edge = 12;

static void givePlaceByWidth(QWidget *widget)
{
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    widget->setSizePolicy(policy);
}

QSRTagInspector::QSRTagInspector()
    : SelectionPanel(keys)
    , m_preview(new PreviewView)
    , m_name(new ElidedLabel)
    , m_tags(new QTreeWidget)
    , m_note(new QLabel)
    , m_column(new QVBoxLayout(this))
{
    setWindowTitle(Text::TagInspector());
    givePlaceByWidth(m_preview);
    m_name->setAlignment(Qt::AlignHCenter);
    m_tags->setAccessibleName(Text::AutomaticTags());
    m_tags->setColumnCount(2);
    m_tags->setHeaderHidden(true);
    m_tags->setRootIsDecorated(false);
    m_tags->header()->setStretchLastSection(false);
    m_tags->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_tags->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    const auto add = [this](const QTreeWidgetItem *tag) { addKeyword(tag->text(0)); };
    connect(m_tags, &QTreeWidget::itemClicked, this, add);
    connect(m_tags, &QTreeWidget::itemActivated, this, add);
    m_note->setAlignment(Qt::AlignCenter);
    m_note->setWordWrap(true);
    m_note->setForegroundRole(QPalette::PlaceholderText);

    m_column->setContentsMargins(0, edge, 0, edge);
    m_column->setSpacing(edge / 2);
    auto *inset = new QVBoxLayout; // the row of keywords has its own margin
    inset->setContentsMargins(edge, 0, edge, 0);
    inset->addWidget(m_preview);
    inset->addWidget(m_name);
    inset->addWidget(m_tags, 1);
    inset->addWidget(m_note, 1);
    m_column->addLayout(inset, 1);
    resize(34 * fontMetrics().horizontalAdvance('0'), 36 * fontMetrics().height());
    observeChanges();
    findTags();
}

void QSRTagInspector::observeChanges()
{
    Notifications &center = Notifications::center();
    using namespace Notify;
    center.observe({KeywordsChanged, MetadataChanged, ItemsMetadataChanged, BulkChangeDone, ItemRenamed,
                       ItemDeleted, CatalogDataChanged, CatalogUpdated, CatalogFileReturned, MountsChanged},
        this, [this] { showSelectionLater(); });
    center.observe(TaggingEnginesChanged, this, [this] { findTags(); });
}

void QSRTagInspector::hideEvent(QHideEvent *)
{
    endEditing();
}

void QSRTagInspector::databaseWillLoad()
{
    endEditing();
    display({});
}

void QSRTagInspector::display(const ItemRef &item)
{
    const bool isTyping =
        takesKeywords() && m_keywords->isAncestorOf(focusWidget()) && Typing::watch().isUnderWay();
    if (isTyping || (m_keywords && m_keywords->isInEdit())) {
        const ItemRef edited = m_edited.now().value(0);
        if (item && edited && item->sameItem(*edited)) { // it is shown again when the edit ends
            if (isTyping)
                RunLoop::after(Typing::watch().untilPause() / 1000.0, this, [this] { showSelectionLater(); });
            return;
        }
        endEditing();
    }
    m_item = item;
    m_edited = item ? EditedItems({item}) : EditedItems();
    m_name->setText(item ? item->name() : QString());
    showKeywords();
    m_tags->setToolTip(takesKeywords() ? Text::ClickAddsKeyword() : Text::TakesNoKeywords());
    m_tags->setCursor(takesKeywords() ? Qt::PointingHandCursor : Qt::ArrowCursor);
    const QByteArray picture = item && item->hasPhotoThumbnail() ? item->photoThumbnailData() : QByteArray();
    if (picture == m_picture)
        return;
    m_picture = picture;
    m_preview->setPicture(picture);
    m_preview->updateGeometry();
    findTags();
}

void QSRTagInspector::showKeywords()
{
    InspectorSection section(SectionID::Xmp, Text::Keywords);
    if (m_item)
        section.addTokens(
            VXInspectorFieldTag::Keywords, m_item->xmpMixedKeywordsForDisplay(), takesMetadata(*m_item));
    if (m_keywords && (section.rows.isEmpty() || !m_keywords->canShow(section.rows.first())))
        delete std::exchange(m_keywords, nullptr);
    if (section.rows.isEmpty())
        return;
    if (m_keywords)
        return m_keywords->showRow(section.rows.first());
    m_keywords = new RowView(section.rows.first(), this, *this);
    givePlaceByWidth(m_keywords);
    connect(m_keywords, &RowView::heightChanged, m_keywords, &QWidget::updateGeometry);
    m_column->addWidget(m_keywords);
}

void QSRTagInspector::findTags()
{
    m_tagger.stop();
    m_tags->clear();
    if (m_picture.isEmpty())
        return showNote(Text::SelectPhotoForTags());
    showNote(Text::LookingAtPicture.withEllipsis());
    m_tagger.start([this, picture = m_picture](const LatestJob::IsWanted &) {
        const QImage image = storedPicture(picture);
        const auto tags =
            image.isNull() ? PictureTags() : QSRSceneDetectorEngine::sharedController().tagsForImage(image);
        return [this, tags] { showTags(tags); };
    });
}

void QSRTagInspector::showTags(const std::optional<PictureTags> &tags)
{
    if (!tags)
        return showNote(Text::NoTaggingEngineCanRun());
    for (const auto &[tag, confidence] : QSRSceneDetectorEngine::surestFirst(*tags)) {
        auto *row = new QTreeWidgetItem(m_tags, {tag, Text::PercentValue(qRound(100 * confidence))});
        row->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
        row->setSizeHint(0, {0, fontMetrics().height() + 8});
    }
    showNote(tags->isEmpty() ? Text::NothingWasRecognized() : QString());
}

void QSRTagInspector::showNote(const QString &text)
{
    m_note->setText(text);
    m_note->setVisible(!text.isEmpty());
    m_tags->setVisible(text.isEmpty());
}

void QSRTagInspector::addKeyword(const QString &tag)
{
    if (!takesKeywords())
        return QApplication::beep();
    endEditing();
    const InspectorRow row = m_keywords->row();
    changeValue(row, row.text.split('\n', Qt::SkipEmptyParts) << tag);
}

bool QSRTagInspector::takesKeywords() const
{
    return m_keywords && m_keywords->editor();
}

void QSRTagInspector::endEditing()
{
    if (takesKeywords())
        m_keywords->editor()->endEditing();
}

void QSRTagInspector::changeValue(const InspectorRow &row, const QVariant &value)
{
    writeField(m_edited, row, value);
    showSelectionLater();
}

QStringList QSRTagInspector::suggestions(const InspectorRow &, const QString &typed)
{
    return ask<WordLists>()->suggestions(WordLists::Kind::Keywords, typed);
}

void QSRTagInspector::addLabelCommands(QMenu &menu, const InspectorRow &row)
{
    addFieldCommands(menu, {m_item}, row);
}

void QSRTagInspector::addTokenCommands(QMenu &menu, const InspectorRow &row, const QString &token)
{
    addWordCommands(menu, {m_item}, row, token);
}
