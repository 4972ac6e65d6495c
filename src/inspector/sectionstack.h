#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QScrollArea>

class QLabel;
class RowOwner;
class RowView;

// Shows sections below each other. It reuses its widgets for the next item, so the focus, selected text and
// scroll position are kept.
class SectionStack : public QScrollArea {
public:
    explicit SectionStack(RowOwner &owner, QWidget *parent = nullptr);

    // The placeholder appears in the center while there are no sections.
    void showSections(const InspectorSections &sections, const QString &placeholder = {});
    const InspectorSections &sections() const { return m_sections; }
    QList<RowView *> rows() const; // includes rows of closed sections
    void openSectionOf(const RowView &row);

protected:
    bool event(QEvent *event) override;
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
};
