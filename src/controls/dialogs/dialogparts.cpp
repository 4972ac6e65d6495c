/*
 * Creates the layouts, headings and buttons that give dialogs the same margins and behavior.
 * Layouts and labels come back without an owner unless a window was passed, so the caller has to
 * put them into a window or layout, which then takes them over. Buttons belong to their box.
 */
#include "controls/dialogs/dialogparts.h"

#include "controls/widgets/elidedlabel.h"
#include "core/text/common.texts.h"

#include <QDialog>
#include <QFormLayout>
#include <QGridLayout>
#include <QIcon>
#include <QPushButton>

QVBoxLayout *windowColumn(QWidget *window)
{
    auto *column = new QVBoxLayout(window);
    column->setContentsMargins(windowMargins);
    column->setSpacing(betweenControls);
    return column;
}

QFormLayout *windowForm()
{
    constexpr int betweenRows = 8;
    auto *form = new QFormLayout;
    form->setHorizontalSpacing(betweenControls);
    form->setVerticalSpacing(betweenRows);
    return form;
}

ElidedLabel *boldName(const QString &name)
{
    auto *label = new ElidedLabel;
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);
    label->setText(name);
    return label;
}

QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence)
{
    constexpr int iconSide = 64;
    auto *picture = new QLabel;
    picture->setPixmap(icon.pixmap(iconSide));
    auto *title = boldName(name);
    auto *text = new QLabel(sentence);
    text->setWordWrap(true);

    auto *heading = new QGridLayout;
    heading->setHorizontalSpacing(16);
    heading->addWidget(picture, 0, 0, 2, 1, Qt::AlignTop);
    heading->addWidget(title, 0, 1);
    heading->addWidget(text, 1, 1, Qt::AlignTop);
    heading->setColumnStretch(1, 1);
    // The sentence's row takes any extra height, so the name stays right above it.
    heading->setRowStretch(1, 1);
    return heading;
}

void replaceHeading(QVBoxLayout *column, QWidget *&shown, QLayout *heading)
{
    // Deletes the old labels along with their widget, so keep no pointers to them. `shown` must be
    // null the first time; afterwards it refers to the new widget.
    delete shown;
    shown = new QWidget;
    shown->setLayout(heading);
    heading->setContentsMargins({});
    column->insertWidget(0, shown);
}

QPushButton *addDialogButton(QDialogButtonBox *box, TextID text, QDialogButtonBox::ButtonRole role)
{
    QPushButton *button = box->addButton(text(), role);
    // Otherwise the button would become the default while it has the focus, and Return would press
    // it.
    button->setAutoDefault(false);
    return button;
}

// The box makes the first button the default when it's shown. Calling setDefault() before the box is in the
// dialog would disable the Return key as soon as people leave a button.
QPushButton *addAcceptAndCancel(QDialogButtonBox *box, QDialog &dialog, const QString &accept)
{
    // Keeps its autoDefault, unlike Cancel, so it is the one that the box can make the default.
    QPushButton *button = box->addButton(accept, QDialogButtonBox::AcceptRole);
    addDialogButton(box, Text::Cancel, QDialogButtonBox::RejectRole);
    QObject::connect(box, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(box, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    return button;
}
