#pragma once

#include <QDialog>

// What people must agree to before they first use the program.
class QSRLicenseAgreementController : public QDialog {
public:
    // Asks unless people have already agreed. Returns false if they quit or closed the window; they will be
    // asked again.
    [[nodiscard]] static bool showLicenseAgreementWindow(QWidget *parent);

private:
    explicit QSRLicenseAgreementController(QWidget *parent);
};
