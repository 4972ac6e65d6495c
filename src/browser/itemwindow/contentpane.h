#pragma once

#include "controls/widgets/emptystate.h"

#include <QIcon>

// The middle of a window: a header with the root's name, the item view, and the navigation bar.
class ContentPane : public QWidget {
public:
    explicit ContentPane(QWidget *navigationBar);

    QWidget *viewContainer() const { return m_viewContainer; }
    void setHeader(const QString &title, const QIcon &icon); // no title: no header
    QString title() const;
    void setEmptyState(const EmptyState &state) { m_emptyState->setState(state); }
    const EmptyState &emptyState() const { return m_emptyState->state(); }

private:
    class Header;

    Header *m_header;
    QWidget *m_viewContainer;
    EmptyStateView *m_emptyState;
};
