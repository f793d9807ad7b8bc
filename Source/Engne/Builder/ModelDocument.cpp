/*
 * Writes the documents of models and reads them back. A ModelDocument collects elements with
 * `add`, gets its range and template from `complete`, and is written by `save`. For the way back,
 * readModel takes each element's value from the file it names, and readPoints sorts the result by
 * level. Failed reads show in the return value, whereas a failed write throws.
 */
#include "ModelDocument.h"

#include "CoreButl.h"
#include "CoreLutl.h"
#include "CoreRcsv.h"
#include "Files.h"
#include "NoValue.h"

ModelDocument::ModelDocument(const CoreAnsx& start)
{
    if (hasValue(start))
        document.getfc(start);
    else
        document.bldrt("VECTOR");
}

void ModelDocument::complete(const CoreAnsx& modelTemplate)
{
    const CoreAnsx highest = presentNumber(CoreButl::dCsinermsadjustment);
    const CoreAnsx lowest = CoreButl::dCdbmin;
    CoreNode range("COMMON");
    range.addcd(CoreNode("MAXVALUE", highest));
    range.addcd(CoreNode("MINVALUE", lowest));
    range.addcd(CoreNode("BUSMAXVALUE", highest));
    range.addcd(CoreNode("BUSMINVALUE", lowest));
    document.pappd({"VECTOR"}, std::move(range));

    // The range has to be in the document before this merge, or the template couldn't replace its
    // values.
    CoreXml_ more;
    CoreXml_::patch(more.getfc(modelTemplate), document.getrt());
}

void ModelDocument::add(const CoreAnsx& file, const CoreAnsx& level, const CoreAnsx& elementTemplate)
{
    CoreNode element("ELEMENT");
    element.addcd(CoreNode("FILENAME", file));
    element.addcd(CoreNode("WEIGHT", level));
    element.addcd(CoreNode("BUSWEIGHT", level));

    CoreXml_ more;
    CoreNode* root = more.getfc(elementTemplate);
    // The root stands above the text's outermost element, so its first child is the whole
    // template. It can be moved out, as `more` is discarded afterwards.
    if (root && !root->leaf_())
        element.addcd(std::move(*root->getcd()));
    document.pappd({"VECTOR"}, std::move(element));
    ++elements;
}

void ModelDocument::save(const CoreAnsx& path, bool spaced, const CoreAnsx& announcement,
                         CoreAnsx& report) const
{
    // This comes before the write, so `report` names the path even if the write fails.
    report += announcement + path + "\n";
    CoreLutl::crtpt(CoreButl::getpt(path));
    if (!document.settf(path, true, spaced))
        throw "NOT SAVED " + path;
}

bool readDocument(CoreXml_& document, const CoreAnsx& path)
{
    try {
        return document.getff(path) != nullptr;
    } catch (const CoreAnsx&) {
        return false;
    }
}

bool readPoints(CoreList<CoreEnvu::SORTEDLOC>& points, const CoreAnsx& path, const CoreSptr<CoreFsys>& files)
{
    const auto saved = readModel(path, files);
    if (!saved)
        return false;
    for (const ModelPoint& point : *saved) {
        CoreEnvu::SORTEDLOC& added = *points.bnset(CoreButl::order(point.level, CoreButl::dCsortscale));
        added.x = point.level;
        added.y = point.value;
        added.source = CoreButl::getpt(path) + point.file;
    }
    return true;
}

std::optional<std::vector<ModelPoint>> readModel(const CoreAnsx& path, const CoreSptr<CoreFsys>& files)
{
    CoreXml_ document;
    if (!readDocument(document, path))
        return {};

    std::vector<ModelPoint> points;
    // A readable document without a VECTOR gives an empty list, which differs from the missing
    // result above.
    if (const CoreNode* vector = document.getrt()->getcd("VECTOR"))
        for (const CoreNode& element : vector->getcn()) {
            if (element.gettx() != "ELEMENT")
                continue;
            const CoreAnsx name = element.getls("FILENAME");
            CoreRcsv values(files);
            // If there is no usable path, no file is opened. The element is still added, with the
            // value 0.
            if (const auto file = pathBelow(CoreButl::getpt(path), name))
                values.open_(*file);
            points.push_back({element.getld("BUSWEIGHT"), values.getdt(), name});
        }
    return points;
}
