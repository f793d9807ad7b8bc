#include "CoreFsys.h"

#include "ArchiveFile.h"
#include "CoreButl.h"
#include "FileSource.h"
#include "Files.h"

#include <algorithm>
#include <cstring>
#include <mutex>

namespace {

// Returns a text up to its first zero byte; nothing if it can't be read.
std::optional<CoreAnsx> textOf(const CoreSptr<CoreVfle>& content)
{
    auto text = content ? wholeContent(*content) : std::nullopt;
    if (!text)
        return {};
    text->resize(std::strlen(text->c_str()));
    return std::move(*text);
}

bool hasExtension(const CoreAnsx& key, const CoreAnsx& extension)
{
    return CoreButl::getfx(key) == extension.UpperCase();
}

}

CoreFsys::CoreFsys(CoreSptr<CorePool> pool, CoreAnsx dataFolder)
    : pool(std::move(pool)), dataFolders{std::move(dataFolder)}
{
}

CoreFsys::CoreFsys(const CoreFsys& other) : pool(other.pool)
{
    std::lock_guard hold(other.table);
    dataFolders = other.dataFolders;
    items = other.items;
    numbers = other.numbers;
    lastLoaded = other.lastLoaded;
}

CoreFsys::~CoreFsys() = default;

// Archives

bool CoreFsys::loada(const CoreAnsx& path, CoreSptr<CoreFsys> source)
{
    return add(ArchiveFile::load_(
        path, [this, path, source] { return source ? source->open_(path) : openFile(path); }));
}

bool CoreFsys::loada(CoreSptr<CoreVfle> archive)
{
    const auto content = archive->part(archive->vtell(), archive->size() - archive->vtell());
    return add(ArchiveFile::load_("", [content] { return content; }));
}

bool CoreFsys::add(CoreSptr<ArchiveFile> archive)
{
    if (!archive)
        return false;
    std::lock_guard hold(table);
    const auto& entries = archive->atLoading().entries;
    items.reserve(items.size() + entries.size());
    numbers.reserve(numbers.size() + entries.size());
    for (const ArchiveEntry& entry : entries) {
        const CoreAnsx key = itemKey(entry.name);
        items[makeItem(key)] = Item{.key = key,
                                    .archive = archive,
                                    .archiveKey = key,
                                    .path = {},
                                    .content = {},
                                    .about = entry,
                                    .compressed = entry.packedSize > 0};
    }
    lastLoaded = std::move(archive);
    return true;
}

CoreAnsx CoreFsys::getll() const
{
    std::lock_guard hold(table);
    return lastLoaded ? lastLoaded->path : CoreAnsx();
}

std::optional<std::string> CoreFsys::archived(const std::vector<Item>& from, ArchiveChecksum checksum,
                                              CoreXmlm::iCserializertypes serializer)
{
    std::vector<StoredItem> stored;
    for (const Item& item : from) {
        const auto content = contentOf(item);
        auto bytes = content ? wholeContent(*content) : std::nullopt;
        if (!bytes && (content || item.archive))
            return {};    // without this content, the saved archive would lose the item
        ArchiveEntry entry = item.about;
        entry.name = item.key;
        stored.push_back(storedItem(std::move(entry), std::move(bytes).value_or(""), item.compressed));
    }
    return writtenArchive(std::move(stored), checksum, serializer);
}

bool CoreFsys::savea()
{
    CoreSptr<ArchiveFile> home;
    {
        std::lock_guard hold(table);
        home = lastLoaded;
    }
    if (!home || home->path == "")
        return false;

    const auto belongs = [&](const Item& item) { return !item.archive || item.archive->path == home->path; };
    std::vector<Item> own = snapshot();
    std::erase_if(own, [&](const Item& item) { return !belongs(item); });
    const auto archive = archived(own, home->atLoading().checksum, home->atLoading().serializer);
    if (!archive || !replaceFile(home->path, *archive))
        return false;

    std::lock_guard hold(table);
    for (Item& item : items)
        if (belongs(item)) {
            item.archive = home;
            item.archiveKey = item.key;
        }
    return true;
}

bool CoreFsys::savea(const CoreAnsx& path, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer)
{
    const auto archive = archived(snapshot(), checksum, serializer);
    if (!archive || !replaceFile(path, *archive))
        return false;
    std::lock_guard hold(table);
    for (Item& item : items)
        if (item.archive && item.archive->path == path)
            item.archiveKey = item.key;
    return true;
}

bool CoreFsys::savea(CoreVfle& memory, ArchiveChecksum checksum, CoreXmlm::iCserializertypes serializer)
{
    const auto archive = archived(snapshot(), checksum, serializer);
    if (archive)
        memory.vwrte(archive->data(), static_cast<long>(archive->size()));
    return archive.has_value();
}

bool CoreFsys::appnd(const CoreAnsx& path, const CoreAnsx& name, ArchiveChecksum checksum)
{
    const Item added = copyOf(getit(name));
    const auto content = contentOf(added);
    const auto bytes = content ? wholeContent(*content) : std::nullopt;
    if (!bytes || !isFile(path))
        return false;
    if (grow(path, added, *bytes, checksum))
        return true;

    CoreFsys whole(pool);
    if (!whole.loada(path))
        return false;
    bool made;
    const int item = whole.crtit(made, added.key, added.about.enciphered, added.compressed);
    whole.setit(item, bytes->data(), static_cast<long>(bytes->size()));
    return whole.savea(path, checksum, whole.lastLoaded->atLoading().serializer);
}

bool CoreFsys::grow(const CoreAnsx& path, const Item& added, std::string_view bytes, ArchiveChecksum checksum)
{
    GrowingFile file(path);
    const auto archive = CoreVfle::open_(path);
    ArchiveEntry entry = added.about;
    entry.name = added.key;
    const auto addition =
        archive ? archiveAddition(*archive, storedItem(std::move(entry), bytes, added.compressed), checksum)
                : std::nullopt;
    return addition && file.replaceFrom(addition->place, addition->bytes) && file.sync() &&
           file.overwrite(addition->headerPlace, addition->headerBytes) && file.sync();
}

void CoreFsys::getin(const CoreAnsx& archive, const CoreAnsx& extension, std::vector<CoreAnsx>& names)
{
    const auto file = CoreVfle::open_(archive);
    const auto contents = file ? readArchiveTable(*file) : std::nullopt;
    if (!contents)
        return;
    for (const ArchiveEntry& entry : contents->entries)
        if (hasExtension(entry.name, extension))
            names.push_back(entry.name);
}

bool CoreFsys::setem(const char* bytes, long size, CoreVfle& memory, const CoreAnsx& name,
                     ArchiveChecksum checksum, bool compress)
{
    std::vector<StoredItem> items;
    items.push_back(storedItem({.name = name}, std::string_view(bytes, size), compress));
    const auto archive = writtenArchive(std::move(items), checksum, CoreXmlm::plain);
    if (!archive)
        return false;
    memory.vseek(memory.size());
    memory.vwrte(archive->data(), static_cast<long>(archive->size()));
    return true;
}

CoreSptr<CoreVfle> CoreFsys::getem(const CoreVfle& memory, CoreAnsx& name)
{
    const auto archive = memory.part(memory.vtell(), memory.size() - memory.vtell());
    const auto contents = readArchiveTable(*archive);
    if (!contents || contents->entries.empty())
        return {};
    name = contents->entries.front().name;
    return readArchiveItem(*archive, contents->entries.front());
}

// Items

int CoreFsys::numberOf(const CoreAnsx& key) const
{
    const auto found = numbers.find(key.str());
    return found == numbers.end() ? -1 : found->second;
}

int CoreFsys::makeItem(const CoreAnsx& key)
{
    const auto [entry, made] = numbers.try_emplace(key.str(), static_cast<int>(items.size()));
    if (made)
        items.emplace_back().key = key;
    return entry->second;
}

CoreFsys::Item* CoreFsys::itemAt(int number)
{
    return number >= 0 && number < static_cast<int>(items.size()) ? &items[number] : nullptr;
}

CoreFsys::Item CoreFsys::copyOf(int number) const
{
    std::lock_guard hold(table);
    const Item* item = const_cast<CoreFsys*>(this)->itemAt(number);
    return item ? *item : Item();
}

std::vector<CoreFsys::Item> CoreFsys::snapshot() const
{
    std::lock_guard hold(table);
    return items;
}

int CoreFsys::getit(const CoreAnsx& name) const
{
    std::lock_guard hold(table);
    return numberOf(itemKey(name));
}

int CoreFsys::crtit(bool& made, const CoreAnsx& name, bool enciphered, bool compressed)
{
    std::lock_guard hold(table);
    const CoreAnsx key = itemKey(name);
    made = numberOf(key) < 0;
    const int number = makeItem(key);
    if (made) {
        items[number].about.enciphered = enciphered;
        items[number].compressed = compressed;
    }
    return number;
}

void CoreFsys::setit(int number, const char* bytes, long size, bool endByte)
{
    std::string content(bytes, size);
    if (endByte && !content.ends_with('\xff'))
        content += '\xff';
    std::lock_guard hold(table);
    if (Item* item = itemAt(number))
        item->content = std::make_shared<CoreVfle>(std::move(content));
}

void CoreFsys::setit(int number, const CoreAnsx& name)
{
    std::lock_guard hold(table);
    const CoreAnsx key = itemKey(name);
    Item* item = itemAt(number);
    if (!item || numberOf(key) >= 0)
        return;
    numbers.erase(item->key.str());
    numbers.emplace(key.str(), number);
    item->key = key;
}

void CoreFsys::setcr(int number, bool enciphered)
{
    std::lock_guard hold(table);
    if (Item* item = itemAt(number))
        item->about.enciphered = enciphered;
}

void CoreFsys::addit(const CoreAnsx& name, const CoreAnsx& path, bool onlyNew)
{
    std::lock_guard hold(table);
    const CoreAnsx key = itemKey(name);
    if (onlyNew && numberOf(key) >= 0)
        return;
    Item item;
    item.key = key;
    item.path = path;
    items[makeItem(key)] = std::move(item);
}

void CoreFsys::coall()
{
    std::lock_guard hold(table);
    for (Item& item : items)
        item.compressed = true;
}

void CoreFsys::crall()
{
    std::lock_guard hold(table);
    for (Item& item : items)
        item.about.enciphered = true;
}

void CoreFsys::init_()
{
    std::lock_guard hold(table);
    items.clear();
    numbers.clear();
    lastLoaded.reset();
}

int CoreFsys::llvcn() const
{
    std::lock_guard hold(table);
    return static_cast<int>(items.size());
}

CoreAnsx CoreFsys::llvel(int index, int& item) const
{
    item = index;
    return copyOf(index).key;
}

void CoreFsys::getsu(std::vector<CoreAnsx>& names) const
{
    for (const Item& item : snapshot())
        names.push_back(item.key);
}

// Contents

CoreSptr<CoreVfle> CoreFsys::readAgain(const Item& item)
{
    if (item.archive)
        return item.archive->content(item.archiveKey);
    if (item.path != "")
        return openFile(item.path);
    return item.key == "" ? nullptr : openFile(plainPath(item.key));
}

bool CoreFsys::loadc(int number)
{
    const auto fresh = readAgain(copyOf(number));
    auto bytes = fresh ? wholeContent(*fresh) : std::nullopt;
    if (!bytes)
        return false;
    const auto content = std::make_shared<CoreVfle>(std::move(*bytes));
    std::lock_guard hold(table);
    Item* item = itemAt(number);
    if (item)
        item->content = content;
    return item != nullptr;
}

CoreSptr<CoreVfle> CoreFsys::getct(int number)
{
    const Item item = copyOf(number);
    const auto content = contentOf(item);
    return content ? std::make_shared<CoreVfle>(*content) : nullptr;    // the copy has its own read position
}

CoreAnsx CoreFsys::ct2as(int number)
{
    return textOf(getct(number)).value_or("");
}

void CoreFsys::uload(const CoreAnsx& extension)
{
    std::lock_guard hold(table);
    for (Item& item : items)
        if (hasExtension(item.key, extension) && (item.archive || item.path != ""))
            item.content.reset();
}

void CoreFsys::rload(const CoreAnsx& extension)
{
    for (int number = 0; number < llvcn(); ++number) {
        const Item item = copyOf(number);
        if (hasExtension(item.key, extension) && (item.archive || item.path != ""))
            loadc(number);
    }
}

// By name

CoreAnsx CoreFsys::plainPath(const CoreAnsx& name) const
{
    std::vector<CoreAnsx> paths;
    {
        std::lock_guard hold(table);
        for (const CoreAnsx& folder : dataFolders)
            paths.push_back(folder == "" ? name : pathBelow(folder, name).value_or(""));
    }
    const auto found = paths.size() > 1 ? std::ranges::find_if(paths, isFile) : paths.begin();
    return found == paths.end() ? paths.front() : *found;
}

CoreSptr<CoreVfle> CoreFsys::open_(const CoreAnsx& name)
{
    const Item item = copyOf(getit(name));
    const auto content = item.content || item.archive || item.path != "" ? contentOf(item) : nullptr;
    if (content && content->size() > 0)
        return std::make_shared<CoreVfle>(*content);
    return openFile(plainPath(name));
}

bool CoreFsys::exstf(const CoreAnsx& name)
{
    const Item item = copyOf(getit(name));
    if (item.content ? item.content->size() > 0 : item.archive && item.about.size > 0)
        return true;
    return openFile(item.path != "" ? item.path : plainPath(name)) != nullptr;
}

CoreAnsx CoreFsys::getas(const CoreAnsx& name, bool& found)
{
    const auto text = textOf(open_(name));
    found = text.has_value();
    return text.value_or("0");
}

CoreNode* CoreFsys::getff(CoreXml_& document, const CoreAnsx& name)
{
    bool found;
    const CoreAnsx text = getas(name, found);
    return document.getfc(found ? text : CoreAnsx());
}

// Files on disk

bool CoreFsys::exstf(const CoreAnsx& folder, const CoreAnsx& name)
{
    return name != "" && openFile(folder + name);
}

bool CoreFsys::exstf(const CoreAnsx& folder, const CoreArry<CoreAnsx>& moreFolders, const CoreAnsx& name,
                     CoreAnsx& found)
{
    found = "";
    if (exstf(folder, name)) {
        found = folder;
        return true;
    }
    const auto place = std::ranges::find_if(moreFolders, [&](auto& more) { return exstf(more, name); });
    if (place == moreFolders.end())
        return false;
    found = *place;
    return true;
}

long CoreFsys::getfc(const CoreAnsx& path, std::string& content)
{
    const auto file = openFile(path);
    auto bytes = file ? wholeContent(*file) : std::nullopt;
    if (!bytes)
        return 0;
    content = std::move(*bytes);
    return static_cast<long>(content.size());
}

bool CoreFsys::getbu(CoreVfle& memory, const CoreAnsx& path)
{
    auto content = readFile(path);
    if (content)
        memory = CoreVfle(std::move(*content));
    return content.has_value();
}

void CoreFsys::setdt(std::vector<CoreAnsx> folders)
{
    std::lock_guard hold(table);
    dataFolders = std::move(folders);
}

CoreAnsx CoreFsys::getdt() const
{
    std::lock_guard hold(table);
    return dataFolders.front();
}
