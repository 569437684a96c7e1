#include "tests/tdslistener/messages.h"

#include <sys/socket.h>

#include <cstdlib>

#include "platform/text/codepage.h"

namespace tds {
namespace {

using platform::CodePage;

constexpr std::size_t headerSize = 8;
constexpr std::size_t maxContentSize = 4096 - headerSize;
constexpr int lastPacketFlag = 1;

// Without its client a connection has no purpose. What it has not committed is rolled back.
[[noreturn]] void endConnection() { std::_Exit(EXIT_SUCCESS); }

std::string receive(int socket, std::size_t size) {
  std::string bytes(size, '\0');
  for (std::size_t done = 0; done < size;) {
    const ssize_t count = recv(socket, bytes.data() + done, size - done, 0);
    if (count <= 0) endConnection();
    done += std::size_t(count);
  }
  return bytes;
}

std::string_view bytesOf(std::u16string_view text) { return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)}; }

}  // namespace

std::u16string toUtf16(std::string_view text) {
  const CodePage& page = CodePage::active();
  std::u16string result;
  for (std::size_t offset = 0; offset < text.size(); offset += page.charSize(text, offset))
    result += page.toUnicode(page.charAt(text, offset));
  return result;
}

Message readMessage(int socket) {
  Message message;
  bool isLast = false;
  while (!isLast) {
    const std::string header = receive(socket, headerSize);
    const auto byteAt = [&](int index) { return static_cast<unsigned char>(header[std::size_t(index)]); };
    const std::size_t size = std::size_t(byteAt(2)) << 8 | byteAt(3);
    if (size < headerSize) endConnection();

    message.type = MessageType(byteAt(0));
    message.bytes += receive(socket, size - headerSize);
    isLast = (byteAt(1) & lastPacketFlag) != 0;
  }
  return message;
}

std::string_view FieldReader::bytes(std::size_t size) {
  if (position_ > bytes_.size() || size > bytes_.size() - position_) endConnection();
  position_ += size;
  return bytes_.substr(position_ - size, size);
}

std::string FieldReader::text(std::size_t length) {
  const CodePage& page = CodePage::active();
  FieldReader units(bytes(length * sizeof(char16_t)));
  std::string result;
  while (!units.isAtEnd()) {
    const auto unit = units.number<char16_t>();
    const unsigned character = unit == 0 ? 0 : page.fromUnicode(unit);
    if (character > UINT8_MAX) result += char(character >> 8);
    result += character == 0 && unit != 0 ? '?' : char(character);
  }
  return result;
}

void ReplyWriter::shortText(std::string_view text) {
  const std::u16string characters = toUtf16(text);
  byte(int(characters.size()));
  bytes(bytesOf(characters));
}

void ReplyWriter::longText(std::string_view text) {
  const std::u16string characters = toUtf16(text);
  number(std::uint16_t(characters.size()));
  bytes(bytesOf(characters));
}

void ReplyWriter::sendPacket(std::string_view content, bool isLast) {
  const std::size_t size = content.size() + headerSize;
  std::string packet{char(MessageType::reply), char(isLast ? lastPacketFlag : 0), char(size >> 8), char(size), 0, 0, 1, 0};
  packet += content;
  for (std::size_t done = 0; done < packet.size();) {
    const ssize_t count = send(socket_, packet.data() + done, packet.size() - done, MSG_NOSIGNAL);
    if (count <= 0) endConnection();
    done += std::size_t(count);
  }
}

bool ReplyWriter::sendFullPackets() {
  std::size_t sent = 0;
  for (; bytes_.size() - sent > maxContentSize; sent += maxContentSize)
    sendPacket(std::string_view(bytes_).substr(sent, maxContentSize), false);
  bytes_.erase(0, sent);
  return sent > 0;
}

void ReplyWriter::finish() {
  sendFullPackets();
  const bool isCut = bytes_.size() > maxSize_;
  if (isCut) bytes_.resize(maxSize_);
  sendPacket(bytes_, /*isLast=*/true);
  if (isCut) endConnection();
  bytes_.clear();
}

}  // namespace tds
