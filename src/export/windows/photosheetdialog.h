#pragma once

#include "export/windows/photosheet.h"

#include <QDialog>

// Asks what the contact sheet of photos should look like, and shows its first page.
class KVPhotoContactSheet : public QDialog {
public:
    KVPhotoContactSheet(const ItemList &items, const QString &title, QWidget *parent);

    QString file() const { return m_file; } // where to save the sheet; valid once the dialog is accepted

private:
    QWidget *settings();
    QWidget *detailRows();
    QWidget *footerSettings();
    void updatePreviewScaleAndSize();
    void pageSetup();
    void generateContactSheet();
    void resizeEvent(QResizeEvent *event) override;

    const QString m_title;
    PhotoSheet m_sheet;
    QWidget *const m_previewContainer;
    QPushButton *m_make;
    QString m_file;
};
