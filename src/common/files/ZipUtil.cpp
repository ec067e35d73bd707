#include "common/files/ZipUtil.h"

#include <QDebug>
#include <QScopeGuard>

#include <zip.h>

#include <memory>
#include <optional>

namespace {

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using Entry = std::unique_ptr<zip_file_t, decltype(&zip_fclose)>;

constexpr qsizetype pieceSize = 65'536;

// The bytes must outlive the result.
Archive openArchive(const QByteArray& bytes)
{
    // libzip would take no bytes for a new, empty archive.
    if (bytes.isEmpty()) {
        qDebug() << "Failed to open ZIP from memory";
        return {nullptr, zip_discard};
    }

    zip_error_t error;
    zip_error_init(&error);
    const auto cleanUp = qScopeGuard([&] { zip_error_fini(&error); });

    zip_source_t* source = zip_source_buffer_create(bytes.constData(), bytes.size(), 0, &error);
    Archive archive(source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr, zip_discard);
    if (!archive) {
        qCritical() << "Cannot open zip archive:" << zip_error_strerror(&error);
        zip_source_free(source); // only an opened archive takes it over
    }
    return archive;
}

// Reads up to the end, where the checksum is tested, and does not believe the size that the entry claims.
std::optional<QByteArray> unpack(zip_t* archive, zip_uint64_t index, const QString& name)
{
    const Entry entry(zip_fopen_index(archive, index, 0), zip_fclose);
    QByteArray content;
    QByteArray buffer(pieceSize, Qt::Uninitialized);
    zip_int64_t size = -1;
    while (entry && (size = zip_fread(entry.get(), buffer.data(), buffer.size())) > 0)
        content.append(buffer.constData(), size);

    if (size < 0) {
        qCritical() << "Cannot unpack zip entry:" << name << ";"
                    << (entry ? zip_file_strerror(entry.get()) : zip_strerror(archive));
        return std::nullopt;
    }
    return content;
}

} // namespace

bool ZipUtil::extractToMemory(const QByteArray& archive, QMap<QString, QByteArray>* files)
{
    const Archive zip = openArchive(archive);
    if (!zip)
        return false;

    QMap<QString, QByteArray> unpacked;
    for (zip_int64_t index = 0; index < zip_get_num_entries(zip.get(), 0); ++index) {
        const QString name =
            QString::fromLocal8Bit(zip_get_name(zip.get(), index, ZIP_FL_ENC_RAW)).replace(u'\\', u'/');
        if (name.endsWith(u'/'))
            continue;
        const std::optional<QByteArray> content = unpack(zip.get(), index, name);
        if (!content)
            return false;
        unpacked.insert(name, *content);
    }
    *files = unpacked;
    return true;
}
