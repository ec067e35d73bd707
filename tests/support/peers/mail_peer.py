"""The mail server behind MailPeer.h. It prints its port, and then each mail as a line of JSON."""
import asyncio
import email
import email.header
import json
import logging
import ssl
import sys
import warnings

from aiosmtpd.smtp import SMTP, AuthResult

security, login, certificate, key = sys.argv[1:]


class Handler:
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("unknown@"):
            return "550 No such mailbox"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        mailbox = envelope.rcpt_tos[0].split("@")[0]
        if mailbox == "full":
            return "552 Mailbox full"
        mail = email.message_from_bytes(envelope.content)
        print(json.dumps({
            "sender": envelope.mail_from,
            "recipients": envelope.rcpt_tos,
            "headers": {name: str(email.header.make_header(email.header.decode_header(value)))
                        for name, value in mail.items()},
            "body": mail.get_payload(decode=True).decode().removesuffix("\r\n"),  # which the dialogue adds
            "isEncrypted": server.transport.get_extra_info("ssl_object") is not None,
        }), flush=True)
        if mailbox == "hangs-up":
            server.transport.abort()
        if mailbox == "falls-silent":
            await asyncio.Future()
        return "250 OK"


def authenticate(server, session, envelope, mechanism, account):
    return AuthResult(success=(account.login, account.password) == (b"postman", b"mail-secret"), handled=False)


async def main():
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(certificate, key)

    def create_session():
        return SMTP(Handler(), hostname="peer", tls_context=tls if security == "starttls" else None,
                    authenticator=authenticate, auth_required=login != "none", auth_require_tls=False,
                    auth_exclude_mechanism=["PLAIN"] if login == "login" else ["LOGIN"])

    loop = asyncio.get_running_loop()
    server = await loop.create_server(create_session, "127.0.0.1", 0, ssl=tls if security == "smtps" else None)
    print(server.sockets[0].getsockname()[1], flush=True)
    await loop.run_in_executor(None, sys.stdin.read)  # until the test has gone


logging.disable()
warnings.simplefilter("ignore")
asyncio.run(main())
