// Conditions on numbers and camera settings.
#include "search/windows/queryinputs.h"

#include "controls/fields/decimalvalidator.h"
#include "controls/fields/numbervalidators.h"
#include "core/base/userlocale.h"
#include "core/preferences/coreprefs.h"
#include "core/text/strings.h"
#include "core/values/conversions.h"
#include "search/windows/inputparts.h"
#include "search/windows/query.texts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLineEdit>

namespace {
// The size is counted in the smallest unit. The default of 1 lets that unit be given by its title
// alone.
struct AmountUnit {
    QString title;
    qint64 size = 1;
};

// A number with a choice of units, beginning with the smallest. Searches only store whole numbers of the
// smallest unit.
class AmountInput : public QueryInput {
public:
    // Decides whether an empty field leaves the condition out or still adds one.
    enum class WhenEmpty { NoCondition, Zero };

    // The first unit must have size 1, because amounts are stored in it. usualUnit is an index
    // into units. Without units there is no menu, m_popUp stays null and the number counts as it
    // is.
    explicit AmountInput(std::vector<AmountUnit> units = {}, size_t usualUnit = 0,
        WhenEmpty whenEmpty = WhenEmpty::NoCondition)
        : m_units(std::move(units))
        , m_whenEmpty(whenEmpty)
        , m_field(new QLineEdit)
    {
        m_field->setAccessibleName(Text::Value());
        m_field->setValidator(new DecimalValidator(m_field));
        m_field->setMinimumWidth(50);
        m_field->setMaximumWidth(110);
        m_field->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
        layout()->addWidget(m_field);
        setFocusProxy(m_field);
        if (m_units.empty())
            return;
        m_popUp = addPopUp(*this, Text::Unit());
        for (const AmountUnit &unit : m_units)
            m_popUp->addItem(unit.title);
        m_popUp->setCurrentIndex(int(usualUnit));
    }

    // Chooses the largest unit without a remainder, or one that makes the number shorter: "2 weeks", "45
    // days", "1.5 MB".
    void setValue(const findQueryRow &row) override
    {
        // Tries the units from small to large and keeps the last one that passes. With decimal
        // units, 1500000 bytes first become "1500" KB without a remainder, then "1.5" MB, which is
        // shorter. "0.0015" GB is longer again, so MB stays. 45 days stay days, because "1.5"
        // months is longer than "45".
        const qint64 amount = valueOfRow(row).toLongLong();
        QString text = QString::number(amount);
        size_t best = 0;
        for (size_t unit = 1; amount != 0 && unit < m_units.size(); ++unit) {
            const QString inUnit = DecimalValidator::textOf(double(amount) / double(m_units[unit].size));
            const bool isBetter = amount % m_units[unit].size == 0 || inUnit.size() < text.size();
            // Reads the text back, because a short text may be a rounded one. Without this check,
            // showing a search and storing it again could change its amount.
            if (isBetter && amountOf(inUnit, m_units[unit].size) == amount) {
                text = inUnit;
                best = unit;
            }
        }
        // Zero is the same in every unit, so the menu keeps the unit it has.
        if (m_popUp && amount != 0)
            m_popUp->setCurrentIndex(int(best));
        m_field->setText(text);
    }

    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        if (!m_field->text().isEmpty() || m_whenEmpty == WhenEmpty::Zero)
            findAddIntegerParamToQuery(query, kind, comparison, amount());
    }

private:
    qint64 amount() const
    {
        // An index in the menu is also an index in m_units, because the constructor adds the
        // titles in that order.
        return amountOf(m_field->text(), m_popUp ? m_units[size_t(m_popUp->currentIndex())].size : 1);
    }

    // Converts a typed number to the smallest unit, at most the largest qint64. The estimate as a
    // double comes first, because multiplying the integers could overflow.
    static qint64 amountOf(const QString &text, qint64 unit)
    {
        constexpr qint64 largest = std::numeric_limits<qint64>::max();
        const double about = DecimalValidator::valueOf(text).value_or(0) * double(unit);
        // As a double, the largest qint64 rounds up to 2^63, which no longer fits. That's why an
        // equal value must be caught as well.
        if (about >= double(largest))
            return largest;
        // Whole numbers are multiplied as integers, because a double isn't exact above 2^53.
        // Others use the rounded estimate: "1.5" with a unit of 1000000 gives 1500000.
        const std::optional<quint64> whole = VXNumberFormatter::valueOf(text);
        return whole ? qint64(*whole) * unit : qRound64(about);
    }

    const std::vector<AmountUnit> m_units;
    const WhenEmpty m_whenEmpty;
    QLineEdit *const m_field;
    QComboBox *m_popUp = nullptr; // with units
};

// For showing a number: "5.6" becomes "5,6" where the decimal sign is a comma. Texts without a
// point, such as "1/60", stay the same.
QString withDecimalSign(QString number)
{
    return number.replace('.', userLocale().decimalPoint());
}

// The way back, for the conversions that expect a point. A comma is also accepted where the locale
// uses another sign.
QString withPoint(QString number)
{
    return number.replace(userLocale().decimalPoint(), ".").replace(',', '.');
}

// A text field for a value, with a menu of common ones.
class SuggestedValueInput : public QueryInput {
public:
    SuggestedValueInput(const QStringList &values, const QString &first)
        : m_field(addPopUp(*this, Text::Value()))
    {
        m_field->setEditable(true);
        // Otherwise, pressing Return would add the typed text to the menu.
        m_field->setInsertPolicy(QComboBox::NoInsert);
        m_field->setCompleter(nullptr); // "100" must not turn into "1000"
        for (const QString &value : values)
            m_field->addItem(withDecimalSign(value));
        // Comes after the entries, because the first one added to an empty menu becomes the
        // current one.
        m_field->setCurrentText(withDecimalSign(first));
        setFocusProxy(m_field);
    }
    void setValue(const findQueryRow &row) override
    {
        // The field is editable, so this can also show a value that isn't in the menu.
        m_field->setCurrentText(withDecimalSign(valueOfRow(row).toString()));
    }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddIntegerParamToQuery(query, kind, comparison, PMRStringGetLongLongValue(text()));
    }

protected:
    QString text() const { return withPlainDigits(m_field->currentText()).trimmed(); }

private:
    QComboBox *const m_field;
};

// Uses the same field, but stores the value as two 16-bit numbers instead of one integer. The
// function passed as read decides how the text is understood.
class RationalInput : public SuggestedValueInput {
public:
    RationalInput(const QStringList &values, const QString &first, PackedRational (*read)(const QString &))
        : SuggestedValueInput(values, first)
        , m_read(read)
    {
    }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        // The lower half is passed first, then the upper half: 0x003C0001 is stored as 1 and 60.
        const PackedRational value = m_read(text());
        findAddRationalParamToQuery(query, kind, comparison, quint16(value), quint16(value >> 16));
    }

private:
    PackedRational (*const m_read)(const QString &);
};

// A number with a decimal sign, such as "0.5" or "0,5", is converted as a decimal number. Anything
// else, such as "1/60" or "2", goes to the conversion for exposures.
PackedRational readExposure(const QString &text)
{
    const QString number = withPoint(text);
    return number.contains('.') ? convDoubletoRational(confGetSafeDoubleValue(number))
                                : convExposureToRational(number);
}

PackedRational readFNumber(const QString &text)
{
    return convFStopToRational(withPoint(text));
}

// Each unit is 1000 or 1024 times the one before: 1, 1024, 1048576 and 1073741824 if the
// preference is off. It's read when the input is made, so an existing input keeps its units.
std::vector<AmountUnit> sizeUnits()
{
    const bool isDecimal = Prefs::kiloIs1000.get();
    std::vector<AmountUnit> units = {{Text::Bytes()}};
    for (const char letter : {'K', 'M', 'G'})
        units.push_back(
            {letter + QString(isDecimal ? "B" : "iB"), units.back().size * (isDecimal ? 1000 : 1024)});
    return units;
}
}

QueryInput *numberInput()
{
    return new AmountInput;
}

QueryInput *sizeInput()
{
    // An index into sizeUnits(), where bytes are 0 and kilobytes 1. Adding a unit before it would
    // change which one is chosen at first.
    constexpr size_t megabytes = 2;
    return new AmountInput(sizeUnits(), megabytes, AmountInput::WhenEmpty::Zero);
}

QueryInput *durationInput()
{
    return new AmountInput({{Text::Seconds()}, {Text::Minutes(), 60}});
}

// Stores days, with 30 for a month and 365 for a year. The chosen unit itself isn't stored: 14
// days come back as 2 weeks, 360 days as 12 months and 365 days as 1 year.
QueryInput *periodInput()
{
    return new AmountInput({{Text::Days()}, {Text::Weeks(), 7}, {Text::Months(), 30}, {Text::Years(), 365}});
}

QueryInput *focalLengthInput()
{
    return new SuggestedValueInput({"24", "50", "80", "100", "115", "200", "400", "600", "800"}, "100");
}

QueryInput *isoInput()
{
    return new SuggestedValueInput({"50", "100", "200", "400", "800", "1600", "3200"}, "200");
}

QueryInput *exposureInput()
{
    return new RationalInput(
        {"1/30", "1/45", "1/60", "1/125", "1/180", "1/250", "1/350", "1/500", "1/750", "1/1000"}, "1/60",
        readExposure);
}

QueryInput *fNumberInput()
{
    return new RationalInput(
        {"1.4", "1.7", "2", "2.8", "3.5", "4", "4.5", "5.6", "6.7", "8", "9", "11", "15", "22"}, "5.6",
        readFNumber);
}
