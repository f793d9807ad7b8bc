#pragma once

#include "ArchiveFormat.h"
#include "CoreArry.h"
#include "CorePool.h"
#include "CoreSmph.h"

#include <unordered_map>
#include <vector>

class ArchiveFile;

// The archive file system: named items from any number of archives, from plain files, or made by crtit. Names
// match regardless of case. An item's content is read when it is needed. A name without an item stands for a
// plain file: in the first data folder that has it, or as a path if there is no data folder.
//
// All operations are thread-safe. Items stay readable while other items are added. Item numbers are valid
// until init_. If an archive is damaged, loada, savea and appnd return false and change nothing.
class CoreFsys {
public:
    explicit CoreFsys(CoreSptr<CorePool> pool, CoreAnsx dataFolder = {});
    explicit CoreFsys(const CoreFsys& other);    // copies the items; changes don't affect `other`
    virtual ~CoreFsys();
    CoreFsys& operator=(const CoreFsys&) = delete;

    // Archives

    // Adds the items of an archive, which may itself be an item of `source`.
    bool loada(const CoreAnsx& path, CoreSptr<CoreFsys> source = {});
    bool loada(CoreSptr<CoreVfle> archive);    // loads an archive that begins at the file's position
    CoreAnsx getll() const;                    // returns the path of the archive loaded last
    // Saves the archive loaded last, with its own items and those that came from no archive.
    bool savea();
    // Save all items in a new archive.
    bool savea(const CoreAnsx& path, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer);
    bool savea(CoreVfle& memory, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer);
    // Adds the item `name` to the existing archive at `path`.
    bool appnd(const CoreAnsx& path, const CoreAnsx& name, ArchiveChecksum checksum);
    // Appends the names of an archive's items with that extension.
    static void getin(const CoreAnsx& archive, const CoreAnsx& extension, std::vector<CoreAnsx>& names);

    // Appends an archive with one item to the memory file.
    static bool setem(const char* bytes, long size, CoreVfle& memory, const CoreAnsx& name,
                      ArchiveChecksum checksum, bool compress);
    // Reads an archive with one item from the memory file's position on. Sets `name`, and returns the item's
    // content; null if the archive is damaged.
    static CoreSptr<CoreVfle> getem(const CoreVfle& memory, CoreAnsx& name);

    // Items
    int getit(const CoreAnsx& name) const;    // returns an item's number, or -1
    // Returns the number of the item with that name. Makes the item if there is none, and says so in `made`.
    int crtit(bool& made, const CoreAnsx& name, bool enciphered = false, bool compressed = false);
    // Replaces an item's content. `endByte` adds a last byte of 255 if it is missing.
    void setit(int item, const char* bytes, long size, bool endByte = false);
    void setit(int item, const CoreAnsx& name);    // renames an item, unless the name is taken
    void setcr(int item, bool enciphered);         // sets whether saves encipher an item
    // Makes an item of a plain file; with `onlyNew`, only if no item has that name.
    void addit(const CoreAnsx& name, const CoreAnsx& path, bool onlyNew);
    void coall();    // makes saves compress all present items
    void crall();    // makes saves encipher all present items
    void init_();    // removes all items

    // llvel returns the name of the item at an index, counted from llfst, and sets `item` to its number.
    int llfst() const { return 0; }
    int llvcn() const;    // returns the number of items
    CoreAnsx llvel(int index, int& item) const;
    void getsu(std::vector<CoreAnsx>& names) const;    // appends the names of all items

    // Contents
    bool loadc(int item);        // reads an item into memory, from its archive or file
    CoreAnsx ct2as(int item);    // returns an item's text up to the first zero byte; empty without content
    CoreSptr<CoreVfle> getct(int item);    // returns an item's bytes, or null
    // uload frees the contents of items with that extension, and rload reads them again. Items without an
    // archive or plain file keep their contents.
    void uload(const CoreAnsx& extension);
    void rload(const CoreAnsx& extension);

    // Access by name: looks for an item with content first, then for a plain file
    bool exstf(const CoreAnsx& name);    // returns whether there is such an item or file
    // Returns the text up to the first zero byte; "0" if there is no such item or file.
    CoreAnsx getas(const CoreAnsx& name, bool& found);
    CoreSptr<CoreVfle> open_(const CoreAnsx& name);    // returns null if there is no such item or file
    // Reads a document and returns its root: empty if there is no such item or file, null for the text "0".
    // Throws for malformed text.
    CoreNode* getff(CoreXml_& document, const CoreAnsx& name);

    // Plain files
    bool exstf(const CoreAnsx& folder, const CoreAnsx& name);
    // Looks in several folders, and sets `found` to the first one that has the file.
    bool exstf(const CoreAnsx& folder, const CoreArry<CoreAnsx>& moreFolders, const CoreAnsx& name,
               CoreAnsx& found);
    // Reads a file and returns its size. If it can't be read, returns 0 and keeps `content`.
    long getfc(const CoreAnsx& path, std::string& content);
    // Reads a whole file into a memory file. If that fails, returns false and changes nothing.
    static bool getbu(CoreVfle& memory, const CoreAnsx& path);

    void setdt(const CoreAnsx& folder) { setdt(std::vector{folder}); }
    void setdt(std::vector<CoreAnsx> folders);         // sets the data folders
    CoreAnsx getdt() const;                            // returns the first data folder
    CoreAnsx plainPath(const CoreAnsx& name) const;    // returns where a plain file is, or would be
    CoreSptr<CorePool> getpl() const { return pool; }

    CoreSmph lock;    // lets callers do several operations in one go; CoreFsys never takes it itself

protected:
    virtual CoreSptr<CoreVfle> openFile(const CoreAnsx& path) { return CoreVfle::open_(path); }

private:
    struct Item {
        CoreAnsx key;
        CoreSptr<ArchiveFile> archive;    // the archive that the item belongs to, or null
        CoreAnsx archiveKey;              // the item's key in `archive`
        CoreAnsx path;                    // the plain file that the item came from
        CoreSptr<CoreVfle> content;       // kept in memory by setit and loadc; otherwise null
        ArchiveEntry about;
        bool compressed = false;
    };

    bool add(CoreSptr<ArchiveFile> archive);
    CoreSptr<CoreVfle> readAgain(const Item& item);
    CoreSptr<CoreVfle> contentOf(const Item& item) { return item.content ? item.content : readAgain(item); }
    Item* itemAt(int number);
    Item copyOf(int number) const;
    int numberOf(const CoreAnsx& key) const;
    int makeItem(const CoreAnsx& key);
    std::vector<Item> snapshot() const;
    std::optional<std::string> archived(const std::vector<Item>& from, ArchiveChecksum checksum,
                                        CoreXmlm::iCserializertypes serializer);
    static bool grow(const CoreAnsx& path, const Item& added, std::string_view bytes,
                     ArchiveChecksum checksum);

    const CoreSptr<CorePool> pool;
    mutable CoreSmph table;               // guards the members below; never held while a file is read
    std::vector<CoreAnsx> dataFolders;    // an empty name means that there is no data folder
    std::vector<Item> items;
    std::unordered_map<std::string, int> numbers;
    CoreSptr<ArchiveFile> lastLoaded;
};
