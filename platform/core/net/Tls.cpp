#include "platform/core/include/Tls.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/File.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace {

constexpr long kValidSeconds = 10L * kDaysPerYear * kSecondsPerDay;

template <auto Free> struct Freed {
    void operator()(auto* object) const { Free(object); }
};
using Buffer = std::unique_ptr<BIO, Freed<BIO_free>>;
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY_free>>;
using Certificate = std::unique_ptr<X509, Freed<X509_free>>;
using Context = std::unique_ptr<SSL_CTX, Freed<SSL_CTX_free>>;

std::string Drain(BIO* buffer) {
    std::string bytes(BIO_ctrl_pending(buffer), '\0');
    if (!bytes.empty()) BIO_read(buffer, bytes.data(), int(bytes.size()));
    return bytes;
}

Buffer ReadFile(const std::string& path) {
    Buffer buffer(BIO_new(BIO_s_mem()));
    if (std::string text; ReadWholeFile(path, text)) BIO_write(buffer.get(), text.data(), int(text.size()));
    return buffer;
}

// The file is private before there is anything in it.
bool WritePrivateFile(const std::string& path, const Buffer& text) {
    return WriteWholeFile(path, "") && KeepPrivate(path) && WriteWholeFile(path, Drain(text.get()));
}

bool AddExtension(X509* certificate, int kind, const char* value) {
    const std::unique_ptr<X509_EXTENSION, Freed<X509_EXTENSION_free>> extension(X509V3_EXT_conf_nid(nullptr, nullptr, kind, value));
    return extension && X509_add_ext(certificate, extension.get(), -1);
}

bool Create(const std::string& keyPath, const std::string& certificatePath, const std::string& owner) {
    const Key key(EVP_PKEY_Q_keygen(nullptr, nullptr, "EC", "P-256"));
    const Certificate certificate(X509_new());
    if (!key || !certificate) return false;
    X509* const own = certificate.get();
    X509_NAME* const name = X509_get_subject_name(own);
    const Buffer keyText(BIO_new(BIO_s_mem())), certificateText(BIO_new(BIO_s_mem()));
    return X509_set_version(own, X509_VERSION_3) && ASN1_INTEGER_set(X509_get_serialNumber(own), 1)
           && X509_gmtime_adj(X509_getm_notBefore(own), -kSecondsPerDay) && X509_gmtime_adj(X509_getm_notAfter(own), kValidSeconds)
           && X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>(owner.c_str()), -1, -1, 0)
           && X509_set_issuer_name(own, name) && X509_set_pubkey(own, key.get()) && AddExtension(own, NID_subject_alt_name, "IP:127.0.0.1")
           && AddExtension(own, NID_ext_key_usage, "serverAuth") && AddExtension(own, NID_basic_constraints, "critical,CA:FALSE")
           && X509_sign(own, key.get(), EVP_sha256())
           && PEM_write_bio_PrivateKey(keyText.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr)
           && PEM_write_bio_X509(certificateText.get(), own) && WritePrivateFile(keyPath, keyText)
           && WritePrivateFile(certificatePath, certificateText);
}

Context Load(const std::string& keyPath, const std::string& certificatePath) {
    char noPassword[] = ""; // without one the library would ask at the terminal
    const Key key(PEM_read_bio_PrivateKey(ReadFile(keyPath).get(), nullptr, nullptr, noPassword));
    const Certificate certificate(PEM_read_bio_X509(ReadFile(certificatePath).get(), nullptr, nullptr, noPassword));
    Context context(SSL_CTX_new(TLS_server_method()));
    const bool usable = key && certificate && context && X509_cmp_current_time(X509_get0_notBefore(certificate.get())) < 0
                        && X509_cmp_current_time(X509_get0_notAfter(certificate.get())) > 0
                        && SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION)
                        && SSL_CTX_use_certificate(context.get(), certificate.get()) && SSL_CTX_use_PrivateKey(context.get(), key.get())
                        && SSL_CTX_check_private_key(context.get());
    ERR_clear_error();
    return usable ? std::move(context) : nullptr;
}

} // namespace

struct CTlsIdentity::Impl {
    Context context;
};

CTlsIdentity::CTlsIdentity() : m_impl(std::make_unique<Impl>()) {}
CTlsIdentity::~CTlsIdentity() = default;

bool CTlsIdentity::LoadOrCreate(const std::string& keyPath, const std::string& certificatePath, const std::string& owner) {
    m_impl->context = Load(keyPath, certificatePath);
    if (!m_impl->context && Create(keyPath, certificatePath, owner)) m_impl->context = Load(keyPath, certificatePath);
    return m_impl->context != nullptr;
}

struct CTlsChannel::Impl {
    std::unique_ptr<SSL, Freed<SSL_free>> session; // owns the two buffers
    BIO *input = nullptr, *output = nullptr;
};

CTlsChannel::CTlsChannel(const CTlsIdentity& identity) : m_impl(std::make_unique<Impl>()) {
    m_impl->session.reset(SSL_new(identity.m_impl->context.get()));
    if (!m_impl->session) return;
    m_impl->input = BIO_new(BIO_s_mem());
    m_impl->output = BIO_new(BIO_s_mem());
    SSL_set_bio(m_impl->session.get(), m_impl->input, m_impl->output);
    SSL_set_accept_state(m_impl->session.get());
}
CTlsChannel::~CTlsChannel() = default;

bool CTlsChannel::Decrypt(std::string_view received, std::string& plain) {
    SSL* const session = m_impl->session.get();
    if (!session || BIO_write(m_impl->input, received.data(), int(received.size())) != int(received.size())) return false;
    ERR_clear_error(); // what is left there would count as this call's error
    char buffer[1 << 14];
    int got;
    while ((got = SSL_read(session, buffer, sizeof buffer)) > 0) plain.append(buffer, size_t(got));
    return SSL_get_error(session, got) == SSL_ERROR_WANT_READ;
}

bool CTlsChannel::Encrypt(std::string_view plain) {
    size_t written = 0;
    return m_impl->session && (plain.empty() || SSL_write_ex(m_impl->session.get(), plain.data(), plain.size(), &written));
}

void CTlsChannel::Shutdown() {
    if (m_impl->session && SSL_is_init_finished(m_impl->session.get())) SSL_shutdown(m_impl->session.get());
}

std::string CTlsChannel::TakeOutput() { return m_impl->output ? Drain(m_impl->output) : ""; }
