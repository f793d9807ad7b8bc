#include "LibrarySetup.h"

CoreAnsx LibrarySetup::category(const CoreAnsx& text) const
{
    const CoreAnsx whole = text.Trim().UpperCase();
    return wholeCategories ? whole : whole.SubString(1, 3);
}

std::array<CoreAnsx, 3> LibrarySetup::categoriesOf(const CoreNode& program) const
{
    return {category(program.getls("CATEGORY")), category(program.getls("SUBCATEGORY1")),
            category(program.getls("SUBCATEGORY2"))};
}
