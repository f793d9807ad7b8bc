#pragma once

#include "CoreXml_.h"

// The document of a model: a vector of elements, each with its level and the file that holds its value.
class ModelDocument {
public:
    static bool given(const CoreAnsx& text) { return text != "" && text != "0"; }

    explicit ModelDocument(const CoreAnsx& start = {});    // from a template, or with an empty vector

    // States the range of levels. What the template says besides, or otherwise, is taken over.
    void complete(const CoreAnsx& modelTemplate);
    // The new element also gets the first element of a template's text, if there is one.
    void add(const CoreAnsx& file, const CoreAnsx& level, const CoreAnsx& elementTemplate = {});
    // Makes the folder that it lacks. The report says where the document went, and when it didn't.
    void save(const CoreAnsx& path, bool spaced, const CoreAnsx& announcement, CoreAnsx& report) const;

private:
    CoreXml_ document;
};
