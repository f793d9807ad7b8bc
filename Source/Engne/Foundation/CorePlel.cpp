#include "CorePlel.h"

#include <utility>

// Holds the registry's lock, unless this thread has it already for its group.
class CorePlel::Entry {
public:
    explicit Entry(CorePlel& registry)
        : registry(registry), taken(registry.groupHolder.load() != std::this_thread::get_id())
    {
        if (taken)
            registry.lock.locks();
    }
    ~Entry()
    {
        if (taken)
            registry.lock.relse();
    }

private:
    CorePlel& registry;
    const bool taken;
};

void CorePlel::begin(const CoreAnsx& name, bool share)
{
    lock.locks();
    groupHolder = std::this_thread::get_id();
    group = name;
    sharing = share;
}

void CorePlel::end__()
{
    group = {};
    sharing = false;
    groupHolder = std::thread::id();
    lock.relse();
}

int CorePlel::addel(Release release, void*& left, void*& right, const Likeness& likeness, const void* owner)
{
    Entry entry(*this);
    if (sharing) {
        for (auto& [id, element] : elements) {
            if (element.group != group || element.owner == owner || element.likeness != likeness)
                continue;
            release(std::exchange(left, element.left), std::exchange(right, element.right));
            ++element.references;
            return id;
        }
    }
    elements.emplace(++lastId, Element{std::move(release), left, right, likeness, owner, group});
    return lastId;
}

void CorePlel::relel(int id, bool force)
{
    Entry entry(*this);
    const auto found = elements.find(id);
    if (found == elements.end())
        return;
    Element& element = found->second;
    if (--element.references > 0 && !force)
        return;
    element.release(element.left, element.right);
    elements.erase(found);
}
