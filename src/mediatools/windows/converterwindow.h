#pragma once

#include "catalog/items/itemref.h"
#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/conversionqueue.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QFormLayout;

// The common base of both converter windows, which ask for the format and where to save the results.
class ConverterWindow : public QDialog {
public:
    // Shows the dialog and adds the files to the queue, one disk after the other. Returns false if people
    // cancel.
    bool convert(const ItemList &files, ConversionQueue &queue);

protected:
    ConverterWindow(TextID title, const ItemList &files, QWidget *parent);

    // Returns the items that `takes` accepts. If ffmpeg is missing, shows a message and returns none.
    static ItemList convertibleFiles(
        const ItemList &items, bool (*takes)(const VextalItem &), TextID ffmpegIsNeeded);

    // `last` provides the initial choice and remembers the new one.
    QComboBox *addMenu(TextID title, const ConversionChoices &choices, int &last);
    QCheckBox *addBox(TextID title, bool &last);
    void addPlaceAndButtons(bool &liesBesideOriginal);
    static int choiceOf(const QComboBox *menu); // 0 if the menu is disabled

    virtual void selectionMenuChanged() = 0; // enables the options that fit the current choices
    virtual bool startConvert() { return true; } // false if something is still missing
    virtual Conversion conversion() const = 0; // of any file

private:
    bool getDestinationFolder();

    QFormLayout *const m_form;
    QCheckBox *m_liesBesideOriginal = nullptr;
    QString m_folder; // if null, results go next to each original
};

void describe(Conversion &conversion, const ItemRef &item); // sets the name, duration and picture
bool hasSuffixAmong(const VextalItem &item, std::initializer_list<const char *> suffixes);
