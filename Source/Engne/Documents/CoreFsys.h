#pragma once

#include "ArchiveFormat.h"
#include "CoreArry.h"
#include "CorePool.h"
#include "CoreSmph.h"

#include <unordered_map>
#include <vector>

class ArchiveFile;

// The archive file system: named items from any number of archives, from plain files, or made here. Names
// match regardless of case. An item's content is read when it is first asked for; it remembers the archive it
// came from. A name that is no item is a plain file of the first data folder that has it, or a path when
// there is no data folder.
//
// Every operation may be called from any thread. Items stay readable while others are added. Item numbers
// last until init_. No operation throws for a bad archive: it answers false and nothing changes.
class CoreFsys {
public:
    explicit CoreFsys(CoreSptr<CorePool> pool, CoreAnsx dataFolder = {});
    explicit CoreFsys(const CoreFsys& other);    // with the same items, which change on their own
    virtual ~CoreFsys();
    CoreFsys& operator=(const CoreFsys&) = delete;

    // Archives

    // Adds its items. The archive may itself be an item of `source`.
    bool loada(const CoreAnsx& path, CoreSptr<CoreFsys> source = {});
    bool loada(CoreSptr<CoreVfle> archive);    // one in memory, from its position on
    CoreAnsx getll() const;                    // the path of the archive loaded last
    bool savea();                              // that archive again, with its items and those made since
    // Everything there is, into a new archive.
    bool savea(const CoreAnsx& path, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer);
    bool savea(CoreVfle& memory, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer);
    // Adds an item to an archive that exists.
    bool appnd(const CoreAnsx& path, const CoreAnsx& name, ArchiveChecksum checksum);
    static void getin(const CoreAnsx& archive, const CoreAnsx& extension, std::vector<CoreAnsx>& names);

    // An archive of one item, in memory

    // Writes it at the memory file's end.
    static bool setem(const char* bytes, long size, CoreVfle& memory, const CoreAnsx& name,
                      ArchiveChecksum checksum, bool compress);
    // Its content, from the memory file's position on; null when damaged.
    static CoreSptr<CoreVfle> getem(const CoreVfle& memory, CoreAnsx& name);

    // Items
    int getit(const CoreAnsx& name) const;    // its number, or -1
    // The number of the item of that name, which it makes if there is none.
    int crtit(bool& made, const CoreAnsx& name, bool enciphered = false, bool compressed = false);
    // Replaces the content. An end byte is 255, and added only if the content lacks it.
    void setit(int item, const char* bytes, long size, bool endByte = false);
    void setit(int item, const CoreAnsx& name);    // renames it
    void setcr(int item, bool enciphered);         // how it is stored at the next save
    void addit(const CoreAnsx& name, const CoreAnsx& path, bool onlyNew);    // a plain file as an item
    void coall();    // all are stored compressed from now on
    void crall();    // all are stored enciphered from now on
    void init_();    // forgets every item

    int llfst() const { return 0; }
    int llvcn() const;                             // how many items there are
    CoreAnsx llvel(int index, int& item) const;    // name and number of one
    void getsu(std::vector<CoreAnsx>& names) const;

    // Contents
    bool loadc(int item);                     // reads it anew from where it came from
    CoreAnsx ct2as(int item);                 // as text, up to a first zero byte; empty without content
    CoreSptr<CoreVfle> getct(int item);       // its bytes, or null
    void uload(const CoreAnsx& extension);    // lets go of what can be read again
    void rload(const CoreAnsx& extension);    // back to what the archives hold

    // By name: items first, then plain files
    bool exstf(const CoreAnsx& name);    // with content
    // As text, up to a first zero byte; "0" when there is none.
    CoreAnsx getas(const CoreAnsx& name, bool& found);
    CoreSptr<CoreVfle> open_(const CoreAnsx& name);
    // The document's root: without children when there is no such item, and it throws when that is malformed.
    CoreNode* getff(CoreXml_& document, const CoreAnsx& name);

    // Plain files
    bool exstf(const CoreAnsx& folder, const CoreAnsx& name);
    bool exstf(const CoreAnsx& folder, const CoreArry<CoreAnsx>& moreFolders, const CoreAnsx& name,
               CoreAnsx& found);
    // Answers the size: 0 when it can't be read, and the content is as before.
    long getfc(const CoreAnsx& path, std::string& content);
    // The whole file in place of what the memory file held; false, and nothing changes, when it can't be
    // read.
    static bool getbu(CoreVfle& memory, const CoreAnsx& path);

    void setdt(const CoreAnsx& folder) { setdt(std::vector{folder}); }
    void setdt(std::vector<CoreAnsx> folders);
    CoreAnsx getdt() const;    // the first data folder
    CoreAnsx plainPath(const CoreAnsx& name) const;
    CoreSptr<CorePool> getpl() const { return pool; }

    CoreSmph lock;    // for callers that need several operations in one go; no operation takes it

protected:
    virtual CoreSptr<CoreVfle> openFile(const CoreAnsx& path) { return CoreVfle::open_(path); }

private:
    struct Item {
        CoreAnsx key;
        CoreSptr<ArchiveFile> archive;    // where it came from, under this key there
        CoreAnsx archiveKey;
        CoreAnsx path;                 // or the plain file
        CoreSptr<CoreVfle> content;    // null until it is asked for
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
    mutable CoreSmph table;               // guards what follows; never held while a file is read
    std::vector<CoreAnsx> dataFolders;    // none is the empty name
    std::vector<Item> items;
    std::unordered_map<std::string, int> numbers;
    CoreSptr<ArchiveFile> lastLoaded;
};
