#include "support/storage/V8Database.h"

#include "serialization/ArgList.h"
#include "storage/sqlite/SQLiteDatabase.h"

namespace {

// Ann's profile holds the first name "Ann"; the metadata of message 2 says Issue and Bug.
constexpr char V8Database[] = R"(
    BEGIN;
    CREATE TABLE ID_COUNTER (ENTITY_TYPE, NEXT_ENTITY_ID);
    INSERT INTO ID_COUNTER VALUES (1, 30), (3, 50);

    CREATE TABLE ROOM (ROOM_ID, ROOM_TYPE, ROOM_NAME, LAST_MODIFIED_UTC_MILLIS);
    INSERT INTO ROOM VALUES (1, 1, 'Lobby', 11), (2, 0, NULL, 12);

    CREATE TABLE USER (USER_ID, USER_NAME, PASSWORD_HASH, ACCOUNT_STATUS, USER_ROLES, PROFILE_FIELDS,
                       LAST_MODIFIED_UTC_MILLIS);
    INSERT INTO USER VALUES (1, 'ann', 'h1', 0, 3, x'PROFILEBYTES', 21), (2, 'bob', 'h2', 1, 2, NULL, 22);

    CREATE TABLE USER_TO_ROOM_RELATION (USER_ID, ROOM_ID, STATE);
    INSERT INTO USER_TO_ROOM_RELATION VALUES (1, 1, 5), (1, 2, 12), (2, 1, 18);

    CREATE TABLE USER_PICTURE (USER_ID, USER_PICTURE_DATA, LAST_MODIFIED_UTC_MILLIS);
    INSERT INTO USER_PICTURE VALUES (2, x'ff00', 31);

    CREATE TABLE TEXT_MESSAGE (TEXT_MESSAGE_ID, USER_ID, ROOM_ID, PARENT_TEXT_MESSAGE_ID, CONTENT_TYPE,
                               CONTENT, PRIORITY, METADATA, CREATED_UTC_MILLIS, LAST_MODIFIED_UTC_MILLIS);
    INSERT INTO TEXT_MESSAGE VALUES (1, 1, 1, 0, 5, NULL, NULL, NULL, 41, 42),
                                    (2, 2, 1, 1, 3, x'c3a9', 4, x'METADATABYTES', 43, 44);

    CREATE TABLE ATTACHMENT (ATTACHMENT_ID, TEXT_MESSAGE_ID, ROOM_ID, ATTACHMENT_STATE, FILE_NAME, FILE_SIZE,
                             FILE_CHECKSUM, FILE_METADATA, HAS_THUMBNAIL, LAST_MODIFIED_UTC_MILLIS);
    INSERT INTO ATTACHMENT VALUES (7, 2, 1, 2, 'a.png', 5000000000, x'c0de', NULL, 2, 51);

    CREATE TABLE ATTACHMENT_DOWNLOAD_TASK (ATTACHMENT_ID, FILE_PATH_NAME, STATE);
    INSERT INTO ATTACHMENT_DOWNLOAD_TASK VALUES (7, 'down', 3);

    CREATE TABLE ATTACHMENT_UPLOAD_TASK (ATTACHMENT_ID, FILE_PATH_NAME, STATE);
    INSERT INTO ATTACHMENT_UPLOAD_TASK VALUES (7, NULL, 2);

    CREATE TABLE LOCAL_DATA_ITEM (LOCAL_DATA_ITEM_ID, DATA_TYPE, DATA);
    INSERT INTO LOCAL_DATA_ITEM VALUES (1, 1, x'01'), (2, 2, x'02'), (3, 100, x''),
                                       (4, 3, x'03'), (5, 4, x'04'),
                                       (6, 5, x'05'), (7, 7, x'07');

    CREATE TABLE SERVER_PROPERTY (TYPE, DATA);
    INSERT INTO SERVER_PROPERTY VALUES (99, x'abcd');
    COMMIT;
)";

} // namespace

void writeV8Database(const QString& path)
{
    ArgList field;
    field.appendInt16(2);
    field.appendString("Ann");
    ArgList profile;
    profile.appendByteArray(field.data());

    ArgList metadata;
    metadata.appendInt8(1);
    metadata.appendInt16(256);
    metadata.appendInt8(4);
    metadata.appendInt8(3);

    SQLiteDatabase(path).exec(QString(V8Database)
                                  .replace("PROFILEBYTES", profile.data().toHex())
                                  .replace("METADATABYTES", metadata.data().toHex()));
}
