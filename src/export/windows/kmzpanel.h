#pragma once

#include "controls/commands/itemcommands.h"
#include "export/kmz/kmzexport.h"

#include <QDialog>

class QCheckBox;
class QComboBox;

std::span<const ItemCommand> kmzCommands();

// Asks what a file for Google Earth holds, and then where it goes.
class PMRSavePanel : public QDialog {
public:
    explicit PMRSavePanel(QWidget *parent);

    void accept() override;
    const KmzExport &settings() const { return m_settings; } // once it is accepted

private:
    KmzExport m_settings;
    QComboBox *m_previews;
    QCheckBox *m_addsMetadata;
};
