/*
 * Lets people choose the settings of a slide show. The constructor fills the menus and fields from
 * lastSettings(), which last as long as the program runs, and takeSettings() writes the choices
 * back there; the background colour also goes to the preferences. Menu positions serve directly as
 * setting values, so the choices in each menu must stay in the same order as the enums in
 * SlideShowSettings, or as slideOrders().
 */
#include "mediatools/windows/slideshowdialog.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/fields/colorwell.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/elidedlabel.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "mediatools/slideshow/slides.h"
#include "mediatools/windows/slideshow.texts.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSpinBox>

static const Pref<QString> storedBackground{"SlShBGColor"}; // as "#rrggbb"

static SlideShowSettings &lastSettings()
{
    static SlideShowSettings settings;
    return settings;
}

static QLabel *pictureOfFirst(const VextalItem &slide)
{
    constexpr int side = 220;
    // A loose file is shown by its icon, and so is an item whose thumbnail is null.
    const QImage stored = slide.isLooseFile() ? QImage() : inSRgb(slide.thumbnail());
    auto *label = new QLabel;
    const double ratio = label->devicePixelRatio();
    // The thumbnail is scaled in device pixels: at a ratio of 2, it is fitted into 440 × 440
    // pixels. Setting the same ratio on the pixmap below makes the label show it within 220 × 220;
    // otherwise it would appear twice as large.
    QPixmap picture = stored.isNull() ? iconForItem(slide).pixmap(side / 2)
                                      : QPixmap::fromImage(stored.scaled(QSize(side, side) * ratio,
                                          Qt::KeepAspectRatio, Qt::SmoothTransformation));
    if (!stored.isNull())
        picture.setDevicePixelRatio(ratio);
    label->setPixmap(picture);
    label->setAlignment(Qt::AlignCenter);
    return label;
}

static QStringList orderTitles()
{
    QStringList titles;
    // An order without a title gives an empty string, which addMenu() turns into a separator. It
    // must not be left out, since positions in the menu are indices into slideOrders().
    for (const ItemOrder &order : slideOrders())
        titles << (order.title ? order.title() : QString());
    return titles;
}

SlideShowDialog::SlideShowDialog(const ItemList &slides, QWidget *parent)
    : QDialog(parent)
    , m_displayTime(new QSpinBox)
    , m_background(new TavColorWell)
{
    const SlideShowSettings &last = lastSettings();
    setWindowTitle(Text::SlideShow());
    auto *name = new ElidedLabel;
    name->setText(VextalItem::displayNameFromArray(slides));
    name->setAlignment(Qt::AlignCenter);
    // The window's size follows its layout, so a long name would widen it. With Ignored, the label
    // takes the width that the other parts need.
    name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    QFormLayout *form = windowForm();
    m_order = addMenu(*form, Text::SlideOrderTitle, orderTitles(), last.order);
    m_presentation = addMenu(*form, Text::SlidePresentation,
        {Text::SlidesInWindow(), Text::SlidesInFullScreen()}, last.presentation);
    m_transition = addMenu(*form, Text::SlideTransition,
        {Text::None(), Text::CrossFade(), Text::SlideInFromRight(), Text::SlideInFromLeft()},
        last.transition);
    m_displayTime->setRange(1, 3600);
    m_displayTime->setSuffix(Text::SlideSeconds());
    m_displayTime->setValue(last.displayTime);
    form->addRow(Text::SlideDisplayTime.withColon(), m_displayTime);
    m_afterwards = addMenu(*form, Text::SlideShowAfterwards,
        {Text::CloseSlideShow(), Text::StayOnLastSlide(), Text::StartSlidesAgain()}, last.afterwards);
    // The stored colour comes before the one in the last settings. If the stored text isn't a
    // colour, the QColor is invalid and the last settings apply, which begin with black.
    const QColor background(storedBackground.get());
    m_background->setColor(background.isValid() ? background : last.background);
    m_background->setAccessibleName(Text::SlideBackground());
    form->addRow(Text::SlideBackground.withColon(), m_background);

    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::StartSlideShow());

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(pictureOfFirst(*slides.first()));
    column->addWidget(name);
    column->addLayout(form);
    column->addWidget(buttons);
    m_order->setFocus();
}

QComboBox *SlideShowDialog::addMenu(QFormLayout &form, TextID title, const QStringList &choices, int chosen)
{
    auto *menu = new QComboBox;
    for (const QString &choice : choices) {
        // A separator takes up an index like other entries, so `chosen` and currentIndex() count
        // it too.
        if (choice.isEmpty())
            menu->insertSeparator(menu->count());
        else
            menu->addItem(choice);
    }
    menu->setCurrentIndex(chosen);
    form.addRow(title.withColon(), menu);
    return menu;
}

SlideShowSettings SlideShowDialog::takeSettings() const
{
    // name() leaves out the alpha value.
    storedBackground.set(m_background->color().name());
    // Assigns to the static settings and returns a copy, so the next dialog begins with these
    // choices.
    return lastSettings() = {
               .order = m_order->currentIndex(),
               .presentation = m_presentation->currentIndex(),
               .transition = m_transition->currentIndex(),
               .afterwards = m_afterwards->currentIndex(),
               .displayTime = m_displayTime->value(),
               .background = m_background->color(),
           };
}
