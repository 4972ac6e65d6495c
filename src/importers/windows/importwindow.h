#pragma once

class QWidget;

// File > Import: people choose a format, a catalogue folder if they like, and the files, which then wait for
// VXImportManager.
void runImportGUI(QWidget *parent);
