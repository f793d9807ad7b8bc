#pragma once

#include "CoreEnvu.h"
#include "CoreXml_.h"

#include <optional>
#include <vector>

// The document of a model: a vector of elements, each with its level and the file that holds its value.
class ModelDocument {
public:
    explicit ModelDocument(const CoreAnsx& start = {});    // begins with the XML `start`, or an empty vector

    // Adds a fixed range for the levels. Then merges the template, whose values replace existing ones.
    void complete(const CoreAnsx& modelTemplate);
    // Adds an element for a file. The first element of the XML text `elementTemplate` becomes a child of the
    // new element.
    void add(const CoreAnsx& file, const CoreAnsx& level, const CoreAnsx& elementTemplate = {});
    bool empty() const { return elements == 0; }
    // Writes the document, and creates its folder if necessary. Appends `announcement` and `path` to
    // `report`. Throws a text if the write fails.
    void save(const CoreAnsx& path, bool spaced, const CoreAnsx& announcement, CoreAnsx& report) const;

private:
    CoreXml_ document;
    int elements = 0;
};

// An element of a saved model.
struct ModelPoint {
    double level = 0;
    double value = 0;    // first value in `file`, or 0 if the file has no value or can't be read
    CoreAnsx file;       // name of the file, as written in the model's document
};
// Returns the elements of a saved model, or nothing if the document can't be read.
std::optional<std::vector<ModelPoint>> readModel(const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
// Adds the elements of a saved model to `points`, sorted by level. Their sort keys are made from the level
// plus CoreButl::dCsortscale. Returns false if the document can't be read.
bool readPoints(CoreList<CoreEnvu::SORTEDLOC>& points, const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
// Returns false if the document can't be read, or is malformed.
bool readDocument(CoreXml_& document, const CoreAnsx& path);
