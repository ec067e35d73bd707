/*
 * Checks the parsing and printing of host and port pairs and of IPv4 addresses, where malformed
 * text gives a null object.
 */
#include "common/HostPort.h"
#include "common/IpV4Address.h"

#include "support/Test.h"

TEST(HostPort, isSplitAtTheLastColon)
{
    // Taking the last colon splits "::1" into the host ":" and port 1, while "[::1]:443" keeps its
    // address whole. A blank host, or a port that is missing or outside 0 to 65535, gives the null
    // object. Port 0 can be parsed although isValid() refuses it.
    const std::pair<const char*, HostPort> cases[] = {
        {"server1:8080", {"server1", 8080}},
        {" host : 443", {"host", 443}},
        {"[::1]:443", {"[::1]", 443}},
        {"::1", {":", 1}},
        {"host:0", {"host", 0}},
        {"host:", {}},
        {" :80", {}},
        {"host", {}},
        {"host:65536", {}},
        {"host:-1", {}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(HostPort::fromHostPortString(text), expected) << text;
}

TEST(HostPort, isValidWithAHostAndAPort)
{
    EXPECT_TRUE(HostPort("host", 1).isValid());
    EXPECT_FALSE(HostPort("host", 0).isValid());
    EXPECT_FALSE(HostPort(" ", 1).isValid());
    EXPECT_FALSE(HostPort().isValid());
}

TEST(HostPort, printsAsAnAddressAndForTheLog)
{
    EXPECT_EQ(HostPort("10.0.0.5", 7777).toHostPortString(), "10.0.0.5:7777");
    EXPECT_EQ(HostPort("10.0.0.5", 7777).toString(), "QString HostPort[m_host=10.0.0.5, m_port=7777]");
    EXPECT_EQ(HostPort().toHostPortString(), ":0");
    EXPECT_EQ(HostPort().toString(), "QString HostPort[Null]");
}

TEST(IpV4Address, hasItsFirstNumberInTheHighestByte)
{
    const IpV4Address address = IpV4Address::fromDotSeparatedString(" 192.168.0.1 ");
    EXPECT_FALSE(address.isNull());
    // Each number fills one byte from the top: 192 is c0, 168 is a8, then 00 and 01.
    EXPECT_EQ(address.toHexString(), "c0a80001");
    EXPECT_EQ(IpV4Address::toDotSeparatedString(address.value()), "192.168.0.1");
    // Leading zeros are kept, so the text has eight digits even for small values.
    EXPECT_EQ(IpV4Address(1).toHexString(), "00000001");
}

TEST(IpV4Address, needsExactlyFourBytes)
{
    for (const char* text : {"", "1.2.3", "1.2.3.4.5", "1.2.3.256", "1..2.3", "1.2.3.-4"})
        EXPECT_TRUE(IpV4Address::fromDotSeparatedString(text).isNull()) << text;
}
