#pragma once

class AppDelegate;
class BusObject;

// Offers on the session bus what scripts and other programs can ask for. docs/scripting.md describes it.
void offerScripting(BusObject &bus, AppDelegate &program);

// For running without a user at the screen: messages are dismissed automatically, questions are sent over the
// bus, and callers can control the main window.
void offerUnattendedUse(BusObject &bus, AppDelegate &program);
