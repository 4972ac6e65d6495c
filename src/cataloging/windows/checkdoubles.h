#pragma once

#include "cataloging/request/questions.h"

#include <QDialog>

// There is a catalogue of what is to be catalogued: people say what shall happen.
class VXCheckDoublesController : public QDialog {
public:
    explicit VXCheckDoublesController(const DuplicateQuestion &question, QWidget *parent = nullptr);

    DuplicateAnswer ask();
};
