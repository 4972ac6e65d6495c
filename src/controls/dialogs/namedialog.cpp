#include "controls/dialogs/namedialog.h"

#include "catalog/media/kindtext.h"
#include "core/text/common.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

NameDialog::NameDialog(const QString &title, const QString &prompt, const QString &name)
    : QDialog(QApplication::activeWindow())
    , m_field(new QLineEdit)
{
    setWindowTitle(title);
    auto *label = new QLabel(prompt);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    m_field->setAccessibleName(prompt);
    m_field->setMinimumWidth(fontMetrics().averageCharWidth() * 48);

    auto *buttons = new QDialogButtonBox;
    QPushButton *ok = addAcceptAndCancel(buttons, *this, Text::OK());
    ok->setEnabled(false);
    connect(m_field, &QLineEdit::textChanged, ok,
        [ok](const QString &text) { ok->setEnabled(!text.trimmed().isEmpty()); });
    m_field->setText(name);
    const qsizetype suffix = pathExtension(name).size();
    m_field->setSelection(0, int(suffix ? name.size() - suffix - 1 : name.size()));

    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(label);
    column->addWidget(m_field);
    column->addWidget(buttons);
}

QString NameDialog::name() const
{
    return m_field->text();
}

QCheckBox *NameDialog::addOption(const QString &title, bool isOn)
{
    auto *option = new QCheckBox(title);
    option->setChecked(isOn);
    static_cast<QVBoxLayout *>(layout())->insertWidget(layout()->indexOf(m_field) + 1, option);
    setTabOrder(m_field, option);
    return option;
}
