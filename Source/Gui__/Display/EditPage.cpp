/*
 * Keeps the fields on a page and the engine's properties in step. Each kind of field supplies two
 * conversions, from property to selector and back, from which the field's functions for reading
 * and writing are built. A page first makes its empty fields, then defines each one, which also
 * loads it. After that, drawing hands presses to the selectors, and sending compares what they
 * show with what was last sent.
 */
#include "EditPage.h"

#include "Levels.h"

#include <algorithm>
#include <charconv>

namespace {

// Returns the shortest text that reads back as exactly this number.
CoreAnsx shortText(double value)
{
    // 32 characters are enough for any double in this form. `std::to_chars` adds no terminating
    // zero, hence the explicit length.
    char text[32];
    return CoreAnsx(text, std::to_chars(text, std::end(text), value).ptr - text);
}

int find(const CoreAnsx& key, std::span<const CoreAnsx> keys)
{
    return CoreButl::getci(key, static_cast<int>(keys.size()), keys.data(), false, false);
}

}

// Fields

EditPage::Field::Shown EditPage::Field::shown() const
{
    const bool isNumber = selector->isrng();
    // The flag keeps the number 1 apart from the text with index 1, so switching between list and
    // number counts as a change.
    return {isNumber, isNumber ? selector->getvl() : selector->getel()};
}

void EditPage::Field::load()
{
    read();
    selector->setun();
    // The snapshot is taken from the selector after reading, not from the property, so rounding in
    // the selector doesn't look like a change by the user.
    loaded = sent = shown();
}

bool EditPage::Field::send()
{
    const Shown now = shown();
    // `sent` is updated in the same step as the comparison, so each change is written once. If 5
    // was loaded, changing it to 7 calls `sendNew`, and returning to 5 calls `sendBack`, which
    // writes the value originally read.
    if (std::exchange(sent, now) == now)
        return false;
    now == loaded ? sendBack() : sendNew();
    return true;
}

// Scales

EditPage::Scale<double> EditPage::percent()
{
    return {[](double part) { return part * DisplayDesk::dC100factor; },
            [](double shown) { return shown * DisplayDesk::dC100divisr; }};
}

EditPage::Scale<double> EditPage::decibels()
{
    return {decibelsOf, gainOf};
}

EditPage::Scale<long> EditPage::milliseconds()
{
    return {[](long time) { return static_cast<double>(time) * DisplayDesk::dC1000divisr; },
            [](double shown) { return CoreButl::tolng(shown * DisplayDesk::dC1000factor); }};
}

EditPage::Scale<long> EditPage::millisecondsOfSamples()
{
    // Both directions pass through microseconds: at 48 kHz, 480 samples are 10000 µs, shown as 10
    // ms.
    return {[this](long samples) { return desk.fnt2u(samples) * DisplayDesk::dC1000divisr; },
            [this](double shown) { return desk.fnu2t(shown * DisplayDesk::dC1000factor); }};
}

// Kinds of fields

void EditPage::begin(int count)
{
    fields.assign(count, {});
    selectors.reset(count, true, true, 1);
}

void EditPage::choice(int field, const Place& place, std::span<const CoreAnsx> texts,
                      std::span<const CoreAnsx> keys, const Bound<CoreAnsx>& property)
{
    // `texts` and `keys` must have the same order, as the selector's index picks the key. The
    // functions keep only a view of `keys`, so the array must outlive the fields.
    add<CoreAnsx>(
        field, place, texts, property,
        [=](CoreDstx& selector, const CoreAnsx& key) { selector.setel(find(key, keys)); },
        [=](const CoreDstx& selector) { return keys[selector.getel()]; });
}

void EditPage::source(int field, const Place& place, const Bound<CoreAnsx>& property, const CoreAnsx& unbound)
{
    add<CoreAnsx>(
        field, place, desk.sourceLabels, property,
        [=, this](CoreDstx& selector, const CoreAnsx& key) {
            const auto known = std::ranges::find(desk.sourceKeys, isGiven(key) ? key : unbound);
            if (known == desk.sourceKeys.end()) {    // `key` is a constant: add an entry for it
                const CoreAnsx constant = shortText(key.ToDouble());
                selector.addel(constant == "0" ? "0.0" : constant);
            }
            // For a constant, `known` is the end, so the index equals the number of keys: with 20
            // keys, entry 20, the one just added after the labels. That index has no key, but it
            // is also the loaded state, so returning to it sends the old value back without
            // looking up a key.
            selector.setel(static_cast<int>(known - desk.sourceKeys.begin()));
        },
        [this](const CoreDstx& selector) { return desk.sourceKeys[selector.getel()]; });
}

void EditPage::function(int field, const Place& place, const Bound<CoreAnsx>& property)
{
    choice(field, place, desk.functionLabels, desk.functionKeys, property);
}

void EditPage::input(int field, const Place& place, const Bound<CoreAnsx>& property,
                     Property::Flag isConstant, Property::Number constant)
{
    add<CoreAnsx>(
        field, place, {}, property,
        [=, this](CoreDstx& selector, const CoreAnsx& key) {
            const bool showsList = !engine.getbb(isConstant, property.at);
            selector.setel(desk.sourceLabels, -1, 1, showsList, find(key, desk.sourceKeys),
                           showsList ? -1 : engine.getbd(constant, property.at));
        },
        [this](const CoreDstx& selector) {
            // A constant goes into the same property as a key would, written as text: 0.25 becomes
            // "0.25".
            return selector.isrng() ? shortText(selector.getvl()) : desk.sourceKeys[selector.getel()];
        });
}

// The page

bool EditPage::send(std::span<Field> some)
{
    bool any = false;
    // `field.send()` stands before `any`, as the reverse order would skip the remaining fields
    // after the first change.
    for (Field& field : some)
        any = field.send() || any;
    return any;
}

void EditPage::drawFields(const DisplayPass& pass)
{
    selectors.focus(pass.x, pass.y, desk.pointerDown);
    selectors.draw_();
}

void EditPage::drawUnits(const DisplayPass& pass, int& unit, int last)
{
    // `presses` comes first in both conditions, so the buttons are drawn even at the first and
    // last unit, where they have no effect. A redraw requested earlier is kept. Units count from 0
    // but are shown from 1.
    const int before = unit;
    if (presses(pass, 50, 1, "<<") && unit > 0)
        --unit;
    if (presses(pass, 55, 1, ">>") && unit < last)
        ++unit;
    desk.redrawAll = desk.redrawAll || unit != before;
    screen.write(CoreButl::rpad_(unit + 1, 2, ' '), 53, 1, 0);
}
