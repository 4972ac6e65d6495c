/*
 * Declares the function that splits one CSV line into its fields.
 */
#pragma once

#include <QStringList>

QStringList arrayFromCSVFields(const QString &s);
