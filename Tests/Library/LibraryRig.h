/*
 * Gives a library test a temporary data folder with its own setup, and helpers that write programs
 * and archives into it. Every call to loaded builds a new library over the same folder and pool,
 * so a test can imitate a restart and see what was kept on disk. In contrast, place works without
 * files and puts programs straight into a library.
 */
#pragma once

#include "CoreButl.h"
#include "CoreMmry.h"
#include "TemporaryFolder.h"

#include <fstream>

// A data folder of a test's own, and libraries that are loaded from it.
struct LibraryRig {
    LibraryRig()
    {
        for (const char* folder : {"Setups", "Programs", "Archives", "Plugins", "More"})
            std::filesystem::create_directory(folder_ / folder);
        // Has to end in a separator, because subpaths are appended to it as they stand.
        setup.dataPath = folder_ / "";
        setup.setupSubPath = "Setups/";
        setup.programSubPath = "Programs/";
        setup.vectorSubPath = "Vectors/";
        setup.cacheSubPath = "Cache/";
        setup.veltaSubPath = "Archives/";
        setup.veltaPluginSubPath = "Plugins/";
    }

    std::string operator/(const std::string& name) const { return folder_ / name; }
    void write(const std::string& name, const CoreAnsx& content) const
    {
        // The stream is a temporary and closes at the end of the statement, so a load that follows
        // sees the whole file.
        std::ofstream(folder_ / name) << content.str();
    }
    static CoreAnsx program(const CoreAnsx& name, const CoreAnsx& more = "")
    {
        // Both texts go in unescaped, so more can bring its own tags.
        return CoreAnsx("<PROGRAM><NAME>") + name + "</NAME>" + more + "</PROGRAM>";
    }
    // Writes an archive with a single item.
    void pack(const std::string& file, const CoreAnsx& item, const CoreAnsx& content) const
    {
        CoreFsys made(pool);
        bool isNew;
        made.setit(made.crtit(isNew, item), content.c_str(), content.Length());
        made.savea(folder_ / file, ArchiveChecksum::none, CoreXmlm::plain);
    }

    CoreSptr<CoreMmry> library() const { return std::make_shared<CoreMmry>(pool, setup); }
    CoreSptr<CoreMmry> loaded(const CoreAnsx& listFile, CoreMmry::LoadOptions options = {}) const
    {
        // The setup is handed over at this moment, so a test can change it between two loads.
        auto made = library();
        made->init2();
        made->scanp(false);
        made->loads(listFile, 0, options);
        return made;
    }

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    LibrarySetup setup;

private:
    TemporaryFolder folder_;
};

// A program that place() puts into a slot, without a file.
struct Placed {
    int slot;
    const char* name;
    const char* category = "";
    const char* category1 = "";
    const char* category2 = "";
};

inline void place(CoreMmry& library, std::initializer_list<Placed> programs)
{
    for (const Placed& program : programs) {
        // The slot travels as SEQUENCE: {2, "Hall"} gives 2 there and three empty categories.
        const CoreAnsx text =
            CoreAnsx("<SETUP><PROGRAM><NAME>") + program.name + "</NAME><SEQUENCE>" + program.slot +
            "</SEQUENCE><CATEGORY>" + program.category + "</CATEGORY><SUBCATEGORY1>" + program.category1 +
            "</SUBCATEGORY1><SUBCATEGORY2>" + program.category2 + "</SUBCATEGORY2></PROGRAM></SETUP>";
        library.dumpi(text, true);
    }
}
