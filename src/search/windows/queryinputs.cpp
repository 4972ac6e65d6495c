// What all inputs have in common, and inputs with a menu of choices.
#include "search/windows/queryinputs.h"

#include "controls/commands/popupmenus.h"
#include "core/text/stringutils.h"
#include "search/windows/inputparts.h"
#include "search/windows/query.texts.h"

#include <QBoxLayout>
#include <QLocale>
#include <QStyleOption>

// Makes the layout before the members of derived classes are initialized. Several of them call
// addPopUp() there, which needs it.
QueryInput::QueryInput()
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(4);
}

// Reads the value through findItemAsObject(), which expects a query and an index. The row is
// therefore wrapped in a query of its own, at index 0.
QVariant valueOfRow(const findQueryRow &row, QString *secondText)
{
    findQueryRecord query;
    query.rows = {row};
    return findItemAsObject(query, 0, secondText);
}

ConditionPopUp::ConditionPopUp(const QString &name, int usualWidth, int mostNeeded)
    : m_usualWidth(usualWidth)
    , m_mostNeeded(mostNeeded)
{
    setAccessibleName(name);
    // Qt's default keeps the width from when the menu is first shown. This one follows the
    // entries, which are added after the constructor.
    setSizeAdjustPolicy(AdjustToContents);
    setMaxVisibleItems(30);
    // The size hints depend on the current text, so the layout must ask for them again when it
    // changes.
    connect(this, &QComboBox::currentTextChanged, this, [this] { updateGeometry(); });
}

// With a usual width of 160, a text that needs 120 gives 160, and one that needs 200 gives 200,
// unless m_mostNeeded is lower.
QSize ConditionPopUp::sizeHint() const
{
    const QSize usual = QComboBox::sizeHint();
    return (m_usualWidth ? QSize(m_usualWidth, usual.height()) : usual).expandedTo(minimumSizeHint());
}

// Measures the current text and lets the style add its frame and arrow. The limit only applies
// here: a text that needs 130 with a limit of 80 gives a minimum of 80, while sizeHint() may still
// ask for more.
QSize ConditionPopUp::minimumSizeHint() const
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    // Adds 4 pixels to the width of the text.
    const QSize words = fontMetrics().size(Qt::TextSingleLine, currentText()).grownBy({0, 0, 4, 0});
    const int needed = style()->sizeFromContents(QStyle::CT_ComboBox, &option, words, this).width();
    return {std::min(needed, m_mostNeeded), QComboBox::minimumSizeHint().height()};
}

QComboBox *addPopUp(QWidget &input, const QString &name)
{
    constexpr int mostNeeded = 80; // leaves room for a text field
    auto *popUp = new ConditionPopUp(name, 0, mostNeeded);
    input.layout()->addWidget(popUp);
    return popUp;
}

namespace {
// For comparisons that need no value. Still adds a condition, with 0 as its number, because the
// comparison alone says what to find.
class NoInput : public QueryInput {
public:
    void setValue(const findQueryRow &) override { }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddIntegerParamToQuery(query, kind, comparison, 0);
    }
};

// A menu of numbers, each with its text.
class ChoiceInput : public QueryInput {
public:
    using Choice = std::pair<int, QString>;

    explicit ChoiceInput(const std::vector<Choice> &choices)
    {
        // The number is kept as the item's data, so the order of the entries has no effect on what
        // is stored.
        for (const auto &[number, title] : choices)
            m_popUp->addItem(title, number);
    }
    void setValue(const findQueryRow &row) override
    {
        // findData() gives -1 if no entry has the stored number.
        safeSelectItemAtIndex(m_popUp, m_popUp->findData(valueOfRow(row).toInt()));
    }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddIntegerParamToQuery(query, kind, comparison, number());
    }

protected:
    // Gives 0 if nothing is selected, because the data is invalid then.
    int number() const { return m_popUp->currentData().toInt(); }

private:
    QComboBox *const m_popUp = addPopUp(*this, Text::Value());
};

// The same menu, but file kinds have their own function for adding them to a query, which takes a
// qint16.
class FileKindInput : public ChoiceInput {
public:
    using ChoiceInput::ChoiceInput;
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddKindParamToQuery(query, kind, comparison, qint16(number()));
    }
};

// The label functions fill the menu and translate between its entries and the stored values, so
// this class doesn't use item data itself.
class LabelInput : public QueryInput {
public:
    LabelInput() { setupLabelMenuForButton(m_popUp); }
    void setValue(const findQueryRow &row) override { setLabelValueToMenu(m_popUp, valueOfRow(row).toInt()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddIntegerParamToQuery(query, kind, comparison, getLabelValueFromMenu(m_popUp));
    }

private:
    QComboBox *const m_popUp = addPopUp(*this, Text::Value());
};
}

QueryInput *noInput()
{
    return new NoInput;
}

QueryInput *labelInput()
{
    return new LabelInput;
}

QueryInput *fileKindInput()
{
    // The order here is the order in the menu. Entries can be moved freely, because the kind is
    // stored and not the index.
    return new FileKindInput({
        {FindFileKind::Photo, Text::Photo()},
        {FindFileKind::Raw, Text::RawPhoto()},
        {FindFileKind::Movie, Text::Video()},
        {FindFileKind::Song, Text::Song()},
        {FindFileKind::AudioTrack, Text::AudioCdTrack()},
        {FindFileKind::Media, Text::MediaFile()},
        {FindFileKind::Document, Text::Document()},
        {FindFileKind::Text, Text::TextFile()},
        {FindFileKind::Email, Text::Email()},
        {FindFileKind::Font, Text::Font()},
        {FindFileKind::Archive, Text::Archive()},
        {FindFileKind::Zip, Text::ZipArchive()},
        {FindFileKind::DiskImage, Text::DiskImage()},
        {FindFileKind::Application, Text::Application()},
        {FindFileKind::Folder, Text::Folder()},
        {FindFileKind::Alias, Text::Link()},
        {FindFileKind::Invisible, Text::HiddenItem()},
    });
}

QueryInput *flashInput()
{
    // 0 means that the flash fired. These numbers are stored in searches, so changing them would
    // change what existing searches find.
    return new ChoiceInput({{0, Text::Fired()}, {1, Text::DidNotFire()}});
}

QueryInput *ratingInput()
{
    // The number of stars is the stored value, from 0 to 5.
    std::vector<ChoiceInput::Choice> choices = {{0, Text::NoStars()}};
    for (int stars = 1; stars <= 5; ++stars)
        choices.emplace_back(stars, ratingString(stars));
    return new ChoiceInput(choices);
}

QueryInput *relationInput()
{
    // The numbers 0 to 2 are what the query gets, so a new relation needs a new number, wherever
    // it appears in the menu.
    return new ChoiceInput({{0, Text::Exactly()}, {1, Text::OrLarger()}, {2, Text::OrSmaller()}});
}

QueryInput *weekdayInput()
{
    // Stores 0 to 6. The menu begins with Sunday in every locale, and just the names follow the
    // language: 0 asks Qt for day 7, 1 for day 1, which is Monday.
    constexpr int days = 7;
    std::vector<ChoiceInput::Choice> choices;
    for (int day = 0; day < days; ++day) // 0 is Sunday, but Qt uses 7
        choices.emplace_back(day, QLocale().standaloneDayName(day ? day : days));
    return new ChoiceInput(choices);
}
