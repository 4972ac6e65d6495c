#pragma once

#include "catalog/items/itemref.h"
#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionqueue.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QFormLayout;

// Asks how files are to be converted, and where to. What both converters have in common.
class ConverterWindow : public QDialog {
public:
    // Once people have chosen; they hear of the files that are out of reach.
    void convert(const ItemList &files, ConversionQueue &queue);

protected:
    ConverterWindow(TextID title, const ItemList &files, QWidget *parent);

    // Those that `takes` accepts. None, with a message, without ffmpeg.
    static ItemList convertibleFiles(
        const ItemList &items, bool (*takes)(const VextalItem &), TextID ffmpegIsNeeded);

    // What people choose is kept in `last` for the next time.
    QComboBox *addMenu(TextID title, const ConversionChoices &choices, int &last);
    QCheckBox *addBox(TextID title, bool &last);
    void addPlaceAndButtons(bool &liesBesideOriginal);
    static int choiceOf(const QComboBox *menu); // 0 while it is disabled

    virtual void selectionMenuChanged() = 0; // enables what fits the choices
    virtual bool startConvert() { return true; } // false: something is still missing
    virtual Conversion conversionOf(const QString &source) const = 0;

private:
    bool getDestinationFolder();

    QFormLayout *const m_form;
    QCheckBox *m_liesBesideOriginal = nullptr;
    QString m_folder; // null: that of each file
};

void describe(Conversion &conversion, const ItemRef &item); // its name, length and picture
bool hasSuffixAmong(const VextalItem &item, std::initializer_list<const char *> suffixes);
