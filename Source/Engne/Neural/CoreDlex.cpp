#include "CoreDlex.h"

#include "CoreButl.h"

#include <cmath>
#include <mutex>

void CoreDlex::close()
{
    valid = false;
    std::lock_guard hold(predicting);
    ready = false;
    runner.delte();
}

// Listening

void CoreDlex::Window::size(int newRate, long frames)
{
    rate = newRate;
    for (auto& channel : channels)
        channel.assign(frames, 0);
}

void CoreDlex::setrt(int rate)
{
    constexpr long longest = 1L << 26;
    const long frames = CoreButl::tpfup(rate, analysisMicroseconds);
    if (!valid || frames < 1 || frames > longest)
        return;
    {
        std::lock_guard hold(feeding);
        if (frames == feed.running.frames() && rate == feed.running.rate)
            return;
    }
    Feed fresh;
    for (Window* window : {&fresh.running, &fresh.best, &fresh.prediction})
        window->size(rate, frames);
    std::lock_guard hold(feeding);
    std::swap(feed, fresh);
}

void CoreDlex::hear(const void* const (&rows)[2], long first, long frames, bool doubles)
{
    std::unique_lock hold(feeding, std::try_to_lock);
    if (!valid || !hold || feed.running.frames() == 0)
        return;
    const auto sample = [&](int row, long i) {
        return doubles ? static_cast<const double*>(rows[row])[i] : static_cast<const float*>(rows[row])[i];
    };
    for (long i = first; i < first + frames; ++i) {
        const double left = sample(0, i), right = sample(1, i);
        feed.running.channels[0][feed.position] = left;
        feed.running.channels[1][feed.position] = right;
        feed.active += std::abs(left) > threshold || std::abs(right) > threshold;
        if (++feed.position == feed.running.frames())
            endWindow();
    }
}

// Chooses the window for the next prediction. Windows are swapped, so that no sound is copied.
void CoreDlex::endWindow()
{
    feed.position = 0;
    feed.windowOfPeriod = (feed.windowOfPeriod + 1) % windowsPerPeriod;
    const bool periodEnds = feed.windowOfPeriod == 0;

    if (feed.active > feed.mostActive) {
        std::swap(feed.running, feed.best);
        feed.mostActive = feed.active;
        feed.pending = true;
    }
    feed.active = 0;
    if (feed.mostActive == 0 || !(periodEnds || feed.eager))
        return;
    if (feed.pending) {
        std::swap(feed.best, feed.prediction);
        feed.available = feed.fresh = true;
        feed.pending = false;
    }
    if (periodEnds) {
        feed.eager = false;
        feed.mostActive = 0;
    }
}

// Predicting

bool CoreDlex::loadm(const CoreAnsx& name)
{
    std::lock_guard hold(predicting);
    ready = false;
    const CoreAnsx key = CoreButl::getky(name);
    const auto after = models.upper_bound(key);
    if (!valid || after == models.begin() || std::prev(after)->first != key)
        return false;
    const Model& model = std::prev(after)->second;

    const int setup[4] = {features.rows, features.columns, features.planes, workChannels};
    chosenOverrides = model.overrides;
    const bool loaded =
        runner.load_(*archive, codeImage, manager) && runner.loadm(*archive, model.data, setup);
    std::lock_guard holdFeed(feeding);
    return ready = loaded && feed.available;
}

CoreAnsx CoreDlex::prdct()
{
    std::lock_guard hold(predicting);
    if (!valid || !ready)
        return {};
    {
        std::lock_guard holdFeed(feeding);
        if (std::exchange(feed.fresh, false) || heard.frames() != feed.prediction.frames())
            std::swap(heard, feed.prediction);
        if (feed.prediction.frames() != feed.running.frames())
            feed.prediction.size(feed.running.rate, feed.running.frames());
    }
    if (!features.valid(heard.rate))
        return {};
    std::vector<float> output(outputs.size());
    if (!runner.prdct(features.of(heard.channels[0], heard.channels[1], heard.rate), output))
        return {};
    return getck(output);
}

// Returns the text of a program. An output sets the control with the same name, unless that control has a
// fixed value or an output in `routes`. Values from `routes` come last in the text, so they replace fixed
// values of the same controls.
CoreAnsx CoreDlex::getck(const std::vector<float>& output) const
{
    const Overrides& fixed = overrides[chosenOverrides];
    CoreXml_ document;
    document.bldrt("PROGRAM");
    CoreNode& program = *document.getrt()->getcd();
    const auto add = [&](const CoreAnsx& name, double value) {
        CoreNode::stlf_(program, name, presentNumber(value));
    };

    for (size_t i = 0; i < outputs.size(); ++i)
        if (!fixed.contains(outputs[i]) && !routes.contains(outputs[i]))
            add(outputs[i], output[i]);
    for (const auto& [name, value] : fixed)
        add(name, value);
    for (const auto& [name, source] : routes)
        for (size_t i = 0; i < outputs.size(); ++i)
            if (outputs[i] == source)
                add(name, output[i]);
    return document.settc();
}
