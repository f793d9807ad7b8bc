#include "KeptState.h"

#include <utility>

std::string& KeptState::state()
{
    std::lock_guard hold(lock);
    return answers[std::this_thread::get_id()] = content.states.back();
}

KeptState::Content KeptState::copy() const
{
    std::lock_guard hold(lock);
    return content;
}

void KeptState::continueFrom(Content other)
{
    std::lock_guard hold(lock);
    content = std::move(other);
}

void KeptState::countAnew()
{
    std::lock_guard hold(lock);
    content.lastRequest = RequestNumber::start;
}

KeptState::Restoring::Restoring(KeptState& kept, const std::string& state, RequestNumber request,
                                bool onServer)
    : kept(kept)
{
    std::lock_guard hold(kept.lock);
    auto& states = kept.content.states;
    if (onServer && !states.back().empty())
        states.emplace_back();
    states.back() = state;
    kept.content.lastRequest = request;
    ++kept.restoring;
    ++kept.restores;
}

KeptState::Restoring::~Restoring()
{
    std::lock_guard hold(kept.lock);
    --kept.restoring;
}

bool KeptState::Renewal::beginReading()
{
    {
        std::lock_guard hold(kept.lock);
        if (kept.restoring > 0)
            return false;
        restores = kept.restores;
    }
    before = values.all();
    return true;
}

bool KeptState::Renewal::keep(std::string state, RequestNumber lastRequest)
{
    std::lock_guard hold(kept.lock);
    if (state.empty() || kept.restores != restores)
        return false;
    kept.content.states = {std::move(state)};
    kept.content.lastRequest = lastRequest;
    kept.added.reset();
    values.markSaved(before);    // under the same lock as the new state (rule 5)
    return true;
}

std::optional<KeptState::Content> KeptState::Renewal::baseFor(const News& news)
{
    std::lock_guard hold(kept.lock);
    const RequestNumber lastRequest = kept.content.lastRequest;
    const bool hasAll = kept.content.states.size() == 1 && news.lastRequest == lastRequest &&
                        !values.isAnyNewFor(lastRequest);
    if (kept.restoring > 0 || hasAll || kept.added == news)
        return {};
    restores = kept.restores;
    return kept.content;
}

void KeptState::Renewal::add(std::string state, const News& news)
{
    std::lock_guard hold(kept.lock);
    if (kept.restores != restores)
        return;
    kept.content.states = {std::move(state)};
    kept.content.lastRequest = news.lastRequest;
    kept.added = news;
}

// While a control is being moved, its value differs from call to call, and a new state would soon be old. If
// another program plays, its state is read at once.
bool KeptState::isDue(const Settings& now)
{
    std::lock_guard hold(lock);
    const Settings& kept = content.settings;
    const bool changing = now != std::exchange(seen, now) && now.programs == kept.programs;
    return !changing && (now != kept || now.panelOpen);
}

void KeptState::note(Settings now)
{
    std::lock_guard hold(lock);
    content.settings = std::move(now);
}
