#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QScrollArea>

class QLabel;
class RowOwner;
class RowView;

// Shows sections below each other. It reuses its widgets for the next item, so the focus, selected text and
// scroll position are kept.
//
// A click beside its controls takes the focus, because people may want to type in a field that has just
// disappeared, and those keys would rate photos. The arrow keys then go to the window, which goes on through
// its items.
class SectionStack : public QScrollArea {
public:
    explicit SectionStack(RowOwner &owner, QWidget *parent = nullptr);

    // The placeholder appears in the center while there are no sections.
    void showSections(const InspectorSections &sections, const QString &placeholder = {});
    const InspectorSections &sections() const { return m_sections; }
    QList<RowView *> rows() const; // includes rows of closed sections
    void openSectionOf(const RowView &row);

protected:
    bool wasClicked() const { return m_wasClicked; } // which is why it has the focus

    bool event(QEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    class Section;

    Section *takeSection(QList<Section *> &unused, const InspectorSection &section);
    void chainTabs();
    int heightOfSections(int width) const;
    void restack();

    RowOwner &m_owner;
    InspectorSections m_sections;
    QList<Section *> m_views;
    QLabel *m_placeholder;
    QWidget *m_focusRing;
    bool m_wasClicked = false;
};
