#include "inspector/sectionstack.h"

#include "controls/editors/fieldparts.h"
#include "controls/look/appearance.h"
#include "controls/widgets/sectionview.h"
#include "inspector/rowowner.h"
#include "inspector/rowview.h"
#include "inspector/sections/sectionactions.h"

#include <QEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>
#include <QToolButton>

static constexpr int spaceAboveRows = 7, spaceBelowRow = 2, spaceBelowStack = 2, placeholderMargin = 24;

namespace {
class RowList final : public QWidget {
public:
    RowList(RowOwner &owner, const std::function<void()> &heightChanged)
        : m_owner(owner)
        , m_heightChanged(heightChanged)
    {
    }

    void showRows(const QList<InspectorRow> &rows)
    {
        // Reuses rows with the same title first, so that the focus stays in its field.
        QList<RowView *> unused = std::exchange(views, QList<RowView *>(rows.size()));
        for (const bool byTitle : {true, false}) {
            for (qsizetype i = 0; i < rows.size(); ++i) {
                if (!views[i])
                    views[i] = take(unused, rows[i], byTitle);
            }
        }
        for (qsizetype i = 0; i < rows.size(); ++i) {
            if (views[i]) {
                views[i]->showRow(rows[i]);
                continue;
            }
            views[i] = new RowView(rows[i], this, m_owner);
            connect(views[i], &RowView::heightChanged, this, m_heightChanged);
            views[i]->show();
        }
        qDeleteAll(unused);
    }

    int heightForWidth(int width) const override
    {
        int height = spaceAboveRows;
        for (const RowView *view : views)
            height += view->heightForWidth(width) + spaceBelowRow;
        return height;
    }

    void arrange(int width)
    {
        int top = spaceAboveRows;
        for (RowView *view : std::as_const(views)) {
            view->setGeometry(0, top, width, view->heightForWidth(width));
            top += view->height() + spaceBelowRow;
        }
    }

    QList<RowView *> views;

private:
    static RowView *take(QList<RowView *> &unused, const InspectorRow &row, bool byTitle)
    {
        for (qsizetype i = 0; i < unused.size(); ++i) {
            if (unused[i]->canShow(row) && (!byTitle || unused[i]->row().title == row.title))
                return unused.takeAt(i);
        }
        return nullptr;
    }

    RowOwner &m_owner;
    const std::function<void()> m_heightChanged;
};

// A frame around a pane that has the focus itself. It is on top of the sections, because they fill the pane.
class FocusRing final : public QWidget {
public:
    explicit FocusRing(QWidget *pane)
        : QWidget(pane)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        hide();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(KVAppearance::singleton().controlSelectedBackgroundColor(), 2));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 3, 3);
    }
};
}

class SectionStack::Section final : public KVSectionView {
public:
    Section(RowList *list, QWidget *parent, RowOwner &owner)
        : KVSectionView(list, parent)
        , rows(list)
        , m_owner(owner)
    {
        connect(&m_menu, &QMenu::aboutToShow, this, [this] {
            fillMenu();
            m_owner.addSectionCommands(m_menu, autoSaveName(), m_isFirst);
        });
    }

    void showSection(const InspectorSection &section, bool isFirst)
    {
        m_isFirst = isFirst;
        m_commands = section.commands;
        setDrawTopDivider(!isFirst);
        setSectionName(section.title);
        setAutoSaveName(section.id);
        rows->showRows(section.rows);
        fillMenu();
        const bool hasCommands = !m_menu.isEmpty() || m_owner.hasSectionCommands(section.id, isFirst);
        setToolsMenu(hasCommands ? &m_menu : nullptr);
    }

    RowList *const rows;

private:
    void fillMenu()
    {
        m_menu.clear();
        for (const InspectorCommand command : m_commands) {
            if (command == InspectorCommand::None)
                m_menu.addSeparator();
            else
                addToMenu(command);
        }
    }

    void addToMenu(InspectorCommand command)
    {
        QAction *action = m_menu.addAction(
            titleOfCommand(command), this, [this, command] { m_owner.runRowCommand(command); });
        const std::optional<bool> isChecked = isCommandChecked(command);
        action->setCheckable(isChecked.has_value());
        action->setChecked(isChecked.value_or(false));
    }

    RowOwner &m_owner;
    QList<InspectorCommand> m_commands;
    bool m_isFirst = false;
    QMenu m_menu{this};
};

SectionStack::SectionStack(RowOwner &owner, QWidget *parent)
    : QScrollArea(parent)
    , m_owner(owner)
    , m_placeholder(new QLabel(viewport()))
    , m_focusRing(new FocusRing(this))
{
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::TabFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setBackgroundRole(QPalette::Base);
    setWidget(new QWidget);
    m_placeholder->setAlignment(Qt::AlignCenter);
    m_placeholder->setWordWrap(true);
    m_placeholder->setTextFormat(Qt::PlainText);
    m_placeholder->setMargin(placeholderMargin);
    m_placeholder->setForegroundRole(QPalette::PlaceholderText);
}

SectionStack::Section *SectionStack::takeSection(QList<Section *> &unused, const InspectorSection &section)
{
    for (qsizetype i = 0; i < unused.size(); ++i) {
        if (unused[i]->autoSaveName() == section.id)
            return unused.takeAt(i);
    }
    auto *view = new Section(new RowList(m_owner, [this] { restack(); }), widget(), m_owner);
    connect(view, &KVSectionView::sectionOpened, this, &SectionStack::restack);
    return view;
}

void SectionStack::showSections(const InspectorSections &sections, const QString &placeholder)
{
    const bool hadFocus = isAncestorOf(window()->focusWidget());
    m_sections = sections;
    QList<Section *> unused = std::exchange(m_views, {});
    for (const InspectorSection &section : sections) {
        Section *view = takeSection(unused, section);
        view->showSection(section, m_views.isEmpty());
        view->show();
        m_views.append(view);
    }
    qDeleteAll(unused);
    m_placeholder->setText(placeholder);
    m_placeholder->setVisible(sections.isEmpty());
    setAccessibleDescription(sections.isEmpty() ? placeholder : QString());
    chainTabs();
    restack();
    // If the field in which people were typing was removed, what they type next must not end up in another
    // pane.
    if (hadFocus && !isAncestorOf(window()->focusWidget()))
        setFocus(Qt::OtherFocusReason);
}

QList<RowView *> SectionStack::rows() const
{
    QList<RowView *> rows;
    for (const Section *section : m_views)
        rows += section->rows->views;
    return rows;
}

void SectionStack::openSectionOf(const RowView &row)
{
    for (const Section *section : std::as_const(m_views)) {
        if (section->isAncestorOf(&row))
            section->header()->setChecked(true);
    }
}

void SectionStack::chainTabs()
{
    QWidget *previous = this;
    const auto append = [&previous](QWidget *next) {
        if (next->focusPolicy() != Qt::NoFocus)
            setTabOrder(std::exchange(previous, next), next);
    };
    for (const Section *section : std::as_const(m_views)) {
        append(section->header());
        append(section->headerToolsButton());
        for (const RowView *row : std::as_const(section->rows->views))
            append(row->field());
    }
}

int SectionStack::heightOfSections(int width) const
{
    int height = spaceBelowStack;
    for (const Section *section : m_views)
        height += section->heightForWidth(width);
    return height;
}

// Decides whether there is a scroll bar, because it makes the picture smaller, which might then no longer
// need one.
void SectionStack::restack()
{
    const QRect room = contentsRect();
    const bool scrolls = heightOfSections(room.width()) > room.height();
    const int width = room.width() - (scrolls ? verticalScrollBar()->sizeHint().width() : 0);
    int top = 0;
    for (Section *section : std::as_const(m_views)) {
        section->setGeometry(0, top, width, section->heightForWidth(width));
        section->rows->arrange(width);
        top += section->height();
    }
    widget()->resize(width, qMax(top + spaceBelowStack, room.height()));
    m_placeholder->resize(room.size());
    m_placeholder->raise();
    const auto policy = scrolls ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
    if (policy != verticalScrollBarPolicy())
        setVerticalScrollBarPolicy(policy);
}

// Controls keep their clicks, so that people can open a section or choose a rating and go on with the photos.
void SectionStack::mousePressEvent(QMouseEvent *)
{
    if (!isAncestorOf(window()->focusWidget()))
        setFocus(Qt::MouseFocusReason);
}

void SectionStack::keyPressEvent(QKeyEvent *event)
{
    if (m_wasClicked && hasFocus() && isArrowKey(*event))
        event->ignore();
    else
        QScrollArea::keyPressEvent(event);
}

bool SectionStack::event(QEvent *event)
{
    const bool isHandled = QScrollArea::event(event);
    if (event->type() == QEvent::FontChange && widget())
        restack();
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut) {
        m_focusRing->raise();
        m_focusRing->setVisible(hasFocus());
    }
    if (event->type() == QEvent::FocusIn)
        m_wasClicked |= static_cast<const QFocusEvent *>(event)->reason() == Qt::MouseFocusReason;
    else if (event->type() == QEvent::FocusOut && endsEditing(static_cast<const QFocusEvent &>(*event)))
        m_wasClicked = false;
    return isHandled;
}

void SectionStack::resizeEvent(QResizeEvent *event)
{
    QScrollArea::resizeEvent(event);
    m_focusRing->setGeometry(viewport()->geometry());
    restack();
}
