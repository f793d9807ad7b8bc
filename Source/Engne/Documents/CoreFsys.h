#pragma once

#include "ArchiveFormat.h"
#include "CoreArry.h"
#include "CorePool.h"
#include "CoreSmph.h"

#include <unordered_map>
#include <vector>

class ArchiveFile;

// The archive file system. It has named items from any number of archives, from files on disk, or made by
// crtit. Names match regardless of case. An item's content is read when it is needed. A name without an item
// refers to a file on disk, in the first data folder that has it. Without data folders, the name is the
// file's path.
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
    // Saves the archive loaded last, with its own items and those that belong to no archive.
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
    // Returns the number of the item with that name. Creates the item if there is none, and sets `made` to
    // whether it did.
    int crtit(bool& made, const CoreAnsx& name, bool enciphered = false, bool compressed = false);
    // Replaces an item's content. With `endByte`, appends a byte of 255 unless the last byte is 255.
    void setit(int item, const char* bytes, long size, bool endByte = false);
    void setit(int item, const CoreAnsx& name);    // renames an item, unless the name is taken
    void setcr(int item, bool enciphered);         // sets whether an item is enciphered when saved
    // Makes an item from a file on disk. Replaces an item with that name, unless `onlyNew` is true.
    void addit(const CoreAnsx& name, const CoreAnsx& path, bool onlyNew);
    void coall();    // marks all present items for compression when saved
    void crall();    // marks all present items for enciphering when saved
    void init_();    // removes all items

    // llvel returns an item's name, and sets `item` to the item's number. `index` runs from llfst() to
    // llvcn() - 1.
    int llfst() const { return 0; }
    int llvcn() const;    // returns the number of items
    CoreAnsx llvel(int index, int& item) const;
    void getsu(std::vector<CoreAnsx>& names) const;    // appends the names of all items

    // Contents
    bool loadc(int item);        // reads an item into memory, from its archive or file
    CoreAnsx ct2as(int item);    // returns an item's text up to the first zero byte; empty without content
    CoreSptr<CoreVfle> getct(int item);    // returns an item's bytes, or null
    // uload frees the contents of items with that extension, and rload reads them again. Items without an
    // archive or file keep their contents.
    void uload(const CoreAnsx& extension);
    void rload(const CoreAnsx& extension);

    // Access by name: looks for an item with content first, then for a file on disk
    bool exstf(const CoreAnsx& name);    // returns whether there is such an item or file
    // Returns the text up to the first zero byte; "0" if there is no such item or file.
    CoreAnsx getas(const CoreAnsx& name, bool& found);
    CoreSptr<CoreVfle> open_(const CoreAnsx& name);    // returns null if there is no such item or file
    // Reads a document and returns its root, which is empty if there is no such item or file. Returns null if
    // the document's whole text is "0". Throws for malformed text.
    CoreNode* getff(CoreXml_& document, const CoreAnsx& name);

    // Files on disk
    bool exstf(const CoreAnsx& folder, const CoreAnsx& name);
    // Looks in several folders, and sets `found` to the first one that has the file.
    bool exstf(const CoreAnsx& folder, const CoreArry<CoreAnsx>& moreFolders, const CoreAnsx& name,
               CoreAnsx& found);
    // Reads a file and returns its size. If it can't be read, returns 0 and keeps `content`.
    long getfc(const CoreAnsx& path, std::string& content);
    // Reads a whole file into a memory file. If that fails, returns false and changes nothing.
    static bool getbu(CoreVfle& memory, const CoreAnsx& path);

    void setdt(const CoreAnsx& folder) { setdt(std::vector{folder}); }
    void setdt(std::vector<CoreAnsx> folders);         // sets the folders to search for files
    CoreAnsx getdt() const;                            // returns the first of these folders
    CoreAnsx plainPath(const CoreAnsx& name) const;    // returns a file's path; the file needn't exist
    CoreSptr<CorePool> getpl() const { return pool; }

    CoreSmph lock;    // for callers, to lock several operations together; CoreFsys never takes it itself

protected:
    virtual CoreSptr<CoreVfle> openFile(const CoreAnsx& path) { return CoreVfle::open_(path); }

private:
    struct Item {
        CoreAnsx key;
        CoreSptr<ArchiveFile> archive;    // the archive that the item belongs to, or null
        CoreAnsx archiveKey;              // the item's key in `archive`; unchanged when the item is renamed
        CoreAnsx path;                    // path of the file that the item was made from
        CoreSptr<CoreVfle> content;       // content that setit or loadc has put into memory, or null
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
    std::vector<CoreAnsx> dataFolders;    // folders to search for files; "" means that a name is a path
    std::vector<Item> items;
    std::unordered_map<std::string, int> numbers;
    CoreSptr<ArchiveFile> lastLoaded;
};
