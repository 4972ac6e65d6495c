#include "inspector/rowview.h"

#include "controls/commands/commands.h"
#include "controls/dialogs/toolwindowlist.h"
#include "controls/editors/labelbutton.h"
#include "controls/editors/tokenfield.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "controls/look/spokenlabel.h"
#include "controls/players/audioplayer.h"
#include "controls/settings/preferencecheckbox.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/valuefield.h"
#include "inspector/inspector.texts.h"
#include "inspector/previewview.h"
#include "inspector/roweditor.h"
#include "inspector/rowowner.h"

#include <QComboBox>
#include <QContextMenuEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPushButton>
#include <QtMath>

using Kind = InspectorRow::Kind;

static constexpr int margin = 12, gap = 10, spaceBesideSymbol = 6, spaceAboveGroup = 8, spaceAboveTitle = 3,
                     spaceAboveTypedText = 4, largeIcon = 56, sideOfListButton = 20;
// In multiples of the line height, so that they grow with the font.
static constexpr double leastWidthForColumns = 16, widestTitle = 8.5;
static constexpr int overhang = ValueField::overhang;
static constexpr double titleShare = 0.36;

namespace {
// A label, so that screen readers read the rating as text.
class RatingField final : public QLabel {
public:
    explicit RatingField(QWidget *parent)
        : QLabel(parent)
    {
        setFocusPolicy(Qt::TabFocus);
    }

    void setRating(int rating)
    {
        m_rating = rating;
        setText(Text::StarsOfFive(rating));
        setAccessibleDescription(text());
    }

    int heightForWidth(int) const override { return fontMetrics().height(); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QRectF stars(0, 0, ratingWidth(height()), height());
        if (hasFocus())
            painter.fillRect(stars, KVAppearance::singleton().controlTrackingBackgroundColor());
        drawRating(painter, m_rating, stars);
    }

private:
    int m_rating = 0;
};

QWidget *inBold(QWidget *widget)
{
    QFont bold;
    bold.setBold(true);
    widget->setFont(bold);
    return widget;
}
}

RowView::RowView(const InspectorRow &row, QWidget *parent, RowOwner &owner)
    : QWidget(parent)
    , m_row(row)
    , m_owner(owner)
    , m_title(new KVLabelButtonWithMenu({}, this))
    , m_field(makeField())
{
    m_title->setFocusPolicy(Qt::NoFocus);
    makeListButton();
    watchForMenus();
    showRow(row);
}

void RowView::makeListButton()
{
    if (!m_editor || m_row.kind != Kind::Tokens)
        return;
    const bool isOfPeople = m_row.tag == VXInspectorFieldTag::People;
    m_list = new KVColorButton(
        "ToolbarButtonPlus", isOfPeople ? Text::ShowListOfPeople() : Text::ShowListOfKeywords(), this);
    m_list->setIconSize({sideOfListButton - 4, sideOfListButton - 4});
    m_list->setFocusPolicy(Qt::NoFocus); // not needed, since the Window menu has the same commands
    const QString command = isOfPeople ? "showPersonList" : "showKeywords";
    connect(m_list, &QAbstractButton::clicked, this,
        [command] { Commands::run(command, ToolWindowList::staysOpen); });
}

void RowView::watchForMenus()
{
    m_field->installEventFilter(this);
    if (auto *area = qobject_cast<QAbstractScrollArea *>(m_field))
        area->viewport()->installEventFilter(this);
    for (QLineEdit *line : m_field->findChildren<QLineEdit *>())
        line->installEventFilter(this);
}

QWidget *RowView::makeField()
{
    if (m_row.isEditable) {
        m_editor = RowEditor::make(m_row, this, m_owner);
        return m_row.kind == Kind::Identity ? inBold(m_editor->widget()) : m_editor->widget();
    }
    switch (m_row.kind) {
    case Kind::Rating:
        return new RatingField(this);
    case Kind::Preview:
        return new PreviewView(this);
    case Kind::Sound:
        return new KVAudioPlayerView(this);
    case Kind::CheckBox:
        return new PreferenceCheckBox(*m_row.preference, this);
    case Kind::Button: {
        auto *button = new QPushButton(this);
        button->setFocusPolicy(Qt::TabFocus);
        connect(button, &QPushButton::clicked, this, [this] { m_owner.runRowCommand(m_row.command); });
        return button;
    }
    case Kind::Heading: {
        auto *heading = new QLabel(this);
        heading->setWordWrap(true);
        return inBold(heading);
    }
    case Kind::Identity:
        return inBold(new ValueField(this));
    default:
        return new ValueField(this);
    }
}

bool RowView::isInEdit() const
{
    return m_editor && m_editor->isInEdit();
}

bool RowView::canShow(const InspectorRow &row) const
{
    const bool isSameKind = row.kind == m_row.kind && row.isEditable == m_row.isEditable
        && row.preference == m_row.preference && row.lines == m_row.lines;
    const bool isSameField = row.tag == m_row.tag && row.title == m_row.title;
    const bool isMadeForField = m_editor && (row.kind == Kind::Tokens || row.kind == Kind::Vocabulary);
    return isSameKind && (isSameField || !(isInEdit() || isMadeForField));
}

void RowView::showRow(const InspectorRow &row)
{
    m_row = row;
    m_title->setText(row.title);
    m_title->setMenuDelegate([this](QMenu &menu) { m_owner.addLabelCommands(menu, m_row); });
    m_field->setAccessibleName(row.title.isEmpty() ? row.name : row.title);
    if (auto *list = qobject_cast<QComboBox *>(m_field))
        labelForScreenReaders(*list);
    if (m_editor) {
        m_editor->showRow(row);
        return placeWidgets();
    }
    switch (row.kind) {
    case Kind::Rating:
        static_cast<RatingField *>(m_field)->setRating(row.number);
        break;
    case Kind::Preview:
        static_cast<PreviewView *>(m_field)->setPicture(row.media);
        static_cast<PreviewView *>(m_field)->setHasGeotag(row.number != 0);
        break;
    case Kind::Sound:
        static_cast<KVAudioPlayerView *>(m_field)->setAudioData(row.media);
        break;
    case Kind::CheckBox:
    case Kind::Button:
        static_cast<QAbstractButton *>(m_field)->setText(row.text);
        break;
    case Kind::Heading:
        static_cast<QLabel *>(m_field)->setText(row.text);
        break;
    case Kind::Tokens:
        static_cast<ValueField *>(m_field)->setTokens(row.text.split('\n'));
        break;
    default:
        static_cast<ValueField *>(m_field)->setValue(row.text);
    }
    placeWidgets();
}

void RowView::placeWidgets()
{
    const Places places = placesFor(width());
    m_title->setVisible(!places.title.isEmpty());
    m_title->setGeometry(places.title);
    m_field->setGeometry(places.field);
    if (m_list)
        m_list->setGeometry(places.list);
    update();
}

bool RowView::event(QEvent *event)
{
    if (event->type() == QEvent::LayoutRequest && heightForWidth(width()) != height())
        Q_EMIT heightChanged();
    return QWidget::event(event);
}

static QMenu *usualMenu(QWidget *field)
{
    if (auto *text = qobject_cast<QTextEdit *>(field))
        return text->createStandardContextMenu();
    auto *line = qobject_cast<QLineEdit *>(field);
    return line ? line->createStandardContextMenu() : new QMenu(field);
}

bool RowView::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::ContextMenu)
        return false;
    const auto *tokens = dynamic_cast<VextalTokenField *>(m_field);
    if (tokens && tokens->hasSelectedToken())
        return false;
    QWidget *line = m_field->findChild<QLineEdit *>();
    QMenu *menu = usualMenu(line ? line : m_field);
    menu->addSeparator();
    m_owner.addLabelCommands(*menu, m_row);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(static_cast<QContextMenuEvent *>(event)->globalPos());
    return true;
}

int RowView::symbolSize() const
{
    if (m_row.kind == Kind::Identity)
        return largeIcon;
    if (m_editor)
        return 0;
    return m_row.color.isValid() || !m_row.icon.isNull() ? fontMetrics().height() : 0;
}

// Returns the area left for the value, without its height.
QRect RowView::placeTitle(int width, Places &places) const
{
    const int line = fontMetrics().height();
    QRect rest(
        margin, m_row.kind == Kind::Heading ? spaceAboveGroup : overhang, qMax(1, width - 2 * margin), 0);
    const bool takesWholeWidth = m_row.kind == Kind::Preview || m_row.kind == Kind::Identity
        || (m_row.kind == Kind::Text && m_row.title.isEmpty());
    if (takesWholeWidth)
        return rest;

    const bool hasColumns = width >= leastWidthForColumns * line;
    const int titleWidth =
        hasColumns ? qRound(qMin(titleShare * rest.width(), widestTitle * line)) : rest.width();
    m_title->setTextAlignment(hasColumns ? Qt::AlignRight : Qt::AlignLeft);
    if (!m_row.title.isEmpty()) {
        const int top = !hasColumns     ? spaceAboveTitle
            : m_row.kind == Kind::Sound ? (m_field->sizeHint().height() - line) / 2
            : m_editor                  ? spaceAboveTypedText
                                        : overhang;
        // The arrow of its menu may extend into the margin.
        const int inMargin = hasColumns ? margin - overhang : 0;
        places.title = QRect(
            margin - inMargin, top, titleWidth + inMargin, m_title->heightForWidth(titleWidth + inMargin));
        if (m_list) {
            places.list = QRect(0, top, sideOfListButton, sideOfListButton);
            places.list.moveRight(places.title.right());
            if (hasColumns)
                places.list.moveTop(places.title.bottom() + 1);
            else
                places.title.setRight(places.list.left() - 1);
        }
    }
    if (hasColumns)
        rest.setLeft(margin + titleWidth + gap);
    else
        rest.translate(0, places.title.bottom() + 1);
    return rest;
}

RowView::Places RowView::placesFor(int width) const
{
    Places places;
    QRect field = placeTitle(width, places);
    if (const int side = symbolSize()) {
        places.symbol = QRect(field.topLeft(), QSize(side, side));
        field.setLeft(field.left() + side + (m_row.kind == Kind::Identity ? gap : spaceBesideSymbol));
    }
    if (!m_editor && qobject_cast<QTextEdit *>(m_field))
        field.adjust(-overhang, -overhang, overhang, 0);
    if (m_row.kind == Kind::Sound || qobject_cast<QComboBox *>(m_field))
        field.setHeight(m_field->sizeHint().height());
    else if (!m_field->hasHeightForWidth() && (m_editor || m_row.kind == Kind::Button))
        field.setSize(m_field->sizeHint().boundedTo({field.width(), QWIDGETSIZE_MAX}));
    else
        field.setHeight(m_field->heightForWidth(field.width()));
    field.translate(0, qMax(0, (places.symbol.height() - field.height()) / 2));
    places.field = field;
    return places;
}

int RowView::heightForWidth(int width) const
{
    const Places places = placesFor(width);
    return qMax((places.title | places.symbol | places.field | places.list).bottom() + 1,
        fontMetrics().height() + 2 * overhang);
}

void RowView::resizeEvent(QResizeEvent *)
{
    placeWidgets();
}

void RowView::paintEvent(QPaintEvent *)
{
    if (symbolSize() == 0)
        return;
    const QRect symbol = placesFor(width()).symbol;
    QPainter painter(this);
    if (m_row.color.isValid())
        drawLabelDot(painter, QRectF(symbol).adjusted(2, 2, -2, -2), m_row.color);
    else
        m_row.icon.paint(&painter, symbol);
}
