#pragma once

class QObject;

// Answers what the model asks of cataloguing, and follows the volumes that come and go while the context
// lives. Once, at start, on the main thread.
void provideCatalogServices(QObject *context);
