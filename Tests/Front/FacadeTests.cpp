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
        view.setbh(305, wanted);
        EXPECT_EQ(view.getbh(305), selected);
        EXPECT_EQ(view.getbh(278), selected + 1);    // the chain's own number
    }

    view.setbb(443, false);
    EXPECT_EQ(view.getbh(305), -1);
    view.setbh(305, 1);
    EXPECT_EQ(view.getbh(305), -1);
    view.setbb(443, true);
    EXPECT_EQ(view.getbh(305), 0);
}

TEST_F(Facade, followsTheChainsThatABatchOrATriggerLeaves)
{
    CoreVdsp whole(engine, false), view(engine, true);
    for (const int trigger : {315, 352}) {    // the second keeps only the last chain
        whole.setbv(trigger);
        view.setbv(trigger);
        EXPECT_EQ(whole.getbh(305), -1);
        EXPECT_EQ(view.getbh(305), engine->getbh(306) - 1);
    }
    EXPECT_EQ(engine->getbh(306), 1);
}

TEST(FacadeOfAPlugin, staysWithTheChainThatIncludesTheOthers)
{
    const GainsWithPlugin data;
    const auto engine = proxyOn(data, 1, data.keys);
    engine->setbi(88, data.plugin);
    CoreVdsp view(engine, false);
    view.setbv(352);
    EXPECT_EQ(view.getbh(305), 3);
    view.setbi(88, 1);
    view.setbv(352);
    EXPECT_EQ(view.getbh(305), -1);
}
