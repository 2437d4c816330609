// quorvane-unpack KEY SIGNATURE ARCHIVE PROGRAM FILES
// Checks an update's signature, then unpacks its bin/quorvane as PROGRAM and its share/quorvane as FILES. A program of
// its own, so that Quorvane need not load these two libraries at every start.

#include <algorithm>
#include <array>
#include <clocale>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include <archive.h>
#include <archive_entry.h>
#include <fcntl.h>
#include <sodium.h>
#include <sys/stat.h>
#include <unistd.h>

#include "windows/updates/helper/Outcome.h"

namespace {

namespace fs = std::filesystem;

struct Targets {
    fs::path program;
    fs::path files;
};

UnpackOutcome fail(UnpackOutcome outcome, const char* reason)
{
    std::puts(reason ? reason : "no reason was given");
    return outcome;
}

template <size_t size> std::optional<std::array<unsigned char, size>> fromBase64(std::string_view text)
{
    std::array<unsigned char, size> bytes {};
    size_t length = 0;
    const int status = sodium_base642bin(
        bytes.data(), size, text.data(), text.size(), nullptr, &length, nullptr, sodium_base64_VARIANT_ORIGINAL);
    return status == 0 && length == size ? std::optional(bytes) : std::nullopt;
}

bool isSigned(const std::string& content, std::string_view keyText, std::string_view signatureText)
{
    const auto key = fromBase64<crypto_sign_PUBLICKEYBYTES>(keyText);
    const auto signature = fromBase64<crypto_sign_BYTES>(signatureText);
    const auto* bytes = reinterpret_cast<const unsigned char*>(content.data());
    return key && signature && sodium_init() >= 0
        && crypto_sign_verify_detached(signature->data(), bytes, content.size(), key->data()) == 0;
}

// Where an entry goes; none when it is anything but a plain file or folder of ours.
std::optional<fs::path> target(archive_entry* entry, const fs::path& name, const Targets& targets)
{
    const bool isFile = archive_entry_filetype(entry) == AE_IFREG && !archive_entry_hardlink(entry);
    const bool isFolder = archive_entry_filetype(entry) == AE_IFDIR;
    if (name == "bin/quorvane")
        return isFile ? std::optional(targets.program) : std::nullopt;
    const bool isOurs =
        (name.string() + '/').starts_with("share/quorvane/") && !std::ranges::count(name, fs::path(".."));
    if (!isOurs || !(isFile || isFolder))
        return std::nullopt;
    return targets.files.string() + name.string().substr(std::string_view("share/quorvane").size());
}

// The old files go once the new ones are in their place: by then these must be on the disk.
bool flush(const fs::path& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool flushed = file >= 0 && fsync(file) == 0;
    return close(file) == 0 && flushed;
}

UnpackOutcome unpack(const std::string& content, const Targets& targets)
{
    constexpr int kCarefully = ARCHIVE_EXTRACT_SECURE_NODOTDOT | ARCHIVE_EXTRACT_SECURE_SYMLINKS;
    const std::unique_ptr<archive, int (*)(archive*)> reader(archive_read_new(), archive_read_free);
    archive_read_support_filter_gzip(reader.get());
    archive_read_support_format_tar(reader.get());
    if (archive_read_open_memory(reader.get(), content.data(), content.size()) != ARCHIVE_OK)
        return fail(UnpackOutcome::WrongContent, archive_error_string(reader.get()));

    archive_entry* entry = nullptr;
    int status = ARCHIVE_OK;
    while ((status = archive_read_next_header(reader.get(), &entry)) == ARCHIVE_OK) {
        const fs::path name = archive_entry_pathname(entry) ? archive_entry_pathname(entry) : "";
        const bool isFolder = archive_entry_filetype(entry) == AE_IFDIR;
        if (isFolder && (name == "bin/" || name == "share/"))
            continue;
        const std::optional<fs::path> path = target(entry, name, targets);
        if (!path)
            return fail(UnpackOutcome::WrongContent, ("the archive holds " + name.string()).c_str());
        archive_entry_set_pathname(entry, path->c_str());
        archive_entry_set_perm(entry, isFolder || archive_entry_perm(entry) & S_IXUSR ? 0755 : 0644);
        if (archive_read_extract(reader.get(), entry, kCarefully) != ARCHIVE_OK || !flush(*path))
            return fail(UnpackOutcome::CannotWrite, archive_error_string(reader.get()));
    }
    if (status != ARCHIVE_EOF)
        return fail(UnpackOutcome::WrongContent, archive_error_string(reader.get()));
    std::error_code missing;
    if (!fs::exists(targets.program, missing) || !fs::is_directory(targets.files / "resources", missing))
        return fail(UnpackOutcome::WrongContent, "the archive lacks the program or its files");
    return UnpackOutcome::Unpacked;
}

}

int main(int count, char** arguments)
{
    if (count != 6)
        return int(fail(UnpackOutcome::Misused, "usage: quorvane-unpack KEY SIGNATURE ARCHIVE PROGRAM FILES"));
    std::setlocale(LC_CTYPE, "C.UTF-8");     // else the archive's library refuses every name that is not ASCII
    umask(022);     // others may use the same prefix

    // Read once: what is unpacked is what was checked.
    std::ifstream file(arguments[3], std::ios::binary);
    const std::string content(std::istreambuf_iterator<char>(file), {});
    if (!isSigned(content, arguments[1], arguments[2]))
        return int(fail(UnpackOutcome::WrongSignature, "the signature is not that of the update key"));
    return int(unpack(content, { arguments[4], arguments[5] }));
}
