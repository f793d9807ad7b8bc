#include "CoreDysm.h"

#include "CoreButl.h"
#include "CoreRcsv.h"
#include "Files.h"
#include "ModelDocument.h"

#include <cstdio>

bool CoreDysm::ldraw(const CoreAnsx& path, iCrawtypes rt)
{
    steps[rt].clear();
    const auto points = readModel(path, fsys);
    if (!points)
        return false;
    for (const ModelPoint& point : *points) {
        CoreStlc& step = *steps[rt].bnset(CoreButl::order(point.level, CoreButl::dCsortscale));
        step.weight = point.level;
        step.csv = point.value;
        step.item = point.file;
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
    const auto saveValue = [&](const CoreStlc& step) {
        const auto file = pathBelow(folder, step.item);
        if (!file || step.item == "")
            return;
        const CoreAnsx place = CoreButl::getpt(fsys->getdt() + *file);
        if (place == "" || isFolder(place))
            written &= CoreRcsv(fsys).wfile(*file, &step.csv, 1, false);
    };
    // Updates an element, and the file with its value. Returns false if the element must be removed, because
    // its step has a weight below 0.
    const auto update = [&](CoreNode& element) {
        const CoreAnsx name = element.getls("FILENAME");
        for (int i = 0; i < steps[rt].size(); ++i) {
            const CoreStlc& step = *steps[rt][i];
            if (step.item != name)
                continue;
            if (step.weight < 0)
                return false;
            for (const char* weight : {"WEIGHT", "BUSWEIGHT"}) {
                element.delcn(weight);
                element.addcd(CoreNode(weight, presentNumber(step.weight)));
            }
            saveValue(step);
        }
        return true;
    };
    if (CoreNode* vector = document.getrt()->getcd("VECTOR"))
        std::erase_if(vector->getcn(),
                      [&](CoreNode& element) { return element.gettx() == "ELEMENT" && !update(element); });

    if (print)
        std::printf("%s\n", document.settc(true, true).c_str());
    else
        written &= document.settf(path, true, false);
    return written;
}
