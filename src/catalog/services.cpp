/*
 * Holds the one CatalogServices of the program, created at the first call.
 */
#include "catalog/services.h"

CatalogServices &catalogServices()
{
    static CatalogServices services;
    return services;
}
