#pragma once
// A structured storage: a tree of named streams and storages, like the files and folders of a disk. The whole tree is in memory;
// compound.h converts it to and from the bytes of a file. Names are texts of the active code page and compare exactly.

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

namespace platform {

// A reference to a stream or storage stays valid until that element is replaced or removed.
class Storage {
 public:
  // What a compound file records about an element besides its name. It is preserved, so that a file can be changed in place.
  struct Attributes {
    std::array<std::uint8_t, 16> classId{};
    std::uint32_t stateBits = 0;
    std::uint64_t created = 0;
    std::uint64_t modified = 0;

    // The name in the file, if the code page lacks some of its characters. Otherwise it is empty.
    std::u16string unicodeName;
  };

  struct Element {
    std::string name;

    // The contents of a stream.
    std::string bytes{};

    // This is null for a stream.
    std::shared_ptr<Storage> storage{};

    Attributes attributes{};
  };

  // The readers refuse files whose storages are nested more deeply, and the writers do not produce them.
  static constexpr int maxDepth = 100;

  Storage() = default;
  Storage(Storage&&) = default;
  Storage& operator=(Storage&&) = default;

  // These add an empty element behind all others. Whatever had that name is removed.
  std::string& createStream(std::string_view name);
  Storage& createStorage(std::string_view name);

  // Does the same with a complete element.
  Element& add(Element element);

  // These return null if there is no element of that name and kind.
  std::string* stream(std::string_view name);
  const std::string* stream(std::string_view name) const;
  Storage* storage(std::string_view name) { return sharedStorage(name).get(); }
  const Storage* storage(std::string_view name) const { return sharedStorage(name).get(); }

  // Returns a child storage that stays alive even after it has been removed or its parent has been destroyed.
  std::shared_ptr<Storage> sharedStorage(std::string_view name) const;

  bool contains(std::string_view name) const { return index_.contains(name); }

  // Returns false if there is no such element.
  bool remove(std::string_view name);

  // Returns the streams and storages in the order in which they were added.
  const std::list<Element>& elements() const { return elements_; }

  // Copies all elements into `target`, where they replace those of the same names. Returns false if `target` is this storage or inside it.
  bool copyTo(Storage& target) const;

  // The attributes of a root. Those of any other storage are in its Element.
  Attributes rootAttributes;

 private:
  Element* find(std::string_view name) const;
  bool isOrContains(const Storage& other) const;
  Storage deepCopy() const;

  std::list<Element> elements_;

  // The keys point into the names of `elements_`.
  std::unordered_map<std::string_view, std::list<Element>::iterator> index_;
};

}  // namespace platform
