// From which attribute of the directory each property of a user is taken. An empty name stands for none.
#pragma once

#include "model/users/UserPropertyKey.h"

#include <QMap>

class DirectoryFieldMapping
{
public:
    // Holds every mappable key, with an empty name.
    DirectoryFieldMapping();

    // The attributes that most directories use.
    static DirectoryFieldMapping defaultValue();

    // The mappable keys, in the order in which a person would fill them in.
    static const QList<UserPropertyKey>& userPropertyKeys();

    QString value(UserPropertyKey key) const { return m_attributeNames.value(key); }
    void insert(UserPropertyKey key, const QString& name) { m_attributeNames.insert(key, name); }

    // Pairs of key and name, ascending by key. What cannot be read is logged and maps nothing.
    QByteArray toByteArray() const;
    static DirectoryFieldMapping fromByteArray(const QByteArray& bytes);

    QString toString() const;

    bool operator==(const DirectoryFieldMapping& other) const = default;

private:
    QMap<UserPropertyKey, QString> m_attributeNames;
};
