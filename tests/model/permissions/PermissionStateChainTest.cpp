/*
 * Checks how a chain of permission levels resolves to one state, and when a grant is turned into
 * Inherited. Levels are written as letters, which chainOf() appends from left to right and
 * letterOf() turns back for comparison. The order matters, because append() judges a new state by
 * the levels already there.
 */
#include "model/permissions/PermissionStateChain.h"
#include "support/LogCapture.h"
#include "support/Test.h"

namespace {

// A letter for each level: Denied, Granted or Inherited. A capital is a restricting level.
PermissionStateChain chainOf(const QByteArray& levels)
{
    PermissionStateChain chain;
    // The position in "dgi" is the number of the state, so d, g, i become 0, 1, 2. letterOf() uses
    // the same order backwards.
    for (const QChar level : QString(levels))
        chain.append(PermissionState::fromInt(QString("dgi").indexOf(level.toLower())), level.isUpper());
    return chain;
}

char letterOf(PermissionState state)
{
    return "dgi"[state.value()];
}

} // namespace

TEST(PermissionState, anUnknownNumberIsInherited)
{
    LogCapture log;
    EXPECT_EQ(PermissionState::fromInt(7), PermissionState::Inherited);
    EXPECT_EQ(log.take(), QStringList{"Unexpected intValue: 7"});
}

// A restricting level cannot grant, so in "dG" its state becomes Inherited. A grant right after a
// restricting level stands only if that level itself inherits Granted: in "gDg" it does, in "gdIg"
// it inherits Denied, so the last state becomes Inherited and the result stays Denied. The first
// level has nothing to inherit, so Inherited is not offered as valid there.
TEST(PermissionStateChain, resolvesItsLevelsAndKeepsRestrictingOnesFromGranting)
{
    // clang-format off
    const struct { const char* levels; char selected, inherited, derivative; QByteArray valid; } cases[] = {
        {"",      'i', 'i', 'i', ""},
        {"g",     'g', 'g', 'g', "dg"},
        {"i",     'i', 'i', 'i', "dg"},     // the first level is never coerced
        {"G",     'g', 'g', 'g', "d"},
        {"dg",    'g', 'd', 'g', "dgi"},
        {"gd",    'd', 'g', 'd', "dgi"},
        {"di",    'i', 'd', 'd', "dgi"},
        {"dG",    'i', 'd', 'd', "di"},
        {"gG",    'i', 'g', 'g', "di"},
        {"iG",    'i', 'i', 'i', "di"},
        {"Dg",    'i', 'd', 'd', "di"},
        {"DI",    'd', 'd', 'd', "d"},
        {"DG",    'd', 'd', 'd', "d"},
        {"gDg",   'g', 'd', 'g', "dgi"},    // a member can be given back what the room took away,
        {"dIg",   'i', 'd', 'd', "di"},     // but not what the server did
        {"gId",   'd', 'g', 'd', "dgi"},
        {"gdIg",  'i', 'd', 'd', "di"},
        {"dgDg",  'g', 'd', 'g', "dgi"},
        {"dIig",  'g', 'd', 'g', "dgi"},    // only the very next level is bound
    };
    // clang-format on
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.levels);
        const PermissionStateChain chain = chainOf(expected.levels);
        QByteArray valid;
        for (const PermissionState state : chain.validSelectedStates())
            valid += letterOf(state);

        EXPECT_EQ(letterOf(chain.selectedState()), expected.selected);
        EXPECT_EQ(letterOf(chain.inheritedState()), expected.inherited);
        EXPECT_EQ(letterOf(chain.derivativeState()), expected.derivative);
        EXPECT_EQ(valid, expected.valid);
        EXPECT_EQ(chain.hasInheritedState(), qstrlen(expected.levels) > 1);
    }
}

TEST(PermissionStateChain, comparesStatesOnlyAndTakesASelectedStateUnchecked)
{
    PermissionStateChain chain = chainOf("dG");
    // The grant was stored as Inherited, and the restricting mark is not part of the comparison.
    EXPECT_EQ(chain, chainOf("di"));
    EXPECT_NE(chain, chainOf("d"));

    // append() would have turned this grant into Inherited; the setter stores it as given, so a
    // caller has to consult validSelectedStates() first.
    chain.setSelectedState(PermissionState::Granted);
    EXPECT_EQ(chain, chainOf("dg"));
}
