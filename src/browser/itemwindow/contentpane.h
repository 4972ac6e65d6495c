#pragma once

#include "controls/widgets/emptystate.h"

#include <QIcon>

class VXFindParamViewController;

// The middle of a window: a header with the root's name, the find editor if it's open, the item view, and the
// navigation bar.
class ContentPane : public QWidget {
public:
    explicit ContentPane(QWidget *navigationBar);

    QWidget *viewContainer() const { return m_viewContainer; }
    void setHeader(const QString &title, const QIcon &icon); // without a title, there is no header
    QString title() const;
    void addToHeader(QWidget *control); // adds it at the end
    // Shows the find editor between the header and the view. It gets up to three fifths of the room, so that
    // a whole condition also fits on small screens. The pane deletes the old editor. Null removes it.
    void setFindEditor(VXFindParamViewController *editor);
    void setEmptyState(const EmptyState &state) { m_emptyState->setState(state); }
    const EmptyState &emptyState() const { return m_emptyState->state(); }

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    class Header;

    void fitFindEditor();

    Header *m_header;
    QWidget *m_viewContainer;
    QWidget *m_navigationBar;
    EmptyStateView *m_emptyState;
    VXFindParamViewController *m_findEditor = nullptr;
};
