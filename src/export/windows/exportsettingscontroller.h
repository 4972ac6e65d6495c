#pragma once

#include "export/lists/listsettings.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;

enum class ListKind { Catalogs, Members }; // members of an album or found items; these lists have no folders

// Asks for the format and contents of a list. Each control saves its value immediately, so get the choices
// from ListSettings::chosen().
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
    std::vector<QCheckBox *> m_boxes; // indexed by ListPart
};
