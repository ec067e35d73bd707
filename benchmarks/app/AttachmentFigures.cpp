// How fast files go up and come down, and what everybody else notices of it.
#include "Figure.h"
#include "app/PlainClient.h"
#include "app/Stage.h"
#include "client_server_protocol/messages/Pings.h"
#include "common/RandomUtil.h"
#include "common/Sha1.h"
#include "support/Wait.h"
#include "support/client/Transfers.h"

#include <QFile>
#include <QThread>

#include <future>
#include <thread>
#include <unistd.h>

using namespace client_server_protocol;

namespace {

constexpr qint64 ChunkSize = 1 << 20;
// The most requests that a transfer leaves unanswered; exchange keeps to it.
constexpr int ChunksInFlight = 8;
constexpr int GibibyteChunkCount = 1024;
constexpr int CrowdSize = 10;

constexpr double MaxPingSeconds = 0.1;
constexpr double QueueCapMiB = 128;
constexpr double OutputLimitMiB = 40;

// Every file is this, again and again. Like most of what people send, it cannot be compressed.
const QByteArray& chunk()
{
    static const QByteArray bytes = RandomUtil::randomByteArray(ChunkSize);
    return bytes;
}

// All at once. Meanwhile the event loop runs, which takes the server's log off its hands.
double secondsOfAll(int count, const std::function<void(int)>& work)
{
    // Each thread times its own work, so the polling below adds nothing to the result, which is
    // the slowest thread's time. i is captured by value because the loop goes on changing it; the
    // rest may be by reference, as all threads are awaited before the return.
    std::vector<std::future<double>> threads;
    for (int i = 0; i < count; ++i)
        threads.push_back(std::async(std::launch::async, [&, i] { return secondsOf([&] { work(i); }); }));

    double seconds = 0;
    for (std::future<double>& thread : threads) {
        if (!waitUntil(
                [&] { return thread.wait_for(std::chrono::milliseconds(5)) == std::future_status::ready; },
                300'000))
            qFatal("A client waits in vain.");
        seconds = std::max(seconds, thread.get());
    }
    return seconds;
}

// For clients that block: they work in a thread of their own while the caller polls in
// secondsOfAll.
double secondsAside(const std::function<void()>& work)
{
    return secondsOfAll(1, [&](int) { work(); });
}

// A logged-in user whose calls block until the server's answers are in. For a timed upload the
// order is prepareUpload, upload, waitUntilReady; after that the file can be fetched with
// downloadFileOf, which takes the ID and the chunk count from the sender.
class Member : public PlainClient
{
public:
    Member(quint16 port, int index, Compression compression = Compression::Forbidden)
        : PlainClient(port),
          m_index(index)
    {
        // The handshake lists the types that the client takes; leaving out CompressionMark
        // declines compressed frames.
        FlatSet<qint16> types = NetworkMessageType::all();
        if (compression == Compression::Forbidden)
            types.remove(NetworkMessageType::CompressionMark);
        const QString name = QString("user%1").arg(index + 1);
        send(HandshakeRequest(1, TestClient::ProtocolVersion, HostPort("localhost", 1), types));
        ask(LoginRequest(1, name, /*password=*/name, ClientType::LinuxDesktop, QString(), false));
    }

    template<class Request>
    ResponseTo<Request> ask(const Request& request)
    {
        send(request);
        return waitFor<ResponseTo<Request>>();
    }

    // Everything but the transfer itself.
    void prepareUpload(int chunkCount)
    {
        const qint64 roomId = Company::privateRoomIdOf(m_index);
        ask(typicalMessageTo(roomId));
        m_attachmentId = ask(CreateAttachmentRequest(1, roomId, -1, "film.mp4", chunkCount * ChunkSize))
                             .attachment()
                             .m_attachmentId;
        // Hashing and encoding happen here, ahead of the timed upload. All frames stay in memory,
        // so 1,024 chunks take over 1 GiB in this process.
        Sha1::Hasher hasher;
        for (int i = 0; i < chunkCount; ++i) {
            hasher.add(chunk());
            m_frames.append(
                TestClient::frameOf(AppendAttachmentChunkRequest(i, m_attachmentId, i * ChunkSize, chunk())));
        }
        ask(SetAttachmentFileChecksumRequest(1, m_attachmentId, hasher.finish()));
    }

    void upload()
    {
        // Returns once the server has accepted the last chunk, which is not yet the end of its
        // work: waitUntilReady waits for that.
        exchange(
            m_frames.size(), [&](int i) { write(m_frames[i]); },
            [&] {
                if (waitFor<AppendAttachmentChunkResponse>().result() != ChunkError::NoError)
                    qFatal("A chunk was refused.");
            });
    }

    // Another file of the same message.
    void uploadTo(qint64 messageId, int chunkCount)
    {
        const qint64 id =
            ask(CreateAttachmentRequest(1, /*roomId=*/0, messageId, "photo.jpg", chunkCount * ChunkSize))
                .attachment()
                .m_attachmentId;
        ask(SetAttachmentFileChecksumRequest(1, id, QByteArray(20, 'x')));
        for (int i = 0; i < chunkCount; ++i) {
            if (ask(AppendAttachmentChunkRequest(i, id, i * ChunkSize, chunk())).result()
                != ChunkError::NoError)
                qFatal("A chunk was refused.");
        }
    }

    void waitUntilReady()
    {
        // Events about other files are skipped. The first one about this file must already say
        // that it is ready, and any other state ends the program.
        Attachment changed;
        while (changed.m_attachmentId != m_attachmentId)
            changed = waitFor<AttachmentChangedEvent>().attachment();
        if (changed.m_attachmentState != AttachmentState::ReadyForDownloadFromServerToClient)
            qFatal("A file has not become ready.");
    }

    void downloadFileOf(const Member& sender)
    {
        exchange(
            sender.m_frames.size(),
            [&](int i) { send(AttachmentChunkRequest(i, sender.m_attachmentId, i * ChunkSize, ChunkSize)); },
            [&] {
                // Only the size is checked, and the bytes are not compared.
                if (skipTo(AttachmentChunkResponse::Type).size() < ChunkSize)
                    qFatal("A chunk is short.");
            });
    }

    const QByteArrayList& frames() const { return m_frames; }

private:
    // Keeps a window of ChunksInFlight requests. With 200 chunks, steps 0 to 7 only ask, step 8
    // takes the first answer and then asks for the ninth chunk, and steps 200 to 207 only take the
    // last eight answers. Taking before asking keeps the count at 8 instead of 9. A count below
    // the window works too, since the first answer is still taken at step 8.
    static void exchange(qsizetype count, const std::function<void(int)>& ask,
                         const std::function<void()>& takeAnswer)
    {
        for (int i = 0; i < count + ChunksInFlight; ++i) {
            if (i >= ChunksInFlight)
                takeAnswer();
            if (i < count)
                ask(i);
        }
    }

    const int m_index;
    qint64 m_attachmentId = 0;
    QByteArrayList m_frames;
};

// Somebody who has nothing to do with the files, and pings as long as he lives.
class Bystander
{
public:
    Bystander(quint16 port, int index) : m_client(port, index) {}

    void reportLongestPing(const QString& occasion)
    {
        report("longest ping " + occasion + ", beside the limit",
               {m_longestSeconds.exchange(0), MaxPingSeconds}, atMost(1));
    }

private:
    void ping(const std::stop_token& stop)
    {
        // A stop is noticed only between pings, so the server must still answer the last one.
        for (; !stop.stop_requested(); QThread::msleep(5)) {
            const double seconds = secondsOf([&] { m_client.ask(TcpPingRequest(1, 0, 0)); });
            m_longestSeconds = std::max(seconds, m_longestSeconds.load());
        }
    }

    Member m_client;
    std::atomic<double> m_longestSeconds = 0;
    // Must stay the last member: the thread uses the other two, so it has to start after them and
    // end before them. The jthread's destructor requests the stop and joins.
    std::jthread m_thread{[this](const std::stop_token& stop) { ping(stop); }};
};

// The baseline for the server's verification: brings the file to disk, reads it back and hashes
// it.
double flushAndHash(const QString& path)
{
    return secondsOf([&] {
        QFile file(path);
        if (!file.open(QFile::ReadOnly) || ::fsync(file.handle()) != 0)
            qFatal("Cannot flush the file.");
        Sha1::Hasher hasher;
        QByteArray piece(ChunkSize, Qt::Uninitialized);
        for (qint64 size = 0; (size = file.read(piece.data(), piece.size())) > 0;)
            hasher.add(QByteArrayView(piece).first(size));
        keep(hasher.finish());
    });
}

// The same bytes, frames and all. Gives the seconds of upload, verification and download.
std::array<double, 3> moveBarely(const QByteArrayList& frames, const QString& folder)
{
    const QString path = folder + "/bare";
    ServerProgram server = startBareServer(BARE_SERVER, {path});
    PlainClient sender(server.port()), receiver(server.port());
    // The bare server is told the number of bytes in a line of text, then gets them and answers
    // with one byte, which ends the upload's time. The total is the first frame's size times the
    // count, so all frames must be equally long.
    const double up = secondsAside([&] {
        sender.write(QByteArray::number(frames.first().size() * frames.size()) + '\n');
        for (const QByteArray& frame : frames)
            sender.write(frame);
        sender.read(1);
    });
    const double verification = flushAndHash(path);
    const double down = secondsAside([&] {
        // A count of 0 asks for the file back.
        receiver.write("0\n");
        for (const QByteArray& frame : frames)
            receiver.read(frame.size());
    });
    // Frees the space, as nothing needs the file after the download.
    QFile::resize(path, 0);
    return {up, verification, down};
}

double mebibytesOf(qint64 bytes)
{
    return double(bytes) / (1 << 20);
}

// Asks as the first user, and reads no more of an answer than it must.
class WebClient : public PlainClient
{
public:
    using PlainClient::PlainClient;

    void beginRequest(const QByteArray& methodAndPath, const QByteArray& moreHeaders = {})
    {
        // The empty line at the end closes the headers, so each line in moreHeaders must bring its
        // own line break. A body is left to the caller.
        write(methodAndPath + " HTTP/1.1\r\nHost: localhost\r\nAuthorization: Basic "
              + QByteArray("user1:user1").toBase64() + "\r\n" + moreHeaders + "\r\n");
    }

    void readHeadOfAnswer()
    {
        QByteArray head;
        // Byte by byte, so that the first byte of the body is still there for the caller's next
        // read.
        while (!head.endsWith("\r\n\r\n"))
            head += read(1);
        if (!head.startsWith("HTTP/1.1 200"))
            qFatal("The web API has answered %s", head.constData());
    }
};

} // namespace

FIGURE(app, oneLargeFile)
{
    const Company company(/*userCount=*/4, /*commonRoomSize=*/1);
    ServerProgram server = startServer(company);
    Member sender(server.port(), 0);
    sender.prepareUpload(GibibyteChunkCount);

    // The first to fill a gigabyte of the system's cache pays for fresh memory, which the others then reuse.
    moveBarely(sender.frames(), company.folder());
    const auto [bareUp, bareVerification, bareDown] = moveBarely(sender.frames(), company.folder());

    // Starts after the bare runs, so their load on the machine does not lengthen his pings.
    Bystander bystander(server.port(), 3);
    const qint64 memoryBefore = server.residentBytes();
    double up = 0;
    const double upAndVerification = secondsAside([&] {
        // Timed inside the outer measurement: the difference of the two is the time from the last
        // accepted chunk to the ready event.
        up = secondsOf([&] { sender.upload(); });
        sender.waitUntilReady();
    });
    // These are speeds, so more is better and the goal is a lower bound: beside a bare 1,000 MiB/s
    // the server needs 600.
    report("upload of 1 GiB, beside a bare TLS server", GibibyteChunkCount / up, GibibyteChunkCount / bareUp,
           "MiB/s", atLeast(0.6));
    report("from the last chunk to ready, beside a flush and a hash",
           {upAndVerification - up, bareVerification}, atMost(1.3));
    bystander.reportLongestPing("during both");

    for (const Compression compression : {Compression::Forbidden, Compression::Allowed}) {
        // A new connection each time, as compression is settled in the handshake.
        Member receiver(server.port(), 1, compression);
        const double down = secondsAside([&] { receiver.downloadFileOf(sender); });
        report(compression == Compression::Allowed ? "the same for a client that accepts compression"
                                                   : "download, beside a bare TLS server",
               GibibyteChunkCount / down, GibibyteChunkCount / bareDown, "MiB/s", atLeast(0.6));
    }
    bystander.reportLongestPing("during the downloads");
    // The growth may reach 128 + 40 = 168 MiB, far less than the file.
    report("memory growth, beside the queue's cap and the output limit",
           mebibytesOf(server.peakResidentBytes() - memoryBefore), QueueCapMiB + OutputLimitMiB, "MiB",
           atMost(1));
}

FIGURE(app, tenFilesAtOnce)
{
    const Company company(/*userCount=*/CrowdSize + 2, /*commonRoomSize=*/1);
    ServerProgram server = startServer(company);
    // A deque grows at its end without moving its elements, so a Member need not be movable.
    std::deque<Member> members;
    for (int i = 0; i < CrowdSize; ++i)
        members.emplace_back(server.port(), i, Compression::Allowed).prepareUpload(200);

    Bystander bystander(server.port(), CrowdSize);
    const qint64 memoryBefore = server.residentBytes();
    secondsOfAll(CrowdSize, [&](int i) {
        members[i].upload();
        members[i].waitUntilReady();
    });
    bystander.reportLongestPing("while ten upload 200 MiB each");
    report("memory growth, beside the queue's cap", mebibytesOf(server.peakResidentBytes() - memoryBefore),
           QueueCapMiB, "MiB", atMost(1));

    // Each fetches his own file. The growth below still counts from memoryBefore, ahead of the
    // uploads, and may reach 10 * 40 = 400 MiB.
    secondsOfAll(CrowdSize, [&](int i) { members[i].downloadFileOf(members[i]); });
    bystander.reportLongestPing("while they download them");
    report("memory growth, beside their output limits",
           mebibytesOf(server.peakResidentBytes() - memoryBefore), CrowdSize * OutputLimitMiB, "MiB",
           atMost(1));
}

FIGURE(app, deletionOfAHundredFiles)
{
    const Company company(/*userCount=*/4, /*commonRoomSize=*/1);
    ServerProgram server = startServer(company);
    Member sender(server.port(), 0);
    const qint64 roomId = Company::privateRoomIdOf(0);
    const qint64 messageId = sender.ask(typicalMessageTo(roomId)).createdTextMessageId();
    secondsAside([&] {
        for (int i = 0; i < 100; ++i)
            sender.uploadTo(messageId, /*chunkCount=*/8);
    });

    // Connects only after the 800 MiB are uploaded, so no ping falls into the upload.
    Bystander bystander(server.port(), 3);
    secondsAside([&] { sender.ask(DeleteTextMessageRequest(1, messageId)); });
    bystander.reportLongestPing("while a message with 100 files of 8 MiB is deleted");
}

FIGURE(app, oneLargeFileOverHttp)
{
    constexpr qint64 FileSize = ChunkSize * GibibyteChunkCount;
    constexpr double MaxGrowthMiB = 64;
    const auto reportSpeed = [](const QString& title, double seconds, double bareSeconds) {
        report(title, GibibyteChunkCount / seconds, GibibyteChunkCount / bareSeconds, "MiB/s", atLeast(0.6));
    };
    const Company company(/*userCount=*/2, /*commonRoomSize=*/1);

    // The list shares one buffer through Qt's implicit sharing, so it takes about 1 MiB rather
    // than 1 GiB.
    const QByteArrayList chunks(GibibyteChunkCount, chunk());
    moveBarely(chunks, company.folder()); // warms the system's cache
    const auto [bareUp, bareVerification, bareDown] = moveBarely(chunks, company.folder());

    ServerProgram server = startServer(company);
    WebClient sender(server.port()), receiver(server.port());
    Bystander bystander(server.port(), 1);
    const qint64 memoryBefore = server.residentBytes();

    const QByteArray opening = "--Boundary\r\nContent-Disposition: form-data; filename=film.mp4\r\n\r\n";
    // The leading line break belongs to the delimiter and not to the file, so the file is exactly
    // FileSize bytes, while Content-Length counts all three pieces.
    const QByteArray closing = "\r\n--Boundary--\r\n";
    double up = 0;
    const double upAndVerification = secondsAside([&] {
        up = secondsOf([&] {
            sender.beginRequest(
                "POST /api/v1/share-files?roomId=" + QByteArray::number(Company::CommonRoomId),
                "Content-Type: multipart/form-data; boundary=Boundary\r\nContent-Length: "
                    + QByteArray::number(opening.size() + FileSize + closing.size()) + "\r\n");
            sender.write(opening);
            for (const QByteArray& bytes : chunks)
                sender.write(bytes);
            sender.write(closing);
        });
        // up ends when the last byte is written; the outer time runs on until the answer's head
        // has come.
        sender.readHeadOfAnswer();
    });
    reportSpeed("upload of 1 GiB to its last byte, beside a bare TLS server", up, bareUp);
    reportSpeed("to the answer, beside the same with a flush and a hash", upAndVerification,
                bareUp + bareVerification);
    bystander.reportLongestPing("during the upload");

    const double down = secondsAside([&] {
        // Relies on the upload above having made attachment 1, the first of this fresh company.
        receiver.beginRequest("GET /api/v1/attachments/1/film.mp4");
        receiver.readHeadOfAnswer();
        for (const QByteArray& bytes : chunks)
            receiver.read(bytes.size());
    });
    reportSpeed("download, beside a bare TLS server", down, bareDown);
    bystander.reportLongestPing("during the download");
    report("memory growth, beside the limit", mebibytesOf(server.peakResidentBytes() - memoryBefore),
           MaxGrowthMiB, "MiB", atMost(1));
}
