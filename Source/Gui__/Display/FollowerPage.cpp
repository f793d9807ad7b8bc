#include "EditPage.h"

namespace {

// Edits one of the program's envelope followers.
class FollowerPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        nameFields();
        begin(fieldCount);
        const At at(follower);
        const auto time = [&](int field, int row, double highest, Property::Large id) {
            number<long>(field, {14, row, 5, DataLclz::sCunitms, true}, {1, highest}, {id, at},
                         millisecondsOfSamples());
        };
        choice<short>(type, {14, 2, 10}, DataLclz::sCevf_type, {Property::followerType, at});
        time(minAttack, 3, 600, Property::minAttack);
        time(maxAttack, 4, 5000, Property::maxAttack);
        source(attackSource, {14, 5, 7}, {Property::attackSource, at});
        time(minRelease, 6, 600, Property::minRelease);
        time(maxRelease, 7, 5000, Property::maxRelease);
        source(releaseSource, {14, 8, 7}, {Property::releaseSource, at});
        number<double>(balance, {14, 9, 4, DataLclz::sCunitpc, true}, {0, 100},
                       {Property::followerBalance, at, Property::setFollowerBalance}, percent());
        source(dynamicAttack, {45, 5, 7}, {Property::dynamicAttackSource, at});
        source(dynamicRelease, {45, 8, 7}, {Property::dynamicReleaseSource, at});
        number<double>(highpass, {14, 10, 5, DataLclz::sCunithz, true}, {0, 5000}, {Property::highpass, at});
        choice<int>(order, {26, 10, 1}, DataLclz::sCevf_order, {Property::highpassOrder, at}, knownOrder);
        source(highpassSource, {45, 10, 7}, {Property::highpassSource, at});
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  EditMode: EVFs");
        drawFields(pass);
        if (send(fields)) {
            engine.setbv(Property::takeUpFollower, At(follower));
            raise(minAttack, maxAttack);
            raise(minRelease, maxRelease);
        }
        drawExit(pass);
        drawUnits(pass, follower, 7);
    }

private:
    enum {
        type,
        minAttack,
        maxAttack,
        attackSource,
        minRelease,
        maxRelease,
        releaseSource,
        balance,
        dynamicAttack,
        dynamicRelease,
        highpass,
        order,
        highpassSource,
        fieldCount
    };

    void nameFields()
    {
        writeLabels({{DataLclz::sCevf_explabel, 0, 2},
                     {DataLclz::sCevf_minattacklabel, 0, 3},
                     {DataLclz::sCevf_maxattacklabel, 0, 4},
                     {DataLclz::sCevf_attacksourcelabel, 0, 5},
                     {DataLclz::sCevf_dattacksourcelabel, 30, 5},
                     {DataLclz::sCevf_minreleaselabel, 0, 6},
                     {DataLclz::sCevf_maxreleaselabel, 0, 7},
                     {DataLclz::sCevf_releasesourcelabel, 0, 8},
                     {DataLclz::sCevf_dreleasesourcelabel, 30, 8},
                     {DataLclz::sCevf_outputbalancelabel, 0, 9},
                     {DataLclz::sCevf_highpasslabel, 0, 10},
                     {DataLclz::sCevf_highpassorderlabel, 23, 10},
                     {DataLclz::sCevf_highpasssourcelabel, 30, 10}});
    }

    // Raises the longest time if a change has left it below the shortest. The next pass sends the result.
    void raise(int shortest, int longest)
    {
        const Field& least = fields[shortest];
        const Field& most = fields[longest];
        if ((least.isEdited() || most.isEdited()) && least->getvl() > most->getvl())
            most->setrg(least->getvl());
    }

    static inline const Scale<int> knownOrder{
        [](int order) {
            return CoreButl::getci(order, DataLclz::iCevf_order, DataLclz::sCevf_order.data(), false, false);
        },
        [](double index) { return DataLclz::sCevf_order[static_cast<int>(index)].ToInt(); }};

    int follower = 0;
};

}

std::unique_ptr<DisplayPage> followerPage(DisplayDesk& desk)
{
    return std::make_unique<FollowerPage>(desk);
}
