/*
 * Rates a name by its words alone: how strongly it says that its value is a secret. told_by()
 * first has may_tell() compare a few letters, which allocates nothing, and only then cuts the name
 * into lower-case words. Each word is rated by the lists, the strongest rating wins, and the words
 * around that one may still weaken it to a faint one. is_plain_key() uses the same words and lists
 * to ask whether a key is an ordinary one.
 */
#include "core/secrets/names.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "base/text.h"

namespace orvane::secrets {
namespace {

bool is_lower(char c) { return c >= 'a' && c <= 'z'; }
bool is_upper(char c) { return c >= 'A' && c <= 'Z'; }
bool is_digit(char c) { return c >= '0' && c <= '9'; }
// Bytes from 0x80 on count as letters, so no character of several bytes is cut in two.
bool is_letter(char c) { return is_lower(c) || is_upper(c) || (c & 0x80) != 0; }

// Sorted once, so that a word is found in a moment: each name in a text is looked up here.
class Words {
 public:
  // The words are views into the list, so it has to outlive them, as string literals do. The
  // search by halves in have() relies on the order made here.
  explicit Words(std::string_view list) : words_(text::split(list, ' ')) { std::ranges::sort(words_); }
  bool have(std::string_view word) const { return std::ranges::binary_search(words_, word); }
  bool have_singular(std::string_view word) const {
    return have(word) || (word.ends_with('s') && have(word.substr(0, word.size() - 1)));
  }

 private:
  std::vector<std::string_view> words_;
};

// Neighbouring literals are joined as they stand: a line that another follows needs its blank at
// the end, or two words become one. ASCII letters must be small, as words_of() makes them.
struct Vocabulary {
  const Words passwords{
      "password passwd passwort pass pwd pw passphrase passcode secret credential cred psk senha kennwort wachtwoord "
      "contraseña contrasena hasło пароль 密码 密碼 パスワード 비밀번호 mnemonic"};
  const Words keys{"token apikey accesskey secretkey privatekey authtoken accesstoken"};
  // Beside "key".
  const Words owners_of_keys{
      "api access secret private auth signing sign encryption encrypt master account admin client deploy subscription "
      "app consumer ssh webhook hmac shared security refresh bearer license wallet root vapid service storage"};
  const Words faint{"auth session sessionid sessid sid phpsessid jsessionid cookie jwt pat bearer authorization login"};

  // Before a word that tells, these ask a question, or count.
  const Words questions{
      "list has is must need needs should can may no invalid missing wrong incorrect expired forgot forgotten reset change "
      "changed show hide toggle max min num total count next page pagination continuation input output prompt "
      "completion cached reasoning csrf xsrf"};
  // Behind it, the name is of another thing: "token_count", "PASSWORD_RESET_URL".
  const Words other_things{
      "url uri link path file filename dir folder count length len size limit max min type kind hasher hash name id "
      "field column label placeholder hint policy regex pattern validator validation ttl expiry expire expiration "
      "expired timeout duration reset change changed version format prefix suffix provider manager service store ref "
      "arn env var variable enabled disabled required valid invalid strength error message text title help usage "
      "budget total used per rate cost price index position start end offset stream class endpoint source scope "
      "issuer audience algorithm alg rotation schema input output limiter age at in cache form page screen view "
      "exist generator verify verifier verification check checker domain identity arg argument param parameter email host port user username backend project mode header role sync stmt statement encryption uid gid"};
  // Programs have keys to everything.
  const Words plain_keys{
      "sort cache primary foreign public partition index map lookup unique row object registry message error i18n "
      "translation shortcut hot arrow route query group order local event feature range hash dict json section tab "
      "menu header environ context config setting settings state react field column table composite natural surrogate candidate "
      "idempotency dedup dedupe lock"};

  // Built at the first call, even if several threads meet there, and only read afterwards.
  static const Vocabulary& instance() {
    static const Vocabulary vocabulary;
    return vocabulary;
  }
};

// A word added to `passwords`, `keys` or `faint`, or an ending added to told_by_end(), must
// contain one of these or a byte of another script. Otherwise may_tell() turns the name away
// before the lists are asked.
constexpr std::string_view stems[] = {"pas", "pw", "psk", "pep", "sec", "sal", "tok", "cre", "key", "aut", "ses", "sid",
                                      "coo", "jwt", "pat", "bea", "log", "sen", "ken", "wac", "con", "has", "mne"};
constexpr auto begins_stem = [] {
  std::array<bool, 256> result{};
  for (const std::string_view stem : stems) {
    result[static_cast<std::uint8_t>(stem[0])] = true;
    result[static_cast<std::uint8_t>(stem[0] & ~0x20)] = true;
  }
  for (std::size_t i = 128; i < result.size(); ++i) result[i] = true;  // other languages
  return result;
}();

// "DBPASS" and "dbpassword" are written as one word.
Telling told_by_end(std::string_view word) {
  // The blanks make this a search for whole words: without them "kpass" would be found within
  // "askpass" and tell nothing.
  constexpr std::string_view bypasses = " askpass bypass compass trespass surpass overpass underpass encompass multipass minipass ";
  for (const char* end : {"password", "passwd", "passphrase", "secret", "pass", "pwd"})
    if (word.ends_with(end))
      return bypasses.find(" " + std::string(word) + " ") == bypasses.npos ? Telling::password : Telling::nothing;
  // "key" alone is no ending here, since "monkey" has it, too.
  for (const char* end : {"token", "apikey", "accesskey", "secretkey", "privatekey"})
    if (word.ends_with(end)) return Telling::a_key;
  return Telling::nothing;
}

// Cuts at whatever is no letter, digits included, and where capitals show a new word: "APIKey"
// gives "api" and "key", as the "K" follows a capital and stands before a small letter. "DBPASS"
// shows no such place and is left whole to told_by_end().
std::vector<std::string> words_of(std::string_view name) {
  std::vector<std::string> words;
  std::string word;
  const auto end_word = [&] {
    // Signs in a row, as in "api__key", must not leave an empty word, because told_by() looks at
    // the word right before "key".
    if (!word.empty()) words.push_back(std::exchange(word, {}));
  };
  for (std::size_t i = 0; i < name.size(); ++i) {
    const char c = name[i];
    if (!is_letter(c)) {
      end_word();
      continue;
    }
    const bool begins_word = is_upper(c) && i > 0 && (is_lower(name[i - 1]) || (is_upper(name[i - 1]) &&
                                                      i + 1 < name.size() && is_lower(name[i + 1])));
    if (begins_word) end_word();
    word += is_upper(c) ? static_cast<char>(c | 0x20) : c;
  }
  end_word();
  return words;
}

}  // namespace

// True only means that a closer look is worth it: "second" passes by its "sec", and told_by()
// still finds nothing. Stems count anywhere in the name, so "DBPASS" passes, too.
bool may_tell(std::string_view name) {
  for (std::size_t i = 0; i + 1 < name.size(); ++i) {
    if (!begins_stem[static_cast<std::uint8_t>(name[i])]) continue;
    if ((name[i] & 0x80) != 0) return true;
    for (const std::string_view stem : stems)
      if ((name[i] | 0x20) == stem[0] && (name[i + 1] | 0x20) == stem[1] &&
          (stem.size() < 3 || (i + 2 < name.size() && (name[i + 2] | 0x20) == stem[2])))
        return true;
  }
  return false;
}

Telling told_by(std::string_view name) {
  if (!may_tell(name)) return Telling::nothing;
  const Vocabulary& known = Vocabulary::instance();
  const std::vector<std::string> words = words_of(name);
  const auto told_by_word = [&](std::size_t i) {
    const std::string& word = words[i];
    if (known.passwords.have_singular(word)) return Telling::password;
    if (known.keys.have_singular(word)) return Telling::a_key;
    if (known.faint.have_singular(word)) return Telling::faintly;
    if (word != "key" && word != "keys") return told_by_end(word);
    // "primary_key" tells nothing, "api_key" a key, and "door_key" only faintly. Without a word
    // before it "key" tells nothing, and words[i - 1] would be out of range.
    if (i == 0 || known.plain_keys.have(words[i - 1])) return Telling::nothing;
    return known.owners_of_keys.have(words[i - 1]) ? Telling::a_key : Telling::faintly;
  };

  Telling telling = Telling::nothing;
  std::size_t place = 0;
  for (std::size_t i = 0; i < words.size(); ++i) {
    // Relies on Telling being ordered by strength. Of equals the first keeps its place, which
    // decides what counts as before and behind in the next loop.
    if (const Telling told = told_by_word(i); told > telling) {
      telling = told;
      place = i;
    }
  }
  if (telling <= Telling::faintly) return telling;
  for (std::size_t i = 0; i < words.size(); ++i) {
    // The side matters: "hash_password" stays a password, but "password_hash" becomes faint. It
    // does not fall to nothing, so find_named_values() still lets tells_random() judge the value.
    const Words& others = i < place ? known.questions : known.other_things;
    if (i != place && others.have_singular(words[i])) return Telling::faintly;
  }
  return telling;
}

bool is_plain_key(std::string_view name) {
  // Only the last two words count: "user_sort_key" is a plain key, "sort_key_id" is not. The size
  // is checked first, since for a lone "key" the index size() - 2 would wrap around.
  const std::vector<std::string> words = words_of(name);
  return words.size() > 1 && words.back() == "key" &&
         Vocabulary::instance().plain_keys.have(words[words.size() - 2]);
}

}  // namespace orvane::secrets
