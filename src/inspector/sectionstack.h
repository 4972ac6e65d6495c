#pragma once

#include "inspector/sections/inspectorrows.h"

#include <QScrollArea>

class QLabel;
class RowOwner;
class RowView;

// Shows sections one below the other. It keeps the widgets that it has and fills them anew, so the focus,
// selected text and the scroll position last from one item to the next.
class SectionStack : public QScrollArea {
public:
    explicit SectionStack(RowOwner &owner, QWidget *parent = nullptr);

    // The placeholder stands in the middle while there are none.
    void showSections(const InspectorSections &sections, const QString &placeholder = {});
    const InspectorSections &sections() const { return m_sections; }
    QList<RowView *> rows() const; // also of closed sections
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
