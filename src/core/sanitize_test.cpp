/*
 * Runs Sanitizer, is_placeholder_secret and redact_config_echo on small texts and compares the
 * whole result, so that a quote, a comma or a neighbouring word lost with a secret shows up too.
 * Tables of Case go through expect_cleaned; tests that need a conversation, a length or nested
 * JSON call the sanitizer themselves. Lists of secrets that must go stand against lists of
 * lookalikes that must stay, and a pattern changed for one has to hold for the other. The order of
 * calls matters in the conversation test, where what was cleaned earlier decides what is found
 * later.
 */
#include "core/sanitize.h"

#include <gmock/gmock.h>

#include "base/json.h"
#include "core/account.h"
#include "core/conversation.h"

namespace orvane {
namespace {

using testing::HasSubstr;
using testing::Not;

// A text that has to stay is written with `cleaned` equal to `text`.
struct Case {
  std::string text;
  std::string cleaned;
};

// One sanitizer serves all rows, by default without extra patterns or exceptions. A failed row
// does not stop the others, and its text is printed to tell which one it was.
void expect_cleaned(const std::vector<Case>& cases, const Sanitizer& sanitizer = {}) {
  for (const Case& c : cases) EXPECT_EQ(sanitizer.clean(c.text), c.cleaned) << c.text;
}

// Secrets are made here, so that nobody takes a text in this file for a real one.
std::string x(std::size_t count) {
  // The parentheses matter: braces would ask for a list of two characters instead of `count`
  // copies of one.
  return std::string(count, 'x');
}
const std::string api_key = "sk-" + x(20);
// The second half is a std::string because two literals cannot be added with +.
const std::string key_begin = "-----BEGIN RSA " + std::string("PRIVATE KEY-----");
const std::string key_end = "-----END RSA " + std::string("PRIVATE KEY-----");

// What goes along with a secret differs by kind. The GitLab token takes its suffix ".01.x" with
// it, while the dot behind the AWS key stays. `password = '...'` loses its name as well but keeps
// the closing quote. A marker left by an earlier cleaning, as in "abc[REDACTED:jwt]def", is
// swallowed by the header around it, so that abc and def do not stay behind.
TEST(SanitizerTest, SecretsAreReplacedByTheirKind) {
  // A private key with an END line goes whole, whatever stands between. Without one, the lines
  // that look like key material go and "rest" stays; the numbers "2→" and "3→" in front of such
  // lines do not stop the search.
  expect_cleaned({
      {"x=" + api_key + " y", "x=[REDACTED:api_key] y"},
      {"a%3D" + api_key, "a%3D[REDACTED:api_key]"},
      {"sk_live_" + x(20), "[REDACTED:stripe_key]"},
      {"ghp_" + x(20), "[REDACTED:github_token]"},
      {"glpat-" + x(20) + ".01.x", "[REDACTED:gitlab_token]"},
      {"npm_" + x(36), "[REDACTED:npm_token]"},
      {"pypi-AgE" + x(50), "[REDACTED:pypi_token]"},
      {"AKIA" + std::string(16, 'X') + ".", "[REDACTED:aws_key]."},
      {"AIza" + x(35), "[REDACTED:google_api_key]"},
      {"1//" + x(20), "[REDACTED:google_oauth]"},
      {"EAA" + x(20), "[REDACTED:meta_token]"},
      {"xoxb-" + x(10), "[REDACTED:slack_token]"},
      {"orv_" + x(40), "[REDACTED:orvane_key]"},
      {"ovs_" + x(43), "[REDACTED:orvane_key]"},
      {account::confined_token("root"), "[REDACTED:orvane_key]"},
      {"123456:AA" + x(30), "[REDACTED:telegram_token]"},
      {"eyJ" + x(40) + "." + x(16) + "." + x(16), "[REDACTED:jwt]"},
      {"postgres://ana:" + x(5) + "@db/x ok", "[REDACTED:url_credentials] ok"},
      {"Authorization: Bearer " + x(20), "Authorization: [REDACTED:bearer_token]"},
      {"Authorization: Bearer abc[REDACTED:jwt]def", "[REDACTED:auth_header]"},
      {"password = '" + x(8) + "'", "[REDACTED:auth_header]'"},
      {"DB_PASSWORD='x y z' next", "[REDACTED:env_secret]' next"},
      {R"({"API_TOKEN": "x y", "n": 1})", R"({"[REDACTED:env_secret]", "n": 1})"},
      {"cat /home/ana/.ssh/id_rsa now", "cat [REDACTED:credential_path] now"},
      {key_begin + "\nanything\n" + key_end + api_key, "[REDACTED:private_key][REDACTED:api_key]"},
      // The end is missing; the file was shown with numbered lines.
      {key_begin + "\n" + x(64) + "\nrest", "[REDACTED:private_key]\nrest"},
      {"1→" + key_begin + "\n2→" + x(64) + "\n3→" + x(64), "1→[REDACTED:private_key]"},
  });
}

// Whatever is taken for a secret ends with its line, so that no mistake costs a page.
TEST(SanitizerTest, TextsThatSpeakOfSecretsStayWhole) {
  // Sixty harmless lines between an opening and a closing mark: a pattern that ran on to the
  // closing one would swallow them all.
  std::string steps;
  for (int i = 1; i <= 60; ++i) steps += fmt::format("{}. Look at the orders of day {}.\n", i, i);
  // 64 hex digits, as long as a SHA-256 digest. Behind "sha256=" it looks like an assigned key.
  const std::string checksum = "4f9e8d7c6b5a49382716f5e4d3c2b1a04f9e8d7c6b5a49382716f5e4d3c2b1a0";
  // The last text puts `type=str` on the line after "--token", where it must not pass for the
  // token's value. It is wrapped in std::string because the elements of a braced list need one
  // type; the others become strings through +.
  for (const std::string& text :
       {"<details>\nUse `curl -H 'Authorization: Bearer <token>' https://api.example.com/orders`.\n" + steps + "</details>",
        "<context>\ntool login <password>\n" + steps + "</context>",
        "The file begins with `" + key_begin + "`.\n" + steps + "The file ends with `" + key_end + "`.",
        "CHECKSUMS\n  puma (6.4.2) sha256=" + checksum + "\n  rails (7.1.2) sha256=" + checksum + "\n",
        std::string("parser.add_argument(\n    \"--token\",\n    type=str,\n    help=\"Yours\")")})
    EXPECT_EQ(Sanitizer().clean(text), text);
}

// What a conversation learned is kept under both its user and its session, not in the sanitizer:
// each call makes a new one.
TEST(SanitizerTest, ASecretIsKnownInItsWholeConversation) {
  // Neither value has a shape that gives it away, so `later`, which names neither, can be cleaned
  // only with what was learned before.
  const std::string password = "Sommer" + std::string("regen42"), key = "9f8bb4d2c7fac03f" + std::string("1795508826aa2516");
  const std::string later = "connecting as ana with " + password + " and " + key;
  // The conversation is not handed to the sanitizer; it only has to be alive during the call.
  // Hence it needs a name: an unnamed temporary would end before clean() runs.
  const auto clean_in = [](std::string_view who, std::string_view session, std::string_view text) {
    const Conversation conversation(who, session);
    return Sanitizer().clean(text);
  };
  // Has to come before the two calls below. It shows that the same text stays whole while nothing
  // is known.
  EXPECT_EQ(clean_in("ana", "s-1", later), later);
  // The result is dropped; the call is made for what the conversation learns. Here a word in prose
  // gives the password away, in the next call an assignment does.
  clean_in("ana", "s-1", "the login is ana, password " + password);
  clean_in("ana", "s-1", "API_KEY=" + key + " ./import.sh");
  // A new object with the same user and session knows the secrets, so they outlive the
  // conversation objects that learned them.
  EXPECT_TRUE(Conversation("ana", "s-1").knows_secrets());
  // Both come back as "password", although the second was learned from API_KEY: the kind under
  // which a secret was first found does not show here.
  EXPECT_EQ(clean_in("ana", "s-1", later), "connecting as ana with [REDACTED:password] and [REDACTED:password]");
  // Whoever tries out words elsewhere learns nothing.
  EXPECT_EQ(clean_in("ben", "s-1", later), later);
  EXPECT_EQ(clean_in("ana", "s-2", later), later);
  EXPECT_EQ(Sanitizer().clean(later), later);
  // The name of a user and a database stays one, whatever the password is.
  clean_in("ana", "s-1", "postgres://shop2027:shop2027@db/shop2027");
  // In the URL the same word is user, password and database. Had it been learned as a password,
  // each later mention of the database would be blanked.
  EXPECT_EQ(clean_in("ana", "s-1", "the database shop2027 is up"), "the database shop2027 is up");
}

// Values such as "x" or "pw" can be known only by the name, option or command beside them.
TEST(SanitizerTest, ANameTellsShortAndOddSecrets) {
  const std::string pw = "[REDACTED:password]", login = "[REDACTED:login]";
  // Where a value ends depends on what surrounds it. In JSON it runs to the closing quote, through
  // the comma and blank of "P@ss, w0rd!". In `Uid=sa;Pwd=x!;Db=a` the semicolon ends it, but in
  // `DB_PASS=a;b(c)&d e` semicolon and ampersand belong to it and the blank ends it. For `mysql
  // -px db` the value is the x glued to the option, and db stays.
  expect_cleaned({
      {"password=pw1 x", "password=" + pw + " x"},
      {"password: letmein\nname: x", "password: " + pw + "\nname: x"},
      {R"({"password":"P@ss, w0rd!","n":1})", R"({"password":")" + pw + R"(","n":1})"},
      {R"(log="{\"password\":\"a!\",\"n\":1}")", R"(log="{\"password\":\")" + pw + R"(\",\"n\":1}")"},
      {"environ['DB'] secret: ab-12", "environ['DB'] secret: " + pw},
      {"DB_PASS=a;b(c)&d e", "[REDACTED:env_secret] e"},
      {"Uid=sa;Pwd=x!;Db=a", "Uid=sa;Pwd=" + pw + ";Db=a"},
      {"?token=ab12cd34&x=1", "?token=[REDACTED:token]&x=1"},
      {"<dbPassword>x y</dbPassword>", "<dbPassword>" + pw + "</dbPassword>"},
      {"machine h\n login ana\n password x", "machine h\n login ana\n password " + pw},
      {"run --password pw -v", "run --password " + pw + " -v"},
      {R"(["--password", "pw"])", R"(["--password", ")" + pw + R"("])"},
      {"mysql -u root -px db", "mysql -u root -p" + pw + " db"},
      {"curl -su ana:p@w http://h", "curl -su " + login + " http://h"},
      {"ALTER USER a IDENTIFIED BY 'x'", "ALTER USER a IDENTIFIED BY '" + pw + "'"},
      {R"({"auth":"YTpi"})", R"({"auth":")" + login + R"("})"},
      {"Authorization: Basic YTpi", "Authorization: Basic " + login},
      {"The password for ana is hunter2.", "The password for ana is " + pw},
      {"**Password:** `ab12cd34`, **API key**: ab12cd34", "**Password:** `" + pw + "`, **API key**: [REDACTED:token]"},
      {"| `token` | ab12cd34 |", "| `token` | " + pw + " |"},
      {"define('DB_PASSWORD', 'x');", "define('DB_PASSWORD', '" + pw + "');"},
      {R"(<add key="Password" value="x"/>)", R"(<add key="Password" value=")" + pw + R"("/>)"},
      {"пароль: ab1, 密码：ab1", "пароль: " + pw + ", 密码：" + pw},
      {"- name: DB_PASSWORD\n  value: letmein", "- name: DB_PASSWORD\n  value: " + pw},
      {"ENV API_TOKEN letmein", "ENV API_TOKEN " + pw},
      {"echo letmein | sudo -S ls", "echo " + pw + " | sudo -S ls"},
      {"redis://:x@h/0", "[REDACTED:url_credentials]"},
      {"Cookie: a=b; c=d", "Cookie: [REDACTED:cookie]"},
      {"hf_" + x(30), "[REDACTED:huggingface_token]"},
      {"https://hooks.slack.com/services/" + x(30), "[REDACTED:webhook_url]"},
      {R"({"cmd":"psql --password=pw\nls"})", R"({"cmd":"psql --password=)" + pw + R"(\nls"})"},
  });
}

// clean_texts changes the value in place. "a b" goes because its member is called password, the
// key in the list because of its shape, since it has no name of its own. The single letter under
// "token" stays.
TEST(SanitizerTest, MembersAreCleanedByTheirNames) {
  json::Value value = {{"password", "a b"}, {"title", "pass the salt"}, {"list", {{{"token", "x"}}, api_key}}};
  Sanitizer().clean_texts(value);
  EXPECT_EQ(json::write(value), R"({"password":"[REDACTED:secret]","title":"pass the salt",)"
                                R"("list":[{"token":"x"},"[REDACTED:api_key]"]})");
}

TEST(SanitizerTest, CodeAndProseMaySpeakOfSecrets) {
  for (const char* text :
       {"password: string;", "password?: string", "def login(user: str, password: str) -> Token:",
        "token = getToken()", "accessToken: getAccessToken,", "auth_token = get_auth_token()",
        "password=args.password, x", "connect(user=user, password=pw)", "url.password = old->password();",
        "password = os.environ['DB_PASSWORD']", "DB_PASSWORD=$DB_PASSWORD", "API_KEY=${KEY:-}",
        "primary_key = user_id", "public_key: X25519PublicKey", "max_tokens: 4096, pass: 12, bypass=true",
        "commit 3f2a9c1d5e6b7a8c9d0e1f2a3b4c5d6e7f8a9b0c", "Use --password to set it, or --token FILE.",
        R"("password": "Enter your password")", "<password>${db.password}</password>", "password: required",
        "| password | string |", "{{ password | b64encode }}", "password: `string`",
        "The password is in the vault.", "the password is sha256 hashed",
        "docker run -u 1000:1000 x", "http://localhost:80/@vite/client",
        "ssh://git@host/acme/api.git", "PWD=/home/ana"})
    EXPECT_EQ(Sanitizer().clean(text), text);
}

TEST(SanitizerTest, NoHalfOfASecretIsLeftWhereLookingEnds) {
  const auto beginning = [](const std::string& text) { return Sanitizer().clean_beginning(text, 100); };
  const std::string far(100'000, '.');
  // The key stands 100,000 bytes behind the start. The result is shorter than the dots alone, so
  // the far end was dropped and not passed on unsearched.
  EXPECT_LT(beginning(far + api_key).size(), far.size());
  // The marker has 18 characters, with "a " in front 20.
  EXPECT_EQ(beginning("a " + api_key + far).substr(0, 20), "a [REDACTED:api_key]");
  std::string keys;
  // Each line is one key of 123 characters and a line break, 248,000 bytes in all. Wherever
  // looking ends, it almost surely ends within a key, and three x in a row would betray the half
  // that was left.
  for (int i = 0; i < 2000; ++i) keys += api_key + x(100) + "\n";
  EXPECT_THAT(beginning(keys), Not(HasSubstr("xxx")));
}

TEST(SanitizerTest, OrdinaryTextStays) {
  // "task-" contains "sk-" and twenty characters, the shape of an API key, but the letters in
  // front make it part of a word. Tab and line ends are control characters that must stay, and the
  // \n in C:\new is no line break.
  const std::string text =
      "task-" + x(20) + ", token count = 5, http://localhost:80/a\tC:\\new\r\n";
  expect_cleaned({{"", ""}, {text, text}});
}

// In the row with "column" the key stands right behind a letter once the escape sequence is gone,
// just as in "task-", yet it must be found: the place of the sequence still counts as a border. An
// escape spelled out in JSON goes when it is inside the secret and stays when it is in front of
// it.
TEST(SanitizerTest, NothingInvisibleHidesASecret) {
  const std::string half = x(10);
  expect_cleaned({
      {"sk-" + half + "\u200B" + half, "[REDACTED:api_key]"},
      {"sk-" + half + "\x1b[1;31m" + half + "\x1b[0m.", "[REDACTED:api_key]."},
      {"sk-" + half + "\xFF" + half, "[REDACTED:api_key]"},
      {"column\x1b[20G" + api_key, "column[REDACTED:api_key]"},
      {"API_TOKEN\u00A0= x", "[REDACTED:env_secret]"},
      {R"({"a":"\u0073k-)" + half + R"(\u200b)" + half + "\"}", R"({"a":"[REDACTED:api_key]"})"},
      {R"({"a":"\u001b[32m)" + api_key + "\"}", R"({"a":"\u001b[32m[REDACTED:api_key]"})"},
  });
}

// Each level wraps the uncleaned text of the level before, so escapes pile up: a line break has 1,
// 2, 4 and at level six 32 backslashes before its n, a quote has 63.
TEST(SanitizerTest, JsonInsideJsonIsSearchedAndStaysJson) {
  std::string text = "\x1b[1m" + api_key + "\x1b[0m\nDB_PASSWORD=\"" + x(9) + "\"\n" + key_begin +
                     "\n" + x(64) + "\n" + x(64);
  for (int level = 1; level <= 6; ++level) {
    text = json::write(json::Object{{"text", text}});
    const std::string cleaned = Sanitizer().clean(text);
    // Five is less than the nine x of the password, the shortest secret in the text.
    EXPECT_THAT(cleaned, Not(HasSubstr(x(5))));
    // Parsing fails if a marker took a closing quote with it or left half an escape behind.
    EXPECT_NO_THROW(json::parse(cleaned)) << cleaned;
  }
}

// Most agents write JSON without blanks.
TEST(SanitizerTest, NoMemberIsLostBehindASecret) {
  // Only the closing quote ends these values; a pattern that ran to the next blank would take
  // "n":1 along. The third row reads like one URL with user a, password `80","mail":"ana` and host
  // acme.dev, unless the search stops at the quote.
  expect_cleaned({
      {R"({"a":"x/y","path":"/home/ana/.ssh/id_rsa","n":1})", R"({"a":"x/y","path":"[REDACTED:credential_path]","n":1})"},
      {R"({"url":"postgres://ana:)" + x(5) + R"(@db/x","n":1})", R"({"url":"[REDACTED:url_credentials]","n":1})"},
      {R"({"url":"http://a:80","mail":"ana@acme.dev"})", R"({"url":"http://a:80","mail":"ana@acme.dev"})"},
      {R"({"a":"A senha \u00e9 obrigat\u00f3ria."})", R"({"a":"A senha \u00e9 obrigat\u00f3ria."})"},
  });
}

TEST(SanitizerTest, InJsonAValueEndsWithItsLine) {
  // Within JSON, \n is a line break, so the next command or comment stays. A bare word behind the
  // break, here def, goes along with the value. Outside JSON the same two characters are part of
  // the value, which then runs to the blank before OTHER.
  expect_cleaned({
      {R"({"cmd":"export API_TOKEN=abc\nexport OTHER=1"})",
       R"({"cmd":"export [REDACTED:env_secret]\nexport OTHER=1"})"},
      {R"({"cmd":"API_TOKEN=abc\n# note"})", R"({"cmd":"[REDACTED:env_secret]\n# note"})"},
      {R"({"cmd":"API_TOKEN=abc\ndef"})", R"({"cmd":"[REDACTED:env_secret]"})"},
      // Elsewhere a backslash may belong to the secret.
      {R"(API_TOKEN=abc\nexport OTHER=1)", "[REDACTED:env_secret] OTHER=1"},
  });
}

TEST(SanitizerTest, ControlCharactersAreRemoved) {
  // A flag emoji made of a black flag, two invisible tag letters and the tag that closes them.
  // Removing the tags would turn it into another picture; a tag behind the closing one belongs to
  // nothing and goes.
  const std::string flag = "\U0001F3F4\U000E0067\U000E0062\U000E007F";
  // The byte order mark stays only at the very start, and the joiner U+200D stays because emoji
  // are built with it. The window title goes with its text, not just its escape characters.
  expect_cleaned({
      {"\x1b[31mred \x1b[0m\x1b]0;title\x07\x1b(Bplain\a", "red plain"},
      {"\uFEFFa\uFEFFb\u202Ec\u200Dd", "\uFEFFabc\u200Dd"},
      {flag + "\U000E0067", flag},
  });
}

TEST(SanitizerTest, PeopleAddPatternsAndExceptions) {
  // The pattern names a group, but the whole match is replaced, PROJ- included. "BEGIN" occurs in
  // the private key and still does not save it.
  const Sanitizer sanitizer({"PROJ-(?P<secret>[0-9a-f]{8})"}, {" ", "PUBLIC_KEY", "BEGIN"});
  expect_cleaned(
      {
          {"PROJ-00000000 " + api_key, "[REDACTED:custom] [REDACTED:api_key]"},
          {"PUBLIC_KEY=abc MY_KEY=abc", "PUBLIC_KEY=abc [REDACTED:env_secret]"},
          {key_begin + "\nanything\n" + key_end, "[REDACTED:private_key]"},
      },
      sanitizer);
  // The exception is caught by hand to check its text: of two patterns it has to name the one that
  // does not compile. EXPECT_STREQ compares the characters, where EXPECT_EQ would compare
  // pointers.
  try {
    Sanitizer({"fine", "PROJ-("}, {});
    FAIL();
  } catch (const PatternError& error) {
    EXPECT_STREQ(error.what(), "invalid pattern `PROJ-(`: missing ): PROJ-(");
  }
}

TEST(SanitizeTest, PlaceholdersAreNoSecrets) {
  // Case and blanks around the text do not count.
  for (const char* secret : {" CHANGEME ", "replace-me", "your_token_123", "MY_API_KEY_REPLACE_ME",
                             "token_here", "paste-secret-here", "insert_your_key"})
    EXPECT_TRUE(is_placeholder_secret(secret)) << secret;
  // Near misses: a word too many behind "change_me", and "here" without a token or key before it.
  // A run of x counts as a secret, too.
  for (const char* secret : {"", "change_me_now", "it_is_here", "xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx"})
    EXPECT_FALSE(is_placeholder_secret(secret)) << secret;
}

TEST(SanitizeTest, AConfigurationIsShownWithoutItsSecrets) {
  // Everything to the end of the line goes, closing quotes and braces included, so the result is
  // for reading and no longer parses. In a URL the user part runs to the last @ before the host,
  // as `ana:a@c` shows. `token_count` and `bearer_token_env_var` contain "token" but hold a number
  // and a variable's name, and stay.
  const std::vector<Case> cases = {
      {"token = \"abc\"\nport = 1", "token = [REDACTED]\nport = 1"},
      {"Authorization = \"Bearer abc\"", "Authorization = [REDACTED]"},
      {"headers: Bearer abc", "headers: Bearer [REDACTED]"},
      {"the bearer token file", "the bearer token file"},
      {"ORVANE_AUTH_TOKEN=abc", "ORVANE_AUTH_TOKEN=[REDACTED]"},
      {"set ORVANE_AUTH_TOKEN=<token> first", "set ORVANE_AUTH_TOKEN=<token> first"},
      {R"("auth_token": "abc",)", R"("auth_token": "[REDACTED])"},
      {R"({\"apiKey\": \"abc\"})", R"({\"apiKey\": \"[REDACTED])"},
      {"token: abc", "token: [REDACTED]"},
      {"run --auth-token abc", "run --auth-token [REDACTED]"},
      {"[\"--auth-token\",\n \"abc\"]", "[\"--auth-token\",\n \"[REDACTED]"},
      {"url = \"http://ana:a@c@host/x\"", "url = \"http://[REDACTED]@host/x\""},
      {"token_count = 5\nbearer_token_env_var = \"X\"",
       "token_count = 5\nbearer_token_env_var = \"X\""},
  };
  for (const Case& c : cases) EXPECT_EQ(redact_config_echo(c.text), c.cleaned);
}

}  // namespace
}  // namespace orvane
