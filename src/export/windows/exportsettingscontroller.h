#pragma once

#include "export/lists/listsettings.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;

enum class ListKind { Catalogs, Members }; // of an album, or the found items: without folders

// What a list tells, and in which form. Every control stores its choice at once; ListSettings::chosen() has
// them all.
class PMRExportSettingsController : public QDialog {
public:
    PMRExportSettingsController(const QString &prompt, ListKind kind, QWidget *parent);

private:
    QWidget *columnBoxes();
    QWidget *boxFor(ListPart::Code part);
    void changeFormat(ListFormat format);

    const ListKind m_kind;
    QLabel *const m_icon;
    QComboBox *const m_formats;
    QComboBox *const m_depths;
    QComboBox *const m_dates;
    QWidget *m_columns = nullptr;
    QLabel *m_explanation = nullptr;
    std::vector<QCheckBox *> m_boxes; // by ListPart
};
