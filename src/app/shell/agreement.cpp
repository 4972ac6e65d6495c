/*
 * Asks people to accept the license agreement and remembers that they did. The check box and the
 * Continue button don't know each other: both are tied to the preference agreementIsTicked. The
 * lasting answer is acceptedAgreement, which is set only after the dialog was accepted.
 */
#include "app/shell/agreement.h"

#include "app/shell/documentview.h"
#include "app/shell/shell.texts.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/settings/bindings.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPushButton>

static const Pref<int> acceptedAgreement{"LAShownV"};
static const Pref<bool> agreementIsTicked{"acceptLAg"};

QSRLicenseAgreementController::QSRLicenseAgreementController(QWidget *parent)
    : QDialog(parent)
{
    setWindowTitle(Text::AgreementTitle());
    auto *box = new QDialogButtonBox;
    addDialogButton(box, Text::Quit, QDialogButtonBox::RejectRole);
    QPushButton *goOn = addDialogButton(box, Text::Continue, QDialogButtonBox::AcceptRole);
    connect(box, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(box, &QDialogButtonBox::rejected, this, &QDialog::reject);

    // Takes back a tick from an earlier time when people ticked the box but then quit.
    agreementIsTicked.set(false);
    agreementIsTicked.follow(goOn, [goOn](bool isTicked) { goOn->setEnabled(isTicked); });
    QAbstractButton *tick = bound(new QCheckBox(Text::AgreementIsAccepted()), agreementIsTicked);

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(tick, 1);
    buttons->addWidget(box);
    layOutDocumentWindow(this, Text::AgreementHeading(), Text::AgreementIntroduction(),
        new DocumentView("Agreement"), buttons);
    // Continue is disabled at first, so the keyboard starts at the box that enables it.
    tick->setFocus();
}

bool QSRLicenseAgreementController::showLicenseAgreementWindow(QWidget *parent)
{
    // Any value but 0 counts as accepted.
    if (acceptedAgreement.get() != 0)
        return true;
    if (QSRLicenseAgreementController(parent).exec() != Accepted)
        return false;
    acceptedAgreement.set(1);
    // Saved right away, so that people aren't asked again if the program ends unexpectedly later
    // on.
    VXPrefsManager::singleton().savePrefs();
    return true;
}
