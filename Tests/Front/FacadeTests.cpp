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
    CoreVdsp view(engine, false);
    view.setbv(315);
    EXPECT_EQ(view.getbh(305), 2);
    view.getbb(226);
    EXPECT_EQ(view.getbh(305), 2);
    view.setbv(352);    // an ordinary program keeps only its own chain
    EXPECT_EQ(engine->getbh(306), 1);
    EXPECT_EQ(view.getbh(305), 0);
}
