/*
 * Opens sections for the readers and logs their keys, and warns of inputs that are out of bounds.
 */
#include "ProgramSections.h"

#include "CoreLog_.h"

void JoinedInputs::checkBounds(const SectionKeys& keys) const
{
    if (!keys.reads())
        return;
    // Numbers that `wrapped` returns unchanged pass silently; for others, the message gives the
    // wrapped value.
    for (const auto& [name, text] : {std::pair("A", &a), {"B", &b}})
        if (const double number = text->ToDouble(); CoreGfun::wrapped(number) != number)
            keys.countsAs(name, CoreGfun::wrapped(number), "it goes from -1 to 1");
}

void logKeys(const CoreNode& element, int indent, bool deeply)
{
    for (const CoreNode& key : element.getcn()) {
        if (key.leaf_())
            CoreLog_::debug(key.gettx() + ":" + key.getvl().Trim(), indent, 3);
        else if (deeply)
            logKeys(key, indent + 1, true);
    }
}

SectionKeys openSection(CoreProg& program, const CoreNode& parent, const CoreAnsx& name)
{
    // Set before the lookup, so it also names a section that the file lacks.
    program.readingTag = name;
    const CoreNode* section = sectionOf(parent, name);
    if (section) {
        CoreLog_::debug(name, 2, 3);
        logKeys(*section, 3, true);
    }
    return SectionKeys::from(section, program.rate);
}
