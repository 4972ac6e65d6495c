/*
 * Builds the parts that settings windows share: push buttons and the row that holds them.
 * helpButton() is a plainButton() that hands its topic to a command as a number.
 */
#include "controls/settings/settingswindow.h"

#include "controls/commands/commands.h"
#include "controls/settings/settings.texts.h"

#include <QBoxLayout>
#include <QPushButton>

QPushButton *helpButton(HelpTopic topic)
{
    QPushButton *button = plainButton(Text::HelpButton(), [topic] { Commands::run("openHelp", int(topic)); });
    if (!Commands::isOffered("openHelp"))
        button->hide();
    return button;
}

QPushButton *plainButton(const QString &title, std::function<void()> run)
{
    auto *button = new QPushButton(title);
    button->setAutoDefault(false);
    // The hint for the full title becomes the minimum, so a tight layout can't cut the title.
    button->setMinimumWidth(button->sizeHint().width());
    QObject::connect(button, &QPushButton::clicked, button, std::move(run));
    return button;
}

QLayout *buttonLine(const QList<QWidget *> &left, const QList<QWidget *> &right)
{
    auto *line = new QHBoxLayout;
    line->setSpacing(8);
    for (QWidget *part : left)
        line->addWidget(part);
    // Takes up the spare width, which pushes the second group to the right edge.
    line->addStretch();
    for (QWidget *part : right)
        line->addWidget(part);
    return line;
}
