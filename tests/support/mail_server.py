"""mail_server.py <folder> <port> plain|tls|starttls|silent|broken: a real SMTP server on 127.0.0.1 that prints its port.

Each mail becomes the file <folder>/<number>, in decoded lines. The one account is trader / s3cret. Addresses that begin with "nobody" are
refused, those that begin with "later" put off.
"""
import asyncio, email, email.policy, logging, os, ssl, sys, warnings
from aiosmtpd.smtp import SMTP, AuthResult

folder, port, mode = sys.argv[1], int(sys.argv[2]), sys.argv[3]
logging.disable(logging.CRITICAL)
warnings.simplefilter("ignore")


def verdict(address):
    return "550 No such user" if address.startswith("nobody") else "451 Try again" if address.startswith("later") else None


class Handler:
    async def handle_MAIL(self, server, session, envelope, address, options):
        if not verdict(address):
            envelope.mail_from = address
        return verdict(address) or "250 OK"

    async def handle_RCPT(self, server, session, envelope, address, options):
        if not verdict(address):
            envelope.rcpt_tos.append(address)
        return verdict(address) or "250 OK"

    async def handle_DATA(self, server, session, envelope):
        mail = email.message_from_bytes(envelope.content, policy=email.policy.default)
        lines = [f"sender={envelope.mail_from}", f"recipients={' '.join(envelope.rcpt_tos)}", f"login={bool(session.authenticated)}",
                 f"encrypted={server.transport.get_extra_info('ssl_object') is not None}", f"ascii={envelope.content.isascii()}"]
        lines += [f"{name}: {value}" for name, value in mail.items()]
        with open(f"{folder}/.next", "w", encoding="utf-8") as file:
            file.write("\n".join(lines) + "\n\n" + mail.get_content().replace("\r\n", "\n"))
        os.rename(f"{folder}/.next", f"{folder}/{sum(name.isdigit() for name in os.listdir(folder))}")
        return "250 OK"


class Broken(asyncio.Protocol):
    """Each connection breaks off as soon as it stands."""

    def connection_made(self, transport):
        transport.abort()


def log_in(server, session, envelope, mechanism, data):
    return AuthResult(success=(data.login, data.password) == (b"trader", b"s3cret"), handled=False)


async def main():
    context = None
    if mode.endswith("tls"):
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(f"{folder}/certificate.pem", f"{folder}/key.pem")
    talk = lambda: SMTP(Handler(), hostname="localhost", authenticator=log_in, auth_require_tls=False,
                        tls_context=context if mode == "starttls" else None)
    server = await asyncio.get_running_loop().create_server({"silent": asyncio.Protocol, "broken": Broken}.get(mode, talk), "127.0.0.1",
                                                            port, ssl=context if mode == "tls" else None)
    print(server.sockets[0].getsockname()[1], flush=True)
    parent = os.getppid()
    while os.getppid() == parent:
        await asyncio.sleep(0.5)


asyncio.run(main())
