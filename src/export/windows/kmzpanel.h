#pragma once

#include "controls/commands/itemcommands.h"
#include "export/kmz/kmzexport.h"

#include <QDialog>

class QCheckBox;
class QComboBox;

std::span<const ItemCommand> kmzCommands();

// Asks what to include in a file for Google Earth, and then where to save it.
class PMRSavePanel : public QDialog {
public:
    explicit PMRSavePanel(QWidget *parent);

    void accept() override;
    const KmzExport &settings() const { return m_settings; } // valid once the dialog is accepted

private:
    KmzExport m_settings;
    QComboBox *m_previews;
    QCheckBox *m_addsMetadata;
};
