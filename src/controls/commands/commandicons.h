#pragma once

#include <QIcon>

// What stands beside a common command in every menu; null for the others.
QIcon iconOfCommand(const QString &name);
