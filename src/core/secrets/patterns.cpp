/*
 * Builds the three tables that tell a secret by its form, by the name of a setting, or by the
 * words around a value. Each function first puts together pieces of RE2 expressions, then fills a
 * static array whose rows pair a label with an expression or a finder, some with a judge and a
 * cheaper sign. The tables lean on each other: settings know the placeholders that an earlier step
 * left, and values are narrower, as they mark just the value. Nothing is searched here; a row's
 * expression is compiled when somebody asks for it.
 */
#include "core/secrets/patterns.h"

#include <fmt/format.h>

#include "core/secrets/asked_for.h"
#include "core/secrets/codes.h"
#include "core/secrets/columns.h"
#include "core/secrets/commands.h"
#include "core/secrets/judges.h"
#include "core/secrets/key_lines.h"
#include "core/secrets/named_values.h"
#include "core/secrets/random_words.h"
#include "core/secrets/score.h"
#include "core/secrets/token_forms.h"

namespace orvane::secrets {

// RE2 can look neither ahead nor behind, so what must stand around a token is matched along with
// it. Rows that need such a neighbour put the token in a group, and just that group counts as the
// secret. Rows without a group give the whole match.
std::span<const SecretPattern> token_patterns() {
  // The words before PRIVATE may be missing, so "BEGIN PRIVATE KEY" and "BEGIN RSA PRIVATE KEY"
  // both fit, and so does the "KEY BLOCK" of PGP. Certificates and public keys do not.
  const std::string key_begin = "-----BEGIN [A-Z0-9 ]*PRIVATE KEY(?: BLOCK)?-----";
  // A key may have lost its end when a text was cut. Agents show files with numbered lines.
  const std::string next_line = R"((?:\r?\n|(?:\\r)?\\n)[ \t]*(?:[0-9]+[:|→\t][ \t]*)?)";
  // The whole header is optional, so a blank line between headers and key passes as well. It stops
  // at a backslash, because in JSON the line may end in a written "\n" and the next line must
  // still be seen.
  const std::string header = R"((?:(?:Proc-Type|DEK-Info|Version|Comment|Hash):[^\r\n\\]*)?)";
  // Header lines are taken as sparingly as possible, then at least one line of 16 or more base64
  // characters has to follow. A line of any other kind ends the search, so a mark that is merely
  // mentioned in prose is not a key.
  const std::string key_lines =
      "(?:" + next_line + header + ")*?(?:" + next_line + R"([A-Za-z0-9+/=]{16,}[ \t]*)+)";
  // What may follow the last line of a key that was cut: the end of the line, a quote, a backslash
  // or an ellipsis. It stands outside the group and stays in the text. Without it, a long word
  // that begins a sentence below the mark would count as a line of the key.
  const std::string line_end = R"((?:\r?(?m:$)|["'\\…]|\.\.\.))";
  // Keeps "task-..." from being read as a key that begins with "sk-". In an address the character
  // before may be the end of a code: in "%3Dsk-..." the D is a letter, so the code as a whole is
  // allowed for.
  const std::string no_letter = "(?:^|[^A-Za-z]|%[0-9A-Fa-f]{2})";
  // Stricter than no_letter, for prefixes so short that they turn up by chance: after "4" or "+"
  // the "1//" is taken for a part of longer data, after "=" or a blank for the start of a token.
  const std::string no_base64 = "(?:^|[^A-Za-z0-9+/]|%[0-9A-Fa-f]{2})";

  static const SecretPattern patterns[] = {
      {"private_key", find_keys_between_marks, key_begin},
      {"private_key", "(" + key_begin + key_lines + ")" + line_end},
      // PuTTY's files have a form of their own.
      {"private_key", "Private-Lines:[ \\t]*[0-9]+((?:" + next_line + "[A-Za-z0-9+/=]{16,})+)"},
      {"password_hash", R"(\$(?:apr1|[156y]|2[aby]|argon2id?)\$[A-Za-z0-9./$,=+]{20,})"},
      {"password_hash", R"(\{S?SHA[0-9]*\}[A-Za-z0-9+/=]{20,})"},
      {"bearer_token", R"((?i)bearer[ \t]+[A-Za-z0-9._+/=-]{16,})"},
      {"api_key", no_letter + "(sk-[A-Za-z0-9_-]{16,})"},
      {"stripe_key", no_letter + "([sr]k_live_[A-Za-z0-9_-]{16,})"},
      {"github_token", "gh[pousr]_[A-Za-z0-9]{20,}"},
      {"github_token", "github_pat_[A-Za-z0-9_]{20,}"},
      {"gitlab_token",
       "gl(?:pat|oas|dt|rtr?|cbt|ptt|ft|imt|agent|wt|soat|ffct)-"
       R"([0-9A-Za-z_-]{20,}(?:\.[0-9A-Za-z_-]+)*)"},
      {"npm_token", "npm_[A-Za-z0-9]{36,}"},
      {"pypi_token", "pypi-AgE[A-Za-z0-9_-]{50,}"},
      {"orvane_key", no_letter + "((?:ork|ors|orv|ovj|ovk|ovs)_[A-Za-z0-9_-]{40,})"},
      {"aws_key", R"((?:\b|%[0-9A-Fa-f]{2})((?:AKIA|ASIA)[0-9A-Z]{16})\b)"},
      {"google_api_key", "AIza[A-Za-z0-9_-]{30,}"},
      {"google_api_key", R"(AQ\.Ab8[A-Za-z0-9_-]{30,})"},
      // Pictures in base64 are full of such letters.
      {"google_oauth", no_base64 + "(1//[0-9A-Za-z_-]{20,})"},
      {"meta_token", no_base64 + "(EAA[A-Za-z0-9]{20,})"},
      {"telegram_token", R"((?:\b|bot)([0-9]{6,10}:(?:AA[A-Za-z0-9_-]{30,}|[A-Za-z0-9_-]{34,35}))(?:\b|$))"},
      {"ghl_token", "pit-[0-9A-Fa-f]{8}(?:-[0-9A-Fa-f]{4}){3}-[0-9A-Fa-f]{12}"},
      {"slack_token", "xox[abprs]-[A-Za-z0-9-]{10,}"},
      {"slack_token", "xapp-[A-Za-z0-9-]{10,}"},
      {"huggingface_token", R"(\bhf_[A-Za-z0-9]{20,})"},
      {"vault_token", R"(\bhv[sbr]\.[A-Za-z0-9_-]{20,})"},
      {"sendgrid_key", R"(\bSG\.[A-Za-z0-9_-]{16,}\.[A-Za-z0-9_-]{16,})"},
      {"digitalocean_token", R"(\bdo[opr]_v1_[0-9a-f]{32,})"},
      {"shopify_token", R"(\bshp(?:at|ca|pa|ss)_[0-9a-fA-F]{32,})"},
      {"webhook_url", R"(https://hooks\.slack\.com/(?:services|workflows|triggers)/[A-Za-z0-9/_-]{16,})"},
      {"webhook_url", R"(https://(?:[a-z]+\.)?discord(?:app)?\.com/api/(?:v[0-9]+/)?)"
                      R"(webhooks/[0-9]+/[A-Za-z0-9_-]{16,})"},
      {"webhook_url", R"(https://[a-z0-9.-]+\.webhook\.office\.com/[^\s"'\\]+)"},
      {"vendor_token", forms_of_tokens()},
      {"jwt", R"(eyJ[A-Za-z0-9_-]{16,}\.(?:eyJ[A-Za-z0-9_-]{8,}|[A-Za-z0-9_-]{16,})\.[A-Za-z0-9_-]{16,})"},
      // Not behind "data:application/json;base64,": what an address holds as a whole.
      {"base64_json_token", "(?:^|[^A-Za-z0-9+,]|[^4],|%[0-9A-Fa-f]{2})(eyJ[A-Za-z0-9_+/-]{40,}={0,2})"},
      {"url_credentials", R"([a-zA-Z][a-zA-Z0-9+.-]*://[^:/\s"]*:[^@\s"]+@[^\s"'`\\]+)", has_login},
  };
  // The span stays valid for as long as the program runs, as the array is static. All callers
  // share its rows and with them the compiled expressions, which call_once guards when several
  // threads ask at the same time.
  return patterns;
}

// Nearly all rows here have no group, so the name goes together with its value: "DB_PASSWORD=..."
// is replaced as a whole. To keep the name readable, a row belongs in value_patterns.
std::span<const SecretPattern> setting_patterns() {
  // Any number of backslashes may precede the double quote, since JSON is often quoted within
  // JSON: password\": \"...
  const std::string quote = R"((?:\\*"|')?)";
  // The first quote closes the name, the second opens the value. Just blanks and tabs may stand
  // around the sign, so a name with nothing behind it does not take the next line for its value.
  const std::string equals = quote + R"([ \t]*[=:][ \t]*)" + quote;
  // A value of which an earlier step may have replaced a part. A placeholder alone is none.
  const auto value_of_length = [](int least) {
    // Three cases: characters then a placeholder, a placeholder then characters, or at least
    // `least` plain characters; the tripled braces become "{8,}" for 8. So "abc[REDACTED:jwt]"
    // fits although "abc" is short, while "[REDACTED:jwt]" alone does not and is not replaced
    // twice. The placeholder is matched with its exact case because the expressions around it
    // ignore case.
    return fmt::format("(?:{0}+{1}(?:{0}|{1})*|{1}+{0}(?:{0}|{1})*|{0}{{{2},}})",
                       "[A-Za-z0-9._~+/=-]", R"((?-i:\[REDACTED:[a-z_]+\]))", least);
  };
  // The telling word has to end the name, because the sign follows at once: "Proxy-Authorization:"
  // fits, "password_hint:" does not. The (?i) holds for all that is appended behind it, too.
  const std::string credential =
      R"((?i)\b[A-Za-z0-9_-]*(?:authentication|authorization|credentials?|password|passwd|apikey)"
      "|accountkey|authtoken|[a-z0-9]*(?:api|auth|access|secret|security|private|session|refresh"
      "|client|consumer|subscription|app|bearer)-?(?:key|token))";
  // Without this, "Authorization: Basic dXNl..." would be missed: a value holds no blanks, and
  // "Basic" has 5 characters where 8 are needed.
  const std::string scheme = R"((?:(?:basic|bearer|digest|token|apikey)\s+)?"?)";

  // No word boundary is asked for, so these are found inside longer names as well; of
  // "MY_GITHUB_TOKEN" the match may begin at "GITHUB". The open end of the AWS name takes in
  // "_ID".
  const std::string vendor_variable =
      "(?i)(?:ANTHROPIC_API_KEY|OPENAI_API_KEY|OPENROUTER_API_KEY|VOYAGE_API_KEY|MISTRAL_API_KEY"
      "|GROQ_API_KEY|HF_TOKEN|HUGGINGFACE_TOKEN|AWS_(?:SECRET_)?ACCESS_KEY[A-Z_]*|GITHUB_TOKEN"
      "|GH_TOKEN|GITLAB_TOKEN|GOOGLE_API_KEY|GEMINI_API_KEY|OLLAMA_API_KEY)";
  // Asks for something before the last word: "DB_PASSWORD" fits, a bare "PASSWORD" or "MONKEY"
  // does not. Case counts unless a row puts (?i) in front, which keeps "by_pass" out of the row
  // for PASS.
  const std::string variable = R"(\b[A-Z][A-Z0-9_]*_)";
  // A quoted value may hold blanks and runs up to its closing quote, which is left in the text; a
  // bare one ends at a blank. A bare value cannot begin with "{" or "[", so neither an object, a
  // list nor a placeholder of an earlier step is taken for one.
  const std::string is_set =
      quote + R"([ \t]*(?:=>|[=:])[ \t]*(?:\\*"(?:[^"\\\r\n]|\\.)+(?:"[^\s"\\,;}\]]+)*|'[^'\r\n]+|[^\s"{\[](?:[^\s"]|"[^\s",:}\]])*))";

  // Takes the drive and all folders above, so that a user's name in "/home/ana/.ssh" goes with the
  // path. Of "~/.ssh" the match begins at the slash.
  const std::string folders = R"((?i)(?:[A-Za-z]:)?(?:[\\/][^\\/\s"'`]+)*[\\/])";
  // Optional, as the folder alone is enough. Subfolders are included, up to a blank or a quote.
  const std::string below = R"((?:[\\/][^\s"'`]+)?)";

  // A bare "token" is a common word, so it needs 32 characters where the names above need 8. That
  // row also matches the character in front, and therefore has the one group in this table. Each
  // row sees what those above have replaced, so moving one changes what the others find.
  static const SecretPattern patterns[] = {
      {"auth_header", credential + equals + scheme + value_of_length(8), tells_setting},
      {"auth_header", "(?i)(?:^|[^A-Za-z0-9_-])(token" + equals + value_of_length(32) + ")", tells_setting},
      {"env_secret", vendor_variable + is_set, tells_setting},
      {"env_secret",
       "(?i)" + variable + "(?:KEY|TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIALS?)" + is_set, tells_setting},
      {"env_secret", variable + "(?:PASS|PWD|PW)" + is_set, tells_setting},
      {"env_secret", variable + "(?:KEY_ID|PASSPHRASE|SIGNING_KEY|PEPPER|SALT)" + is_set, tells_setting},
      {"env_secret", R"((?i)\bsecret_key_base)" + is_set, tells_setting},
      {"credential_path", folders + R"(\.ssh)" + below},
      {"credential_path", folders + R"(\.aws)" + below},
      {"credential_path", folders + R"(\.kube)" + below},
      {"credential_path", folders + R"(\.config[\\/]gcloud)" + below},
      {"credential_path", folders + R"(\.gnupg)" + below},
  };
  return patterns;
}

// The first group that takes part is the secret, so the shared pieces in front of a value must use
// (?:...) throughout. A plain group added to one of them would be replaced in place of the value.
std::span<const SecretPattern> value_patterns() {
  // In quotes, within a text that is itself quoted, or up to the next blank.
  const std::string in_quotes =
      R"((?:\\+"([^"\\\r\n]+)|\\+'([^'\\\r\n]+)|"((?:[^"\\\r\n]|\\.)+)|'((?:[^'\\\r\n]|\\.)+)))";
  // Cuts the closing parenthesis off in_quotes, adds a bare word as one more choice and closes it
  // again, so in_quotes has to end with that parenthesis. A bare word may go on behind an opening
  // bracket: "ab(cd)" gives "ab(cd", and "call()" gives "call".
  const std::string told = in_quotes.substr(0, in_quotes.size() - 1) +
      R"(|([^\s"'`\\(){}\[\],;<>&|]+(?:[({\[|<>][^\s"'`\\(){}\[\],;<>&|]+)*)))";
  // The optional quote and bracket end the name, as in ["value"] => or value\": before the sign.
  const std::string is = R"((?:\\*["'])?\]?[ \t]*(?:=>|:=|[=:]|：)[ \t]*)";
  // For a cell of a table, which has to hold nothing else: "db_password" fits between its bars,
  // "Password policy" does not.
  const std::string shown = "(?i)(?:[a-z0-9]+_)*(?:password|passphrase|secret|token|api[ _-]?key|senha|passwort)";
  // The character in front is checked by hand since RE2's \b knows ASCII alone and would find no
  // boundary between a blank and "пароль". The slash is ruled out so that "/password" in a path or
  // an address is not taken for speech.
  const std::string spoken =
      R"((?i)(?:^|[^a-z/])(?:password|passphrase|passcode|passwort|kennwort|wachtwoord|api[ _-]?key|senha|contraseña|clave|api-schlüssel|chave de api)"
      R"(|(?:client|shared|app|encryption|master)[ _-](?:secret|key)|mot de passe|mdp|hasło|пароль|密码|密碼|パスワード|pw|pwd))";
  // In "password for the staging db is ..." this takes "for" and three words, as few as will do,
  // so that the verb is left for leads_to_value. Words with ":" or "=" are refused, as a value may
  // begin there.
  const std::string belongs_to =
      R"((?:(?:[ \t]+(?:is|was)[ \t]+(?:generated|created))?[ \t]+(?:for|on|of|do|da|de|del|für|auf|pour|para|von|от))"
      R"((?:[ \t]+[^\s:=]+){1,3}?)?)";
  // A verb needs a blank behind it, so "issued" is not "is"; "is now: " fits. Dashes need blanks
  // on both sides, or each compound word would lead to a value. A plain colon has a row of its own
  // below.
  const std::string leads_to_value =
      R"([ \t]*(?:(?:[ \t]|['’])(?:is|was|(?:should|must|will) be|é|è|s|ist|war|lautet|es|est)(?:[ \t]+(?:now|jetzt|agora|ahora))?[ \t]*:?[ \t]|,[ \t]it(?:['’]s|[ \t]is)[ \t]|是|は|->|=>|→|[ \t][-–—][ \t]))";
  // A bare list of choices: wrap it in (?:...) or its bars split the whole expression. These words
  // announce a name and a password, so in "creds for staging: ana / ..." the row skips "ana" and
  // takes what follows.
  const std::string logins = "credentials|creds|user ?/ ?pass(?:word)?|zugangsdaten|anmeldedaten|credenciais|credenciales|identifiants";
  // Covers "--db-password" and also "-storepass" and "-keypass". A letter, digit or hyphen in
  // front is refused, so "reset-password" is no option.
  const std::string option = R"((?:^|[^a-zA-Z0-9-])--?(?:[a-z0-9]+-|store|key)*)";
  // Two lists, since their rows carry different labels. The rows ask for a blank, or a quote and a
  // comma, right behind the option; this is what keeps "--password-file" out.
  const std::string option_for_password = option + "(?:password|passwd|passphrase|pass|secret|secret-string)",
                    option_for_token = option + "(?:token|(?:api|access|secret|private|auth)-?key)";
  // In a list of arguments. What follows a comma without quotes is code: add_argument("--token", type=str)
  const std::string next_in_list = R"(\\*["'],\s*)";
  // For a pair like auth=("ana", "...") the first argument is passed over, and the match stops
  // before the second, whose quotes are then read by `told`.
  const std::string call_with_password =
      R"((?:[ \t]-pass(?:in|out)?[ \t]+pass:|\b[sS]etPassword\(\\*["'])"
      // new BasicAuth("ana", "...")
      R"(|[aA]uth[ \t]*=?[ \t]*\([ \t]*\\*["'][^"'\\\r\n]*\\*["'],[ \t]*))";
  // The rows that use this have no (?i): capitals are what sets a variable apart from a word like
  // "token" in a sentence. The telling word must come last.
  const std::string secret_variable = "[A-Z0-9_]*(?:PASSWORD|PASS|TOKEN|SECRET|API_KEY|ACCESS_KEY|PRIVATE_KEY)";
  // Passes over up to three members between the name and the value, such as "ref" in the example
  // below. They may be strings or plain words but not objects, so the search does not wander into
  // a nested one.
  const std::string value_of_object =
      R"((?:\\*"[a-z_]+\\*"[ \t]*:[ \t]*(?:\\*"[^"\\\r\n]*\\*"|[a-z0-9]+),\s*){0,3})"
      R"(\\*"(?:value|text)\\*"[ \t]*:[ \t]*\\*"([^"\\\r\n]+))";
  const std::string field = "(?i:password|passcode|passwort|senha)";
  // The row below limits what may follow: "Password field" counts, "Password hint" does not.
  const std::string secret_member = "(?i:password|passwd|secret|token|api_?key)";

  // What stands before the value is enough to tell whether a text is worth a look.
  const auto with_value = [&](std::string_view label, const std::string& before, SecretPattern::Judge judge,
                              const std::string& sign = "") {
    // SecretPattern holds a once_flag and can be neither copied nor moved. Returned like this, it
    // is built right in its place in the array; giving it a name first would not compile.
    return SecretPattern(label, before + told, judge, sign.empty() ? before : sign);
  };

  // Where capitals matter, (?i:...) covers just the words in front: a key for one-time codes is 4
  // to 16 blocks of four from A-Z and 2-7, and ignoring case there would let ordinary words pass.
  // Repeats count what follows the first, or precedes the last: {11,23} in the row for seed
  // phrases means 12 to 24 words. A row with a sign but no judge passes nullptr to reach that
  // argument, and a sign narrower than its expression would hide matches.
  static const SecretPattern patterns[] = {
      {"password", find_named_values},
      {"password", find_random_words},
      {"password", find_passwords_of_commands},
      {"password", find_columns_of_passwords, columns_of_passwords()},
      {"password", find_inserted_passwords, inserts_of_passwords()},
      {"password", find_answers, commands_for_secrets()},
      {"password", find_lists_of_codes, lists_of_codes()},
      {"private_key", find_lines_of_keys},
      {"secret", find_values_of_kubernetes, R"(\bkind\\*"?:[ \t]*\\*"?Secret)"},
      // "The password for the database is ...", "Password -> ...", "the password was changed to ...", "password (...)"
      with_value("password", spoken + "(?:" + belongs_to + leads_to_value + R"([ \t]*|(?:[ \t]+[a-z]+){0,2}[ \t]+)"
                   R"((?:changed|set|reset|updated)[ \t]+to[ \t]+|[ \t]+\())", is_spoken),
      {"password", spoken + belongs_to + R"([ \t]*(?::|：)[ \t]*([^\s"'`\\(){}\[\],;<>&|]+))", is_spoken},
      with_value("password", spoken + "[ \\t]+`?", follows_name),
      with_value("password", R"((?i)\b(?:)" + logins + R"()[^\r\n:.]{0,30}:[ \t]+[\w.@-]+[ \t/]+)", is_spoken,
       "(?i)(?:" + logins + R"()[\w \t]*:[ \t])"),
      {"password", R"((?i:\bpassphrase)(?:[ \t]+is|[ \t]*[:=])[ \t]*["']?([a-z]{3,10}(?: [a-z]{3,10}){3,9})(?:["'.!\\\r\n]|$))", is_phrase_of_words, R"((?i:passphrase)(?:[ \t]+is|[ \t]*[:=])[ \t]*["']?[a-z]{3})"},
      {"password", R"(@[\w-]+(?:\.[\w-]+)+(?:[ \t]*[:/][ \t]*|[ \t]+with[ \t]+)([^\s"'`\\(){}\[\],;<>&|/:]{6,}))", is_login_word},
      {"password", R"(\b(?:[aA]dmin(?:istrator)?(?:[ \t]+/[ \t]+|:)|root[ \t]+/[ \t]+)([^\s"'`\\(){}\[\],;<>&|/:]{6,}))", is_login_word},
      {"password", R"((?:\b(?:PIN|OTP)|(?i:\b(?:my|your|mein|meine|dein|ihr|meu|seu|sua|mi|tu) (?:pin|otp|code|código)|\bpasscode|otp["'])"
                   R"(|\b(?:verification|security|access|alarm|door|login|confirmation|one-time|2fa|mfa)[ _-](?:code|pin))"
                   R"(|(?:bestätigungs|sicherheits|zugangs)code|código de (?:verificação|verificación|segurança|seguridad|acesso|acceso))))"
                   R"((?:["']?[ \t]*[:=]|[ \t]+(?:code|number|is|was|ist|lautet|é|es|est)[ \t])+[ \t]*["']?(?:G-)?([0-9]{4,8}|[0-9]{3}[ -][0-9]{3})\b)", counts_nothing},
      // Keys for the programs that show such codes.
      {"password", R"((?i:\b(?:totp|2fa|mfa|authenticator|setup key)\b)[^\r\n]{0,40}?[^\w%-]([A-Z2-7]{4}(?:[ -]?[A-Z2-7]{4}){3,15})\b)", has_digits,
       R"((?i:\b(?:totp|2fa|mfa|authenticator|setup key)\b)[^\r\n]*[A-Z2-7]{4}[ -]?[A-Z2-7]{4})"},
      {"password", R"((?i)\b(?:recovery|backup|license|product)[ _-]?(?:key|code)s?[^\w\r\n]{1,6}(?:is[ \t:]+)?)"
                   R"(((?:[a-z0-9]{4,10}[-, \t]+){2,}[a-z0-9]{4,10})\b)", has_digits},
      {"password", R"((?i)\b(?:(?:seed|recovery|secret)[ _-]?(?:phrase|words)|mnemonic)[^\w\r\n]{1,6}(?:is[ \t:]+)?["']?)"
                   R"(((?:[a-z0-9]{3,9}[ ,]+){11,23}[a-z0-9]{3,9})\b)"},
      // As Kubernetes and others list variables.
      with_value("password", R"([nN]ame\\*["']?[ \t]*[:=][ \t]*\\*["']?)" + secret_variable +
                   R"(\\*["']?,?\s*\\*["']?[vV]alue)" + is, tells_option),
      with_value("password", R"(\b(?:ENV|ARG|setx|setenv|set -[a-zA-Z]+)[ \t]+)" + secret_variable + "[ \\t]+",
       tells_option),
      {"password", R"(\b(?:echo|printf|yes)(?:[ \t]+-[a-zA-Z]+)*[ \t]+\\*["']?([^\s|"']+)\\*["']?[ \t]*\|[ \t]*)"
                   R"((?:(?:sudo[ \t]+)?(?:su|kinit|chpasswd|passwd|smbpasswd|cryptsetup)\b|sudo[^|\r\n]*[ \t]-S)"
                   R"(|[^|\r\n]*(?:--password-stdin|[ \t]secrets?[ \t]|[ \t]env[ \t]add[ \t])))", tells_option},
      {"password", R"(\b(?:sudo|su|secret|passwd|chpasswd|smbpasswd|cryptsetup|kinit|vncpasswd)\b[^|<\r\n]*<<<[ \t]*\\*["']?([^\s"'\\]+))",
       tells_option},
      {"password", R"(\b(?:chpasswd|passwd)\b[^|<\r\n]*<<-?[ \t]*["']?\w+["']?[ \t]*\r?\n([^\s]+))", tells_option},
      {"password", R"((?:> AUTH[ \t]+|::add-mask::)([^\s"\\]+))", is_spoken},
      // jwt.sign(payload, "..."), createHmac("sha256", "...")
      {"password", R"re((?:\bjwt\.\w+|[hH]mac\w*)\((?:[^()"',\r\n]+|["'][^"'\r\n]*["']),[ \t]*b?["']([^"'\r\n]+))re", follows_name},
      {"password", R"(--from-literal[ =]\\*["']?[\w.-]+=\\*["']?([^\s"'\\]+))", tells_option},
      {"password", R"((?i)(?:password|passwd|pwd|secret|token)(?:_confirmation)?%5D=([^&\s"'\\]+))", tells_option},
      {"password", R"((?:Unseal|Recovery) Key [0-9]+:[ \t]*(\S+))"},
      {"url_credentials", "https?://([A-Za-z0-9_-]{20,})@"},
      {"token", R"(\b(?:sig|X-(?:Amz|Goog)-(?:Signature|Security-Token))=([A-Za-z0-9%+/=]{30,}))"},
      {"token", R"([?&](?:key|code|auth|k|t|tkn|ticket|invite|invitation|pwd)=([A-Za-z0-9%+/=._~-]{16,}))", tells_random},
      {"token", R"((?i)https?://[^\s"'<>]*(?:invit|join|reset|verif|activat|magic|confirm|hooks|unsubscribe)[^\s"'<>]*/(?:[a-z]{2}-[0-9a-z]+-)?([0-9a-z_-]{7,})(?:[^\w/-]|/?[^\w/-]|/?$))",
       opens_address, "(?i)[/_-](?:invit|join|reset|verif|activat|magic|confirm|hooks|unsubscribe)"},
      // Help texts have more blanks there: "--password      force password prompt"
      with_value("password", "(?i)" + option_for_password + "[ \\t]", tells_option),
      with_value("token", "(?i)" + option_for_token + "[ \\t]", tells_option),
      {"password", "(?i)" + option_for_password + next_in_list + in_quotes, tells_option, "(?i)" + option_for_password + next_in_list},
      {"token", "(?i)" + option_for_token + next_in_list + in_quotes, tells_option, "(?i)" + option_for_token + next_in_list},
      with_value("password", call_with_password, tells_option),
      // SQL
      {"password", R"((?i)(?:\bpassword|\bidentified (?:with \S+ )?by)[ \t]+\\*'([^'\r\n]+)')", tells_option},
      {"password", R"((?i)\bidentified by[ \t]+\\*"([^"\\\r\n]+))", tells_option},
      {"password", R"((?i)\bset password[^;\r\n]*?password[ \t]*\(\\*["']([^"'\\\r\n]+))", tells_option},
      {"login", R"((?i)\bbasic[ \t]+([a-z0-9+/_-]{4,}={0,2}))", is_basic_login, R"((?i:\bbasic)[ \t]+[A-Za-z0-9+/_-]+[A-Z0-9+/=])"},
      {"login", R"((?i)auth\\*"[ \t]*:[ \t]*\\*"([a-z0-9+/_-]{4,}={0,2}))", is_basic_login},
      {"password", R"((?i)<(?:[a-z0-9_.:-]*(?:password|passwd|passphrase|secret|apikey|token))(?:\s[^<>]*)?>)"
                   R"(([^<>\s][^<>]*)</)", is_text},
      // <key>password</key><string>...</string>, <entry key="password">...</entry>
      {"password", R"((?i)(?:password|passwd|secret)["']?>?\s*(?:</key>\s*)?(?:<(?:string|value)>)?([^<>\s]{6,})</)", has_digits},
      // .netrc, .pgpass
      {"password", R"((?i)\b(?:machine\s+\S+(?:\s+(?:login|account)\s+\S+){0,2}|default\s+login\s+\S+))"
                   R"(\s+password\s+(\S+))"},
      {"password", R"((?m)^(?:(?:localhost|\*|[\w-]+(?:\.[\w-]+)+):(?:[0-9]+|\*)|[\w-]+:54[0-9][0-9]):[\w*-]+:[\w.*-]+:(\S+)$)", nullptr, R"(:(?:[0-9]+|\*):[\w*-]+:)"},
      {"password", R"((?i)<input\b[^<>]*type=\\*["']?password\b[^<>]*[ \t]value=\\*["']([^"'\\\r\n]+))", tells_option},
      {"password", R"(\bjdbc:oracle:[a-z]+:[^/\s]+/([^@\s]+)@)"},
      {"password", R"([\w.-](?::([^\s@:/"']+)@(?:tcp|unix)\(|/([^\s@:/"']+)@//[\w.-]+))", nullptr, R"(@(?:tcp|unix)\(|@//)"},
      {"password", R"(\bWIFI:[^\r\n"']*?;P:((?:[^;\\\r\n]|\\.)+))", nullptr, "WIFI:"},
      {"password", R"((?i)\bPRAGMA[ \t]+(?:hex)?(?:re)?key[ \t]*=[ \t]*["']([^"'\r\n]+)|\bATTACH DATABASE\b[^;\r\n]*\bKEY[ \t]+["']([^"'\r\n]+))", nullptr, R"((?i)\b(?:PRAGMA[ \t]+\w*key|ATTACH DATABASE)\b)"},
      // define('DB_PASSWORD', '...'), setProperty("db.password", "...")
      {"password", R"(\([ \t]*\\*["'])" + secret_variable + R"(\\*["'],[ \t]*\\*["']([^"'\\\r\n]+))", tells_option},
      {"password", R"re((?:[cC]onnect(?:ion)?|PDO|mysqli)[ \t]*\((?:(?:[^()"',\r\n]+|["'][^"'\r\n]*["']),[ \t]*){1,2}?)re"
                   R"(["'][\w.@-]+["'],[ \t]*["']([^"'\r\n]+))", follows_name},
      // {"key": "password", "value": "..."}, {"element": "Password field", "ref": "e12", "text": "..."}
      {"password", R"((?i)\\*"(?:key|name|element|selector|label|field|target)\\*"[ \t]*:[ \t]*\\*"(?:your |new |current |confirm )?[a-z0-9_.#=\[-]*)" + secret_member +
                   R"((?:[ \])*:]|field|input|box)*\\*",\s*)" + value_of_object, tells_password},
      {"password", R"((?i)\b(?:key|name)=\\*["'][a-z0-9_.: -]*(?:password|secret|apikey|token)\\*["'][ \t]+)"
                   R"(value=\\*["']([^"'\\\r\n]+))", tells_option},
      {"password", R"((?:\||│)[ \t]*[`*]*)" + shown + R"([`*]*[ \t]*(?:\||│)[ \t]*([^\s`|*"'\\│]+)[ \t]*(?:\||│))",
       is_shown},
      {"cookie", R"((?i)\b(?:set-)?cookie\\*["']?:[ \t]*(?:\\*["'])?([a-z0-9_.-]+=[^\r\n"'\\]+))"},
      {"cookie", R"(\.cookie[ \t]*=[ \t]*\\*["'`]([A-Za-z0-9_.-]+=[^\r\n"'`\\$]+))"},
      // A browser's, as curl and wget keep them.
      {"cookie", R"((?m)^(?:#HttpOnly_)?[\w.-]+\t(?:TRUE|FALSE)\t[^\t\r\n]*\t(?:TRUE|FALSE)\t[0-9]+\t[^\t\r\n]+\t([^\s"\\]+))", nullptr, R"(\t(?:TRUE|FALSE)\t)"},
      {"cookie", R"([ \t](?:-b|--cookie)[ \t=]+\\*\$?\\*["']([A-Za-z0-9_.-]+=[^\r\n"'\\]+))"},
      {"auth_header", R"((?i)\bauthorization\\*["']?[ \t]*[:=,][ \t]*\\*["']?[a-z][a-z0-9-]*[ \t]+([^\r\n"'\\<>{}]+))",
       is_authorization},
      // Last, so that those above name what they find, too.
      {"password", find_told_words},
  };
  // Labels are views, not copies. They are literals here; one put together at run time would have
  // to outlive the table.
  return patterns;
}

}  // namespace orvane::secrets
