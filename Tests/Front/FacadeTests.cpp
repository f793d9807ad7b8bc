#include "CoreVdsp.h"
#include "ProxyRig.h"

#include <gtest/gtest.h>

namespace {

// Three chains, one after the other.
class Facade : public testing::Test {
protected:
    const Gains data;
    const CoreSptr<CoreDdst> engine = proxyOn(data, 3);
};

}

TEST_F(Facade, addressesTheSelectedChain)
{
    CoreVdsp view(engine, true);
    const struct {
        short wanted, selected;
    } cases[] = {{2, 2}, {-5, 0}, {99, 2}, {1, 1}};
    for (const auto& [wanted, selected] : cases) {
        view.setbh(Property::selectedChain, wanted);
        EXPECT_EQ(view.getbh(Property::selectedChain), selected);
        EXPECT_EQ(view.getbh(Property::chainNumber), selected + 1);    // chain numbers begin at 1
    }

    view.setbb(Property::canSelectChain, false);
    EXPECT_EQ(view.getbh(Property::selectedChain), -1);
    view.setbh(Property::selectedChain, 1);
    EXPECT_EQ(view.getbh(Property::selectedChain), -1);
    view.setbb(Property::canSelectChain, true);
    EXPECT_EQ(view.getbh(Property::selectedChain), 0);
}

TEST_F(Facade, selectsTheLastChainAfterARefreshOrARebuild)
{
    CoreVdsp whole(engine, false), view(engine, true);
    for (const auto& trigger : {Property::refresh, Property::rebuild}) {    // `rebuild` keeps one chain
        whole.setbv(trigger);
        view.setbv(trigger);
        EXPECT_EQ(whole.getbh(Property::selectedChain), -1);
        EXPECT_EQ(view.getbh(Property::selectedChain), engine->getbh(Property::chainCount) - 1);
    }
    EXPECT_EQ(engine->getbh(Property::chainCount), 1);
}

TEST(FacadeOfAMultiChainProgram, selectsTheChainWithTheMultiChainProgram)
{
    const GainsWithMultiChain data;
    const auto engine = proxyOn(data, 1, data.keys);
    engine->setbi(Property::loadProgram, data.multiChain);
    CoreVdsp view(engine, false);
    view.setbv(Property::rebuild);
    EXPECT_EQ(view.getbh(Property::selectedChain), 3);
    view.setbi(Property::loadProgram, 1);
    view.setbv(Property::rebuild);
    EXPECT_EQ(view.getbh(Property::selectedChain), -1);
}
