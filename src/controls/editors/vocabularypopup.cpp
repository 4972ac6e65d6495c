/*
 * Offers the terms of a vocabulary in a combo box, with the title as the text and the full address
 * as the data of each item. The constructors add an empty value and then the known entries, in the
 * order of the tables. setValue() can append one more item for an unknown address, which the next
 * call removes. Only a choice by people reaches valueChosen.
 */
#include "controls/editors/vocabularypopup.h"

#include "catalog/records/fields.texts.h"
#include "controls/editors/editors.texts.h"
#include "core/text/common.texts.h"

namespace {
struct VocabularyEntry {
    const char *name; // the last part of the address, after that of the vocabulary
    TextID title;
};

constexpr char digitalSources[] = "http://cv.iptc.org/newscodes/digitalsourcetype/";
constexpr VocabularyEntry digitalSourceEntries[] = {
    {"digitalCapture", Text::DigitalCapture},
    {"computationalCapture", Text::ComputationalCapture},
    {"negativeFilm", Text::ScannedNegative},
    {"positiveFilm", Text::ScannedPositive},
    {"print", Text::ScannedPrint},
    {"humanEdits", Text::HumanEdits},
    {"compositeWithTrainedAlgorithmicMedia", Text::EditedWithGenerativeAI},
    {"algorithmicallyEnhanced", Text::AlgorithmicallyEnhanced},
    {"digitalCreation", Text::DigitalCreation},
    {"dataDrivenMedia", Text::DataDrivenMedia},
    {"trainedAlgorithmicMedia", Text::CreatedByGenerativeAI},
    {"algorithmicMedia", Text::AlgorithmicMedia},
    {"screenCapture", Text::ScreenCapture},
    {"virtualRecording", Text::VirtualRecording},
    {"composite", Text::Composite},
    {"compositeCapture", Text::CompositeOfCaptures},
    {"compositeSynthetic", Text::CompositeWithSynthetic},
};

// The names are appended directly, so this has to include the start of the last part: "ALLOWED"
// becomes "DMI-ALLOWED".
constexpr char dataMining[] = "http://ns.useplus.org/ldf/vocab/DMI-";
constexpr VocabularyEntry dataMiningEntries[] = {
    {"UNSPECIFIED", Text::MiningUnspecified},
    {"ALLOWED", Text::MiningAllowed},
    {"PROHIBITED", Text::MiningProhibited},
    {"PROHIBITED-AIMLTRAINING", Text::NoMachineLearning},
    {"PROHIBITED-GENAIMLTRAINING", Text::NoGenerativeLearning},
    {"PROHIBITED-EXCEPTSEARCHENGINEINDEXING", Text::OnlySearchEngines},
    {"PROHIBITED-SEECONSTRAINT", Text::MiningSeeConstraint},
    {"PROHIBITED-SEEEMBEDDEDRIGHTSEXPR", Text::MiningSeeEmbeddedRights},
    {"PROHIBITED-SEELINKEDRIGHTSEXPR", Text::MiningSeeLinkedRights},
};
}

VocabularyPopupButton::VocabularyPopupButton(const QString &name, QWidget *parent)
    : QComboBox(parent)
{
    setAccessibleName(name);
    // Shown while no item is current, which is how setValue() displays nullopt.
    setPlaceholderText(Text::DifferentValues());
    // So that long titles don't make the field wide.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(12);
    setFocusPolicy(Qt::StrongFocus);
    addValue(Text::None(), {});
    // activated is also emitted if people choose the current item again, so the old value is
    // compared. nullopt differs from every address, so choosing the empty value for several items
    // is reported, too.
    connect(this, &QComboBox::activated, this, [this] {
        if (std::exchange(m_value, value()) != value() && valueChosen)
            valueChosen(value());
    });
}

// Counts all items so far as known, so it must not be called after setValue() has appended an
// unknown address.
void VocabularyPopupButton::addValue(const QString &title, const QString &address)
{
    addItem(title, address);
    setItemData(count() - 1, address, Qt::ToolTipRole);
    m_knownValues = count();
}

QString VocabularyPopupButton::value() const
{
    return currentData().toString();
}

void VocabularyPopupButton::setValue(const std::optional<QString> &address)
{
    m_value = address;
    // Removes the unknown address of the previous value first, or such items would pile up.
    while (count() > m_knownValues)
        removeItem(m_knownValues);
    // Only the title is simplified. The data keeps the exact address, so that findData() finds it
    // below and value() returns it unchanged.
    if (address && findData(*address) < 0)
        addItem(address->simplified(), *address);
    setCurrentIndex(address ? findData(*address) : -1);
}

TavDigitalSourcePopupButton::TavDigitalSourcePopupButton(QWidget *parent)
    : VocabularyPopupButton(Text::DigitalSourceType(), parent)
{
    for (const VocabularyEntry &entry : digitalSourceEntries)
        addValue(entry.title(), QLatin1String(digitalSources) + entry.name);
}

TavDataMiningPopupButton::TavDataMiningPopupButton(QWidget *parent)
    : VocabularyPopupButton(Text::DataMining(), parent)
{
    for (const VocabularyEntry &entry : dataMiningEntries)
        addValue(entry.title(), QLatin1String(dataMining) + entry.name);
}
