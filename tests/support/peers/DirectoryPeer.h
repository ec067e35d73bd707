// A real directory on this machine, slapd, with a plain port and one for TLS. Like many, it takes an empty
// password for any name, limits how many entries it gives at once, and has its own idea of which names are
// the same.
//
//     DirectoryPeer directory;
//     directory.addPeople({"ann", "bob"});
//     directory.replace("ann", "givenName", {"Ann"});
#pragma once

#include "model/settings/DirectoryServerOptions.h"
#include "support/Program.h"
#include "support/peers/PeerCertificate.h"

class DirectoryPeer
{
public:
    struct Setup
    {
        QString m_entriesPerSearch = "unlimited"; // over all its pages
        QString m_certifiedAddress = "127.0.0.1";
    };

    // Of a search without pages.
    static constexpr int MaxEntriesAtOnce = 2;

    DirectoryPeer() : DirectoryPeer(Setup()) {}
    explicit DirectoryPeer(const Setup& setup);

    // With which it can be used: over the plain port, without periodic synchronisation, the name in "uid" and
    // the picture in "jpegPhoto". The password is "reader-secret".
    DirectoryServerOptions options() const;
    quint16 tlsPort() const { return m_tlsPort; }
    QString caBundlePath() const { return m_certificate.certificatePath(); }

    // A person's "cn" and "uid" are his name, his password is the name and "-secret", his "sn" is "Doe", and
    // his "street", which is also called "streetAddress", is "Main Street 1".
    static QString dnOf(const QString& name) { return "cn=" + name + ",dc=example,dc=org"; }
    void addPeople(const QStringList& names, const QString& moreLdifLines = {});

    // Whose names are written in other ways than those by which they log in, which this gives: in capitals,
    // with a blank at the end, in full width, for one language only, and behind another name.
    QStringList addPeopleWithOtherSpellings();

    void remove(const QString& name);
    // Without values it removes the attribute.
    void replace(const QString& name, const QString& attribute, const QByteArrayList& values);

    void stop() { m_slapd.reset(); }

private:
    void writeConfiguration(const Setup& setup) const;
    [[nodiscard]] bool tryToStart();
    void change(const QString& ldif) const;

    const PeerCertificate m_certificate;
    QTemporaryDir m_folder;
    std::optional<Program> m_slapd;
    quint16 m_port = 0;
    quint16 m_tlsPort = 0;
};
