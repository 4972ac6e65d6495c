#pragma once

#include <QDialog>

// What people agree to before they first use the program.
class QSRLicenseAgreementController : public QDialog {
public:
    // Asks unless they have agreed before. False: they quit or closed the window, and will be asked again.
    [[nodiscard]] static bool showLicenseAgreementWindow(QWidget *parent);

private:
    explicit QSRLicenseAgreementController(QWidget *parent);
};
