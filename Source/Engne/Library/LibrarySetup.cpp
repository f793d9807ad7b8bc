#include "LibrarySetup.h"

CoreAnsx LibrarySetup::category(const CoreAnsx& text) const
{
    const CoreAnsx whole = text.Trim().UpperCase();
    return wholeCategories ? whole : whole.SubString(1, 3);
}
