/*
 * Links each control to its preference in both directions: a callback puts the preference's value
 * into the control, and a signal connection stores people's input. Setting a control can emit its
 * change signal, so the two templates compare values before they store anything, and the text
 * fields listen to textEdited, which setText doesn't send. The control is the context of every
 * connection, so these end with it.
 */
#include "controls/settings/bindings.h"

#include "controls/fields/colorwell.h"
#include "controls/fields/numbervalidators.h"

#include <QAbstractSlider>
#include <QLineEdit>
#include <QSpinBox>

template <typename T>
static QAbstractButton *boundSwitch(QAbstractButton *checkBox, const Pref<T> &preference)
{
    // Any number except 0 checks the box. If 5 is stored, the comparison below finds both sides
    // true, so the 5 isn't replaced by 1.
    preference.follow(checkBox, [checkBox](T value) { checkBox->setChecked(bool(value)); });
    QObject::connect(checkBox, &QAbstractButton::toggled, checkBox, [preference](bool on) {
        // Otherwise it only shows a change, and a default must not become a stored value.
        if (on != bool(preference.get()))
            preference.set(on);
    });
    return checkBox;
}

// A template because QSpinBox and QAbstractSlider have the same functions for range and value, but
// no common base class that declares them.
template <typename Control>
static Control *boundNumber(Control *control, const Pref<int> &preference)
{
    // The range must be set before the value, which would otherwise be cut to the control's
    // default range: a new QSpinBox ends at 99, so 250 would become 99. Setting the range can also
    // move the control's value, and nothing is connected yet that would store this.
    control->setRange(preference.range().least, preference.range().most);
    preference.follow(control, [control](int value) {
        if (value != control->value()) // don't replace what people are typing
            control->setValue(value);
    });
    QObject::connect(control, &Control::valueChanged, control, [preference](int value) {
        if (value != preference.get())
            preference.set(value);
    });
    return control;
}

QAbstractButton *bound(QAbstractButton *checkBox, const Pref<bool> &preference)
{
    return boundSwitch(checkBox, preference);
}

QAbstractButton *bound(QAbstractButton *checkBox, const Pref<int> &preference)
{
    return boundSwitch(checkBox, preference);
}

QSpinBox *bound(QSpinBox *field, const Pref<int> &preference)
{
    return boundNumber(field, preference);
}

QAbstractSlider *bound(QAbstractSlider *slider, const Pref<int> &preference)
{
    return boundNumber(slider, preference);
}

// Some preferences are counters that other threads change, so the field must be updated on its own thread.
static void followOnOwnThread(const AnyPref &preference, QLineEdit *field, const std::function<void()> &fill)
{
    fill();
    // invokeMethod calls `fill` directly if the change comes from the field's own thread, and
    // otherwise queues it for that thread's event loop.
    preference.observe(field, [field, fill] { QMetaObject::invokeMethod(field, fill); });
}

QLineEdit *bound(QLineEdit *field, const Pref<QString> &preference)
{
    followOnOwnThread(preference, field, [=] {
        // Each typed letter is stored and can come back here. Setting the same text again would
        // move the cursor to the end.
        if (const QString text = preference.get(); text != field->text())
            field->setText(text);
    });
    QObject::connect(
        field, &QLineEdit::textEdited, field, [=](const QString &text) { preference.set(text); });
    return field;
}

QLineEdit *bound(QLineEdit *field, const Pref<int> &preference)
{
    constexpr int mostDigits = 9; // so that every number fits into an int
    field->setValidator(new VXNumberFormatter(field));
    field->setMaxLength(mostDigits);
    const auto typed = [field] { return VXNumberFormatter::intOf(field->text()); };
    const auto show = [=] { field->setText(QString::number(preference.get())); };
    show();
    followOnOwnThread(preference, field, [=] {
        // Compares numbers, not texts, so a field that people have just emptied stays empty if the
        // preference is 0.
        if (typed() != preference.get())
            show();
    });
    QObject::connect(field, &QLineEdit::textEdited, field, [=] {
        // Numbers outside the range are not stored while people type. With a range from 10 to 50,
        // typing 25 first gives 2, which is skipped, and then 25, which is stored.
        if (typed() >= preference.range().least && typed() <= preference.range().most)
            preference.set(typed());
    });
    // Replaces text that wasn't stored, such as a number outside the range, with the preference's
    // value.
    QObject::connect(field, &QLineEdit::editingFinished, field, show);
    return field;
}

TavColorWell *bound(TavColorWell *well, const Pref<RgbColor> &preference)
{
    preference.follow(well, [well](const RgbColor &color) { well->setColor(color.toQColor()); });
    QObject::connect(well, &TavColorWell::colorChosen, well,
        [preference](const QColor &color) { preference.set(RgbColor::fromQColor(color)); });
    return well;
}
