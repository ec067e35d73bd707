// The least that a relay of encrypted voices can do, as the baseline for the real one: it decrypts a datagram
// once, encrypts it once for every other client of the sender's group, and checks nothing. A client's number
// stands at the start of his session id hash, and the groups are runs of numbers. All keys are zeros, but
// each client has his own schedule.
//
//     bare-udp-relay <number of clients> <clients in a group>
#include <netinet/in.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <cstdio>
#include <cstring>
#include <vector>

namespace {

constexpr int HashOffset = 5;
constexpr int BlockOffset = 26;
constexpr int IvSize = 16;
constexpr int SocketBufferSize = 4 * 1024 * 1024;

struct Client
{
    Client()
    {
        const unsigned char key[32] = {};
        EVP_EncryptInit_ex(m_cipher, EVP_aes_256_ctr(), nullptr, key, nullptr);
    }

    void crypt(const unsigned char* iv, const unsigned char* input, int size, unsigned char* output) const
    {
        EVP_EncryptInit_ex(m_cipher, nullptr, nullptr, nullptr, iv);
        EVP_EncryptUpdate(m_cipher, output, &size, input, size);
    }

    EVP_CIPHER_CTX* const m_cipher = EVP_CIPHER_CTX_new();
    sockaddr_in m_address{};
};

sockaddr* generic(sockaddr_in* address)
{
    return reinterpret_cast<sockaddr*>(address);
}

} // namespace

int main(int argc, char** argv)
{
    const int descriptor = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t addressSize = sizeof address;
    if (argc != 3 || bind(descriptor, generic(&address), addressSize) != 0)
        return EXIT_FAILURE;
    setsockopt(descriptor, SOL_SOCKET, SO_RCVBUF, &SocketBufferSize, sizeof SocketBufferSize);
    getsockname(descriptor, generic(&address), &addressSize);
    std::vector<Client> clients(std::atoi(argv[1]));
    const int groupSize = std::atoi(argv[2]);

    std::printf("Bare relay is waiting for incoming connections, address: 127.0.0.1:%d...\n",
                ntohs(address.sin_port));
    std::fflush(stdout);

    unsigned char incoming[2048], plain[2048], outgoing[2048];
    while (true) {
        const int size =
            int(recvfrom(descriptor, incoming, sizeof incoming, 0, generic(&address), &addressSize))
            - BlockOffset - IvSize;
        int sender = 0;
        std::memcpy(&sender, incoming + HashOffset, sizeof sender);
        clients.at(sender).m_address = address;
        clients[sender].crypt(incoming + BlockOffset, incoming + BlockOffset + IvSize, size, plain);

        const int first = sender - sender % groupSize;
        for (int i = first; i < first + groupSize; ++i) {
            if (i == sender || clients[i].m_address.sin_port == 0)
                continue;
            RAND_bytes(outgoing, IvSize);
            clients[i].crypt(outgoing, plain, size, outgoing + IvSize);
            sendto(descriptor, outgoing, IvSize + size, 0, generic(&clients[i].m_address), addressSize);
        }
    }
}
