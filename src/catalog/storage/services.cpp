/*
 * Holds the program's one set of services, created when first needed.
 */
#include "catalog/storage/services.h"

CatalogServices &catalogServices()
{
    static CatalogServices services;
    return services;
}
