#pragma once

#include "CoreEnvu.h"
#include "CoreXml_.h"

#include <optional>
#include <vector>

// The document of a model: a vector of elements, each with its level and the file that holds its value.
class ModelDocument {
public:
    explicit ModelDocument(const CoreAnsx& start = {});    // begins with a template, or with an empty vector

    // Adds the range of levels, then merges the template, whose values replace existing ones.
    void complete(const CoreAnsx& modelTemplate);
    // Adds an element for a file. `elementTemplate` is an XML text; its first element is put into the new
    // one.
    void add(const CoreAnsx& file, const CoreAnsx& level, const CoreAnsx& elementTemplate = {});
    bool empty() const { return elements == 0; }
    // Writes the document, and makes its folder if necessary. The report receives the announcement and the
    // path. Throws a text if the write fails.
    void save(const CoreAnsx& path, bool spaced, const CoreAnsx& announcement, CoreAnsx& report) const;

private:
    CoreXml_ document;
    int elements = 0;
};

// An element of a saved model.
struct ModelPoint {
    double level = 0;
    double value = 0;    // first value in `file`; 0 without a file, or with one outside of the model's folder
    CoreAnsx file;       // the file's name, as the model has it
};
// Returns the elements of a saved model, or nothing if the document can't be read.
std::optional<std::vector<ModelPoint>> readModel(const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
// Adds the elements of a saved model to `points`, sorted by keys with the offset CoreButl::dCsortscale.
// Returns false if the document can't be read.
bool readPoints(CoreList<CoreEnvu::SORTEDLOC>& points, const CoreAnsx& path, const CoreSptr<CoreFsys>& files);
// Reads a document. Returns false if it can't be read, or is malformed.
bool readDocument(CoreXml_& document, const CoreAnsx& path);
