#pragma once

struct Producers;

// The commands for texts, books, packages and the like.
void addDocumentProducers(Producers &all);
