#pragma once

#include <QIcon>

// The icon of a common command in every menu, or null if the command has none.
QIcon iconOfCommand(const QString &name);
