/*
 * Checks that controls and stored preferences follow each other in both directions. Controls are
 * operated with simulated clicks and keys, then the preferences are read; preferences are changed,
 * then the controls are read. The tests cover a whole pane, a number field changed from another
 * thread and a color well with its dialog. The last test covers the validators that decide which
 * characters a number field takes.
 */
#include "controls/settings/settingspane.h"

#include "controls/fields/colorwell.h"
#include "controls/fields/numbervalidators.h"
#include "controls/settings/bindings.h"
#include "core/text/common.texts.h"
#include "support/printers.h"

#include <QApplication>
#include <QCheckBox>
#include <QColorDialog>
#include <QLabel>
#include <QLineEdit>
#include <QSlider>
#include <QSpinBox>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>
#include <thread>

TEST(SettingsPane, ShowsDefaultsAndStoresAndFollowsChangesAtOnce)
{
    const Pref<bool> flag{"paneFlag", true};
    const Pref<QString> name{"paneName", "Shelf"};
    const Pref<int> size{"paneSize", 13, {6, 96}}, share{"paneShare", 10, {0, 100}};
    const std::unique_ptr<QWidget> pane(settingsPane({{{Text::Catalog,
        {SettingRow::checkBox(Text::Keep, flag), SettingRow::text(Text::Name(), name),
            SettingRow::number(Text::Size, size), SettingRow::percent(Text::Rating, share)}}}}));
    auto *box = pane->findChild<QCheckBox *>();
    // A spin box has a line edit of its own, so the order of the rows matters: the text row comes
    // before the number row and its field is found first.
    auto *field = pane->findChildren<QLineEdit *>().first();
    auto *spin = pane->findChild<QSpinBox *>();
    auto *slider = pane->findChild<QSlider *>();
    const auto shown = [&] {
        // The percentage is a label beside the slider, reached through their common parent.
        return QStringList{box->isChecked() ? "on" : "off", field->text(), spin->text(),
            slider->parent()->findChild<QLabel *>()->text()}
            .join('|');
    };
    EXPECT_EQ(shown(), "on|Shelf|13|10 %");

    box->click();
    // Typing starts at the beginning, so "My " goes in front of "Shelf".
    QTest::keyClick(field, Qt::Key_Home);
    QTest::keyClicks(field, "My ");
    spin->selectAll();
    QTest::keyClicks(spin, "24");
    QTest::keyClick(slider, Qt::Key_End);
    EXPECT_EQ(shown(), "off|My Shelf|24|100 %");
    EXPECT_EQ(
        std::tuple(flag.get(), name.get(), size.get(), share.get()), std::tuple(false, "My Shelf", 24, 100));

    // 500 is outside 6 to 96, so the spin box must show 13 again although this preference is never
    // reset.
    size.set(500); // out of range, so readers get the default
    for (const AnyPref &pref : std::initializer_list<AnyPref>{flag, name, share})
        pref.reset();
    EXPECT_EQ(shown(), "on|Shelf|13|10 %");
    EXPECT_EQ(slider->value(), 10);
    EXPECT_FALSE(flag.isStored() || name.isStored() || share.isStored());
}

TEST(SettingsPane, NumberFieldFollowsAnotherThread)
{
    const Pref<int> counter{"paneCounter", 1};
    QLineEdit field;
    bound(&field, counter);
    // The field starts with "1"; the minus and the letter are refused, which leaves "15".
    QTest::keyClicks(&field, "-5x");
    EXPECT_EQ(counter.get(), 15);
    std::thread([&] { counter.set(16); }).join();
    // The value is stored once the thread has been joined, but the field is updated later by the
    // event loop, so the test has to wait.
    EXPECT_TRUE(QTest::qWaitFor([&] { return field.text() == "16"; }));
}

TEST(ColorWell, CanBeSetWithTheKeyboard)
{
    const Pref<RgbColor> color{"wellColor", {1, 0, 0}};
    TavColorWell well;
    bound(&well, color);
    // Cancel comes first: the check at the start of the second round proves that it left the color
    // red.
    for (const bool accepts : {false, true}) {
        EXPECT_EQ(well.color().name(), "#ff0000");
        // This must be queued before the key press, which doesn't return until the dialog has
        // closed.
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QColorDialog *>(QApplication::activeModalWidget());
            dialog->setCurrentColor(Qt::blue);
            accepts ? dialog->accept() : dialog->reject();
        });
        QTest::keyClick(&well, Qt::Key_Space);
    }
    EXPECT_EQ(color.get(), (RgbColor{0, 0, 1}));
}

TEST(NumberValidators, KeepDigits)
{
    // The strict validator refuses a paste as a whole if one character is wrong, so "-12a3" leaves
    // nothing. The other one filters it to "-123", keeps a minus only at the start and drops
    // digits that aren't ASCII.
    const struct {
        const char *pasted, *digits, *withMinus;
    } cases[] = {{"007", "007", "007"}, {"-12a3", "", "-123"}, {"1-2", "", "12"}, {"1.5", "", "15"},
        {"٤٢", "٤٢", ""}, {"", "", ""}};
    for (const auto &[pasted, digits, withMinus] : cases) {
        QLineEdit strict, pure;
        strict.setValidator(new VXNumberFormatter(&strict));
        pure.setValidator(new VXPureNumberFormatter(&pure));
        strict.insert(pasted);
        pure.insert(pasted);
        EXPECT_EQ(strict.text(), digits);
        EXPECT_EQ(pure.text(), withMinus);
    }
    EXPECT_EQ(VXNumberFormatter::valueOf(u"٤٢"), 42u);
    // intOf stops at the largest int, while valueOf uses all 64 bits and gives no value for one
    // more than they hold.
    EXPECT_EQ(VXNumberFormatter::intOf(u"99999999999"), std::numeric_limits<int>::max());
    EXPECT_EQ(VXNumberFormatter::valueOf(u"18446744073709551615"), ~quint64());
    for (const char16_t *none : {u"18446744073709551616", u"-5", u""})
        EXPECT_EQ(VXNumberFormatter::valueOf(none), std::nullopt);
}
