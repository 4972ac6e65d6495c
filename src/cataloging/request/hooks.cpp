/*
 * Creates each of the two shared objects at its first use and then returns the same one.
 */
#include "cataloging/request/neighbours.h"
#include "cataloging/request/questions.h"

CatalogingNeighbours &catalogingNeighbours()
{
    static CatalogingNeighbours neighbours;
    return neighbours;
}

CatalogingQuestions &catalogingQuestions()
{
    static CatalogingQuestions questions;
    return questions;
}
