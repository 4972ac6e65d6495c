#include "browser/itemwindow/contentpane.h"

#include "controls/look/colorview.h"
#include "controls/widgets/elidedlabel.h"
#include "search/windows/findparamview.h"

#include <QBoxLayout>
#include <QPainter>

static constexpr int iconSide = 22, margin = 12, gap = 8;

class ContentPane::Header : public KVColorView {
public:
    Header()
        : KVColorView(&KVAppearance::secondaryBackgroundColor)
    {
        QFont bold = font();
        bold.setPointSizeF(1.15 * bold.pointSizeF());
        bold.setBold(true);
        title->setFont(bold);
        auto *row = new QHBoxLayout(this);
        row->setContentsMargins(margin + iconSide + gap, 0, margin, 0);
        row->addWidget(title);
        setFixedHeight(std::max(iconSide, title->fontMetrics().height()) + margin);
    }

    ElidedLabel *const title = new ElidedLabel;
    QIcon icon;

protected:
    void paintEvent(QPaintEvent *event) override
    {
        KVColorView::paintEvent(event);
        QPainter painter(this);
        icon.paint(&painter, {margin, (height() - iconSide) / 2, iconSide, iconSide});
    }
};

ContentPane::ContentPane(QWidget *navigationBar)
    : m_header(new Header)
    , m_viewContainer(new QWidget)
    , m_navigationBar(navigationBar)
    , m_emptyState(new EmptyStateView(m_viewContainer))
{
    (new QVBoxLayout(m_viewContainer))->setContentsMargins({});
    m_viewContainer->setMinimumHeight(1); // otherwise some views would take the room of the find editor
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_header);
    column->addWidget(m_viewContainer, 1);
    column->addWidget(navigationBar);
}

void ContentPane::setHeader(const QString &title, const QIcon &icon)
{
    m_header->title->setText(title);
    m_header->icon = icon;
    m_header->setVisible(!title.isEmpty());
    m_header->update();
}

QString ContentPane::title() const
{
    return m_header->title->text();
}

void ContentPane::addToHeader(QWidget *control)
{
    m_header->layout()->addWidget(control);
}

void ContentPane::setFindEditor(VXFindParamViewController *editor)
{
    if (m_findEditor) {
        m_findEditor->hide();
        m_findEditor->deleteLater(); // one of its buttons may have been pressed
    }
    m_findEditor = editor;
    if (!editor)
        return;
    auto *column = static_cast<QVBoxLayout *>(layout());
    column->insertWidget(column->indexOf(m_viewContainer), editor);
    fitFindEditor();
}

void ContentPane::fitFindEditor()
{
    if (m_findEditor)
        m_findEditor->setMostHeight((height() - m_header->height() - m_navigationBar->height()) * 3 / 5);
}

void ContentPane::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    fitFindEditor();
}
