/*
 * Transfers a model's entries between its document and the lists in memory. ldraw fills the list
 * of one type, and upraw later writes this list back into the document and into the value files
 * that its elements name. Entries and elements are matched by file name, so an entry's `item` must
 * stay the same between the two calls.
 */
#include "CoreDysm.h"

#include "CoreButl.h"
#include "CoreRcsv.h"
#include "Files.h"
#include "ModelDocument.h"

#include <cstdio>

bool CoreDysm::ldraw(const CoreAnsx& path, iCrawtypes rt)
{
    // Cleared before reading, so the list is empty if the document can't be read.
    lists[rt].clear();
    const auto points = readModel(path, fsys);
    if (!points)
        return false;
    for (const ModelPoint& point : *points) {
        CoreStlc& entry = *lists[rt].bnset(CoreButl::order(point.level, CoreButl::dCsortscale));
        entry.weight = point.level;
        entry.csv = point.value;
        entry.item = point.file;
    }
    return true;
}

bool CoreDysm::upraw(const CoreAnsx& path, iCrawtypes rt, bool print)
{
    CoreXml_ document;
    if (!readDocument(document, path))
        return false;

    const CoreAnsx folder = CoreButl::getpt(path);
    bool written = true;
    const auto saveValue = [&](const CoreStlc& entry) {
        const auto file = pathBelow(folder, entry.item);
        if (!file || entry.item == "")
            return;
        // A value whose folder doesn't exist is skipped, and this doesn't count as a failure.
        const CoreAnsx place = CoreButl::getpt(fsys->getdt() + *file);
        if (place == "" || isFolder(place))
            written &= CoreRcsv(fsys).wfile(*file, &entry.csv, 1, false);
    };
    // Updates an element, and the file with its value. Returns false if the element must be removed, because
    // its entry has a weight below 0.
    const auto update = [&](CoreNode& element) {
        const CoreAnsx name = element.getls("FILENAME");
        // The loop doesn't stop at the first match: if several entries share the name, the last
        // one sets the weights. An element without an entry stays as it is.
        for (int i = 0; i < lists[rt].size(); ++i) {
            const CoreStlc& entry = *lists[rt][i];
            if (entry.item != name)
                continue;
            if (entry.weight < 0)
                return false;
            for (const char* weight : {"WEIGHT", "BUSWEIGHT"}) {
                element.delcn(weight);
                element.addcd(CoreNode(weight, presentNumber(entry.weight)));
            }
            saveValue(entry);
        }
        return true;
    };
    if (CoreNode* vector = document.getrt()->getcd("VECTOR"))
        std::erase_if(vector->getcn(),
                      [&](CoreNode& element) { return element.gettx() == "ELEMENT" && !update(element); });

    // Printing replaces only the writing of the document. The value files have already been saved
    // by `update`.
    if (print)
        std::printf("%s\n", document.settc(true, true).c_str());
    else
        written &= document.settf(path, true, false);
    return written;
}
