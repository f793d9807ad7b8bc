#pragma once

#include "CoreFsys.h"
#include "CoreLog_.h"
#include "CoreVctr.h"
#include "SectionKeys.h"

// Reads the tree of vectors (CoreVctr) that an H or a RAW section describes. The elements of a vector are
// files with samples, which are loaded later, or further vectors. A vector can also be in a separate file.
class VectorTree {
public:
    // `fileNames` receives the names of all files that the tree needs.
    VectorTree(CoreFsys& files, CoreAnsx folder, int rate, std::vector<CoreAnsx>& fileNames)
        : files(files), folder(std::move(folder)), rate(rate), fileNames(fileNames)
    {
    }
    virtual ~VectorTree() = default;

    // Returns the vector in the section's `ELEMENT`. If this fails, logs details and throws.
    std::unique_ptr<CoreVctr> read(const CoreNode& section);
    // Looks for the keys of a tree without one, so that KeysLookedFor knows those that are misplaced.
    void learnKeys();

protected:
    // These operations differ between H and RAW sections.
    virtual void readMore(SectionKeys& common, CoreVctr::Settings& settings) = 0;
    virtual void readMore(SectionKeys&, CoreVctr::Control&) {}
    virtual std::unique_ptr<CoreVctr> make(const CoreVctr::Settings& settings,
                                           std::vector<CoreVctr::Element> elements) = 0;

private:
    std::unique_ptr<CoreVctr> vector(const CoreNode& node);
    CoreVctr::Element element(const CoreNode& node);
    CoreVctr::Settings settings(SectionKeys common);
    CoreVctr::Control control(SectionKeys keys);
    std::unique_ptr<CoreVctr> vectorFile(const CoreAnsx& name, CoreAnsx& tag);

    CoreFsys& files;
    const CoreAnsx folder;
    const int rate;
    std::vector<CoreAnsx>& fileNames;
    CoreAnsx path;               // last `FILEPATH`, which also applies to the next elements
    int depth = 0, count = 0;    // depth in the tree, and number of vectors so far
};

// Puts a tree into a section, and lists all vectors of the tree there, children first.
template <class Section>
void plant(Section& section, std::unique_ptr<CoreVctr> tree)
{
    using Vector = typename decltype(section.root)::element_type;
    const auto list = [&](auto self, CoreVctr& node) -> void {
        for (const CoreVctr::Element& element : node.getel())
            if (element.vector)
                self(self, *element.vector);
        (node.islf_() ? section.leaves : section.cores).Add(static_cast<Vector*>(&node));
    };
    list(list, *tree);
    section.root.reset(static_cast<Vector*>(tree.release()));
    section.present = true;
}

template <class Section>
void logTree(const Section& section)
{
    CoreLog_::debug(CoreAnsx("iVleafvectors:") + section.leaves.size(), 3, 3);
    CoreLog_::debug(CoreAnsx("iVcorevectors:") + section.cores.size(), 3, 3);
}
