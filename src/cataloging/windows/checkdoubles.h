#pragma once

#include "cataloging/request/questions.h"

#include <QDialog>

// Asks people what to do if a volume or folder already has a catalog.
class VXCheckDoublesController : public QDialog {
public:
    explicit VXCheckDoublesController(const DuplicateQuestion &question, QWidget *parent = nullptr);

    DuplicateAnswer ask();
};
