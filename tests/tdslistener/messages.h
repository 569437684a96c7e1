#pragma once
// The messages of TDS, the protocol of SQL Server: reading those of a client, and writing replies. Numbers are little-endian and
// texts are UTF-16, which these classes convert from and to the active code page.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace tds {

enum class MessageType : std::uint8_t { batch = 1, call = 3, reply = 4, attention = 6, login = 16, prelogin = 18 };

struct Message {
  MessageType type{};
  std::string bytes{};
};

std::u16string toUtf16(std::string_view text);

// Reads a whole message. If the client has closed the connection, this ends the process.
Message readMessage(int socket);

// Reads the fields of a message one after another. A message that is too short ends the process.
class FieldReader {
 public:
  explicit FieldReader(std::string_view bytes) : bytes_(bytes) {}

  bool isAtEnd() const { return position_ >= bytes_.size(); }
  void seek(std::size_t position) { position_ = position; }

  template <typename Number>
  Number number() {
    Number value{};
    bytes(sizeof value).copy(reinterpret_cast<char*>(&value), sizeof value);
    return value;
  }
  std::string_view bytes(std::size_t size);

  // `length` counts UTF-16 units.
  std::string text(std::size_t length);

 private:
  std::string_view bytes_;
  std::size_t position_ = 0;
};

// Collects a reply and sends it in packets.
class ReplyWriter {
 public:
  explicit ReplyWriter(int socket) : socket_(socket) {}

  template <typename Number>
  void number(Number value) {
    bytes({reinterpret_cast<const char*>(&value), sizeof value});
  }
  void byte(int value) { number(std::uint8_t(value)); }
  void bytes(std::string_view value) { bytes_ += value; }

  // Some numbers are twice as long from version 7.2 on. These have 16 and 32 bits before it.
  void useVersion72() { isVersion72_ = true; }
  bool isVersion72() const { return isVersion72_; }
  void shortNumber(int value) { isVersion72_ ? number(std::uint32_t(value)) : number(std::uint16_t(value)); }
  void longNumber(long value) { isVersion72_ ? number(std::uint64_t(value)) : number(std::uint32_t(value)); }

  // These write a text after its length in characters.
  void shortText(std::string_view text);
  void longText(std::string_view text);

  // Writes a token whose content, which `writeContent` writes, is preceded by its length in bytes.
  template <typename Function>
  void token(int number, const Function& writeContent) {
    byte(number);
    this->number(std::uint16_t(0));
    const std::size_t start = bytes_.size();
    writeContent();
    const auto length = std::uint16_t(bytes_.size() - start);
    bytes_.replace(start - sizeof length, sizeof length, reinterpret_cast<const char*>(&length), sizeof length);
  }

  // Where the next byte will be written, and a way to set bits there until the next call of sendFullPackets.
  std::size_t position() const { return bytes_.size(); }
  void setBits(std::size_t position, int bits) { bytes_[position] = char(bytes_[position] | bits); }

  // Sends only so many bytes of what follows, and then ends the connection. The reply has to fit into one packet.
  void endAfter(std::size_t size) { maxSize_ = size; }

  // Returns whether any packet was full.
  bool sendFullPackets();
  void finish();

 private:
  void sendPacket(std::string_view content, bool isLast);

  int socket_;
  std::string bytes_;
  bool isVersion72_ = false;
  std::size_t maxSize_ = SIZE_MAX;
};

}  // namespace tds
