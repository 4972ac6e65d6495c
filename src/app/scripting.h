#pragma once

class AppDelegate;
class BusObject;

// What scripts and other programs can ask of this one on the session bus; docs/scripting.md tells them.
void offerScripting(BusObject &bus, AppDelegate &program);

// For a program that nobody sits in front of. Messages answer themselves, questions are asked on the bus, and
// the main window can be driven from there.
void offerUnattendedUse(BusObject &bus, AppDelegate &program);
