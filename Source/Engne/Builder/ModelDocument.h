#pragma once

#include "CoreEnvu.h"
#include "CoreXml_.h"

#include <optional>
#include <vector>

// The document of a model: a vector of elements, each with its level and the file that holds its value.
class ModelDocument {
public:
    explicit ModelDocument(const CoreAnsx& start = {});    // from a template, or with an empty vector

    // States the range of levels. What the template says besides, or otherwise, is taken over.
    void complete(const CoreAnsx& modelTemplate);
    // The new element also gets the first element of a template's text, if there is one.
    void add(const CoreAnsx& file, const CoreAnsx& level, const CoreAnsx& elementTemplate = {});
    bool empty() const { return elements == 0; }
    // Makes the folder that it lacks. The report says where the document goes. Throws a text when it can't.
    void save(const CoreAnsx& path, bool spaced, const CoreAnsx& announcement, CoreAnsx& report) const;

private:
    CoreXml_ document;
    int elements = 0;    // that were added
};

// An element of a saved model.
struct ModelPoint {
    double level = 0;
    double value = 0;    // the first in its file; 0 without one, or when the name leaves the model's folder
    CoreAnsx file;       // as the model names it
};
// Nothing when the model can't be read.
std::optional<std::vector<ModelPoint>> readModel(const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
// The same, sorted by keys with the offset CoreButl::dCsortscale. False when the model can't be read.
bool readPoints(CoreList<CoreEnvu::SORTEDLOC>& points, const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
bool readDocument(CoreXml_& document, const CoreAnsx& path);    // also false for malformed text
