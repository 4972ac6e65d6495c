#pragma once

struct Producers;

// Adds the commands for texts, books, packages and the like.
void addDocumentProducers(Producers &all);
