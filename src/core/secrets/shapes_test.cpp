// How people and tools really show secrets, and how ordinary texts speak of them.
#include <gtest/gtest.h>

#include <ctime>

#include "base/digest.h"
#include "base/text.h"
#include "core/sanitize.h"
#include "core/secrets/patterns.h"

namespace orvane {
namespace {

// Made here, so that nobody takes a text in this file for a real one. § stands for a password that a program made, ¤
// for one that a person made, ¶ for a token, ¢ for hexadecimal digits, ¡ for one with signs in it.
const std::string password = std::string("kD7qfX2m") + "Wz9bT4", human = std::string("hunter") + "22x",
                  token = std::string("q8Zr3LmV0tYc") + "5KxJ2nHb7PdWs9Ga4EfU6", hex = std::string("9f8e7d6c5b4a") +
                                                                                      "39281706f5e4d3c2b1a0",
                  with_signs = std::string("Xk9;mQ2,vB7") + "&rT4{pL3}(wN8)<zD5>#hF1";

std::string filled(std::string_view shape) {
  std::string text(shape);
  for (const auto& [mark, value] : {std::pair("§", password), {"¤", human}, {"¶", token}, {"¢", hex}, {"¡", with_signs}})
    text = text::replace_all(std::move(text), mark, value);
  return text;
}

bool shows_secret(const std::string& text) {
  for (const std::string& secret : {password, human, token, hex, std::string("483920"), std::string("Y3DP"), std::string("Xk9"), std::string("vB7"), std::string("pL3"),
                                    std::string("hF1")})
    if (text.find(secret) != text.npos) return true;
  return false;
}

const char* const shapes_of_secrets[] = {
           // Settings of programs.
           "DB_PASSWORD_REPLICA=¤", "API_KEY_STAGING=¶", "OPENAI_API_KEY_2=¶", "SECRET1=¤", "SESSION_SECRETS=¤",
           "JWT=§", "AZURE_DEVOPS_EXT_PAT=¶", "API_KEYS=¶", "TOKEN_GITHUB=¶", "PASSWORD_ADMIN=¤", "export PASS=¤",
           "SSHPASS=¤ ssh host", "DBPASS=¤", "PGPASS=¤", "MAIL_PASS=¤", "REDIS_URL=redis://:¤@cache:6379/0",
           "passwordProd: \"¤\"", "stripeKey: '§'", "secretValue: \"¤\"", "passwords: ['¤']", "pass: ¤",
           "auth: { user: 'ana@acme.dev', pass: '¤ efgh ijkl mnop' }", R"({"user":"ana","pass":"¤"})",
           "spring.datasource.password=¤", "password = ¤", "let api_token: &str = \"¶\";",
           "val dbPassword: String = \"¤\"", "password:\n  ¤\n", "$config['db']['password'] = '¤';",
           "<add name=\"db\" connectionString=\"Server=a;Uid=sa;Pwd=¤;\" />", "if (password === '¤') {",
           "clientSecret: process.env.SECRET || '§'", "consumer_key: ¶", "http.extraheader=AUTHORIZATION: basic §==",
           // What people write to their agent.
           "Log in to staging with user admin and password § and check the orders", "password \"¤\"", "password `¤`",
           "use pw § for it", "the api key § is new", "use token ¶ please", "my API key:\n¶", "API key = ¶",
           "pass is §", "credentials are ana:§", "la contraseña es ¤", "le mot de passe est ¤", "a senha é ¤",
           "das Passwort ist ¤", "| User | Password |\n|---|---|\n| ana | § |", "**Password**: ¤1",
           "login: ana / §", "the password for the database is ¤.", "the password for ana: ¤", "change the password to ¤",
           "Password -> ¤", "the login is ana / ¤", "default password (¤)", "| DB password | `¤` |",
           "Use these credentials:\nana\n§", "PIN: 483920",
           // Code.
           "System.setProperty(\"db.password\", \"¤\");", "DriverManager.getConnection(url, \"root\", \"¤\")",
           R"({"key":"password","value":"¤"})", "variable \"db_password\" { default = \"¤\" }",
           "SET PASSWORD FOR 'ana' = PASSWORD('¤');", "<input type=\"password\" value=\"¤\">", "jdbc:oracle:thin:scott/¤@h:1521:x",
           // Copied from a browser.
           "curl 'https://acme.dev/a' -b 'session=¤'", "curl 'https://acme.dev/a' --cookie \"sid=¤\"",
           R"("cookie": "session=¤; theme=dark",)", R"({"headers":{"Cookie":"sid=¤"}})", R"(cookies={"sessionid": "§"})",
           R"({"cookies":[{"name":"session","value":"§","domain":"acme.dev"}]})", "PHPSESSID=§",
           "https://acme.dev/callback?access_token=¶&state=1",
           // Headers.
           "curl -H \"Authorization: Bot ¶\"", "Authorization: Key ¶", "Authorization: SSWS ¶", "Authorization: OAuth ¶",
           "Authorization: Splunk ¶", "Authorization: Zoho-oauthtoken ¶", "Authorization: Klaviyo-API-Key ¶",
           "Authorization: Negotiate ¶", "authorization: ¶", "X-Api-Key: ¶", "X-Auth-Token: ¢", "PRIVATE-TOKEN: ¶",
           // Commands.
           "echo ana:¤ | chpasswd", "echo ¤ | su - root", "echo ¤ | kinit ana", "aws configure set aws_secret_access_key §",
           "aws secretsmanager put-secret-value --secret-id x --secret-string ¤", R"({"SecretString":"¤"})",
           "az keyvault secret set --name x --value §", "gh secret set X --body §", "vault login §", "cargo login ¶",
           "npm config set //registry.npmjs.org/:_authToken ¶", "ngrok config add-authtoken ¶",
           "cast send --private-key 0x¢¢", "tailscale up --auth-key ¶", "mongosh -u ana -p ¤", "ldapsearch -x -w ¤",
           "ssh-keygen -t ed25519 -N ¤ -f k", "ssh-keygen -N '¤' -f k", "7z a -p¤ a.7z b", "sqlplus scott/¤@db",
           "smbclient -U ana%¤ //h/s", "mc alias set m http://h ana ¤", "rabbitmqctl add_user ana ¤", "net user ana ¤ /add",
           "useradd -p ¤ ana", "mysqldump -uroot -p¤ db", "sshpass -p '¤' ssh h", R"({"command":"mysql -u root -p¤ db"})",
           R"({"description":"Ping with redis-cli","command":"redis-cli -a ¤ ping"})", "mysql is slow. Run: \"mysql -u root -p¤ db\"",
           "curl -u ana:¤ https://acme.dev", "docker login -u ana -p ¤ acme.dev", "PGPASSWORD=¤ psql",
           // Tokens that give themselves away, and those that nobody has a rule for.
           "https://api.telegram.org/bot123456789:AA¶/getMe", "ya29.¶", "GOCSPX-¶", "xoxc-¶", "xoxd-¶", "sk_test_¶",
           "tskey-auth-¶", "CCIPAT_¶", "bkua_¶", "ATCTT3¶", "glc_¶", "phx_¶", "pcsk_¶", "tvly-¶", "jina_¶",
           "lsv2_pt_¢_1234567890", "csk-¢", "tgp_v1_¶", "HRKU-¶", "fo1_¶", "fm2_¶", "sb_secret_¶", "re_12345678_¶",
           "pat-na1-¢", "access_token$production$abcdefgh12345678$¢", "¶", "{\"id\": \"¶\"}",
           // Signs that end a word elsewhere.
           "[client]\npassword=¡", "password: ¡", "the password is ¡", R"({"password":"¡"})", "Data Source=db;Password=¡;Database=shop",
           "docker run -e MYSQL_ROOT_PASSWORD=¡ mysql", R"({"Env":["POSTGRES_PASSWORD=¡"]})", "mysql --password=¡",
           "A temporary password is generated for root@localhost: ¡",
           // Typed into a form: by a browser's tool, by a test, and as the page then shows it.
           R"({"element":"Password field","ref":"e12","text":"¤"})", R"({"selector":"#password","value":"¤"})",
           R"({"fields":[{"name":"Password","type":"textbox","ref":"e2","value":"¤"}]})", "await page.fill('#password', '¤');",
           "await page.getByRole('textbox', { name: 'Password' }).fill('¤');", "cy.get('#password').type('¤')",
           "find_element(By.ID, \"password\").send_keys(\"¤\")", "- textbox \"Password\" [active] [ref=e12]: ¤",
           "user%5Bpassword%5D=¤&commit=1",
           R"({"outputs":{"db_password":{"sensitive":true,"type":"string","value":"¤"}}})",
           R"({"password":"sunshine harbour ¤"})", "password = 'sunshine ¤'",
           // As agents see files: found by grep, numbered, changed.
           "conf/app.ini:7:pw=¤", "conf/app.ini:7:password=¡", "    1→PW=¤", "    1→¶", "+¶",
           R"({"old_string":"COOKIE_SECRET: §1","new_string":"COOKIE_SECRET: ¤ # x"})",
           // Only the head of the column tells.
           "id,email,password\n1,ana@acme.dev,¤\n2,bob@acme.dev,¤1\n", R"({"path": "a.csv", "content": "user,password\nana,¤", "mode": 1})",
           "url\tusername\tpassword\nacme.dev\tana\t¤",
           " id | user | password \n----+------+----------\n  1 | ana  | ¤\n(1 row)",
           "+----+----------+\n| id | password |\n+----+----------+\n|  1 | ¤ |\n+----+----------+",
           "INSERT INTO users (email, password) VALUES ('ana@acme.dev', '¤'),\n ('bob', crypt('¤1', gen_salt('bf')));",
           "<key>password</key>\n\t<string>¤</string>", "<entry key=\"password\">¤</entry>", "<Password><Value>¤</Value></Password>",
           "  ~ password = \"x1\" -> \"¤\"",
           // Beside a name, and in other words.
           "ana@acme.dev:¤", "log in as ana@acme.dev / ¤", "login ana@acme.dev with ¤", "admin:¤ on http://localhost:3000",
           "BASIC_AUTH=ana:¤", "my password's ¤", "password is now ¤", "password changed from ¤ to §", "my passcode is ¤", "la password è ¤", "la clave es ¤", "mdp : ¤", "密码是 ¤", "パスワードは ¤ です",
           "client secret ¤", "Please use the following password to proceed to installation:\n\n¢\n", "config/master.key: ¢",
           "Unseal Key 1: ¶", "Your backup codes:\n- q8zr-483920\n- 483920\n",
           // More code and commands.
           "smtp.login(user, \"¤\")", "new mysqli(\"localhost\", \"ana\", \"¤\", \"shop\")", "connect('web1', 22, 'ana', '¤')",
           "Credentials(\"Realm\", \"h\", \"ana\", \"¤\")", "security unlock-keychain -p ¤ x",
           "builder().username(\"ana\").password(\"¤\")", "new UsernamePasswordCredentials(\"ana\", \"¤\")", "storePassword '¤'",
           "IDENTIFIED WITH mysql_native_password BY '¤';", "curl -uana:¤ https://acme.dev", "sudo -S apt update <<< '¤'",
           "chpasswd <<EOF\nana:¤\nEOF", "echo ¤ | wrangler secret put DB", "echo \"¤\" | vercel env add DB production",
           "kubectl create secret generic db --from-literal=foo=¤", "127.0.0.1:6379> AUTH ¤", "openssl passwd -6 ¤",
           "twine upload -u ana -p ¤ dist/*", "bindpw ¤", "{SSHA}¶", "fc-9f8e7d6c5b4a39281706f5e4d3c2b1a0",
           // Only the command tells what it has printed.
           "$ echo $DB_PASSWORD\n¤\n$ make", "op read op://shop/db/password\n¤", "terraform output -raw db_password\n¤",
           // Said once, and used again.
           "password: ¤\nThen run `deploy ana ¤` again.", "The password is ¤.\n\nUse ¤ again.", "passwords: ['x1y2z3', '¤']", "${DB_PASSWORD:-\"¤\"}",
           "use ¤ as the password", "the db password should be ¤", "user ana, pass ¤", "user/pass: ana/¤", "Das neue Passwort ist jetzt ¤.",
           "Der API-Schlüssel ist ¢", "Troque a senha para ¤", "jwt.sign(payload, '¤')", "createHmac('sha256', '¤')", "::add-mask::¤",
           "smtp:\n  user: ana\n  password: able about ¤\n  port: 587", "https://acme.dev/login?next=%2Fa%3Fpassword%3D¤%26b%3D1",
           "new PDO('mysql:host=db', 'ana', '¤')", "User.create!(password: 'x1y2z3', password_confirmation: '¤')",
           "- **User:** ana\n- **Password:** `Falke-¤-Turm`", "ALTER USER ana PASSWORD '¤'; -- it's ¤ now", "Enter `ana` and `¤` as username and password",
           // Codes, and addresses that let anybody in.
           R"({"backup_codes":["8f3k-483920","483920-qx7r"]})", "Recovery codes\n 1. q8zr483920\n 2. 483920ab", "the password is 483920.",
           "Die PIN lautet 483920.", "Your verification code is G-483920", "código de verificação: 483920", "Can't scan? Enter this setup key: JBSW Y3DP EHPK 3PXP",
           "https://acme.dev/invite/¢", "https://acme.slack.com/join/shared_invite/zt-1a2b3c-¶", "WIFI:T:WPA;S:Cafe;P:¤;;",
           "acme.dev\tTRUE\t/\tTRUE\t1799999999\tsid\t¤",
           "USER  PASSWORD  ROLE\nana   ¤  admin", "user,password\nana,\"a,¤\"", "ana:¤@tcp(db:3306)/shop", "PRAGMA key = '¤'",
           "login(page, 'ana@acme.dev', '¤')", "nmcli dev wifi connect Cafe password ¤", "lftp -u ana,¤ acme.dev",
           // Other kinds.
           "seed phrase: able about above absent absorb abstract absurd abuse access accident account ¤",
};

TEST(SecretShapesTest, WhatMustNotBeRememberedIsTakenOut) {
  for (const char* shape : shapes_of_secrets) {
    const std::string text = filled(shape);
    EXPECT_FALSE(shows_secret(Sanitizer().clean(text))) << text << "\n" << Sanitizer().clean(text);
  }
}

const char* const ordinary_texts[] = {
           // Pages about settings.
           "| `JWT_SECRET` | `src/auth/jwt2.ts` |", R"(["STRIPE_API_KEY", "JWT_SECRET", "DB_PASSWORD", "SENTRY_TOKEN"])",
           R"("forgot_password": "Forgot your password?")", R"("invalid_token": "This link has expired. Ask for a new one.")",
           R"("error_key": "Something went wrong")", R"("password": "At least 8 characters")",
           "Password: min. 12 characters", "must_change_password = 1", "SORT_KEY=created_at", "CACHE_KEY=v2",
           "const bool has_token =\n    read(file);", "LoopPass::run", "Secret::new(x)", "Password::hash(input)",
           "PASSWORD_RESET_URL=https://acme.dev/reset", "PASSWORD_HASHER=argon2", "max_tokens: 4096", "token_count = 812",
           "API_KEY=\nDB_HOST=localhost\nDB_PASSWORD=\nDB_PORT=5432", "First set GITHUB_TOKEN:\n\n```sh\nmake\n```\n",
           "credentials:\n  username: ana", "password:\n  secretKeyRef:\n    name: db", "POSTGRES_PASSWORD:\n  POSTGRES_USER: app",
           "## Authentication:\n\nimplemented with cookies", "| `openai` | `OPENAI_API_KEY` | `gpt-5.4-mini` |",
           "API_KEY=your-key-here is read from `.env.local`", "`password` is a column of `users`", "TOKEN_FILE=/run/secrets/token",
           "The token is in `config/credentials.yml.enc`.", "Passwords are stored with bcrypt, cost 12.",
           "The session cookie lasts 30 days.", "Rotate the API key every 90 days.", "secrets: inherit", "primary_key: id",
           "foreign_key: user_id", "\"minipass\": \"^7.0.3\"", "persist-credentials: false", "tokenizer: cl100k_base",
           // Code.
           "def login(user: str, password: str = None):", "const token = await getToken(session);", "password=args.password, user=x",
           "auth_token = request.headers.get('X-Auth-Token')", "def getpass(prompt='Password: ', stream=None):",
           "if (!password) throw new Error('Password missing');", "type Credentials = { user: string; password: string }",
           "secret = os.environ[\"APP_SECRET\"]", "this.passwordInput = document.getElementById('password');",
           "expect(token).toHaveLength(64)", "case Token::Identifier: return parse(token);", "useSession().status === 'authenticated'",
           "--- PASS: TestLogin2 (0.00s)", "PASS: src/login.test.ts", "# pass 1204", "tests: 12, pass: 12, fail: 0",
           "password: z.string().min(8)", "encryption_key=encryption_key", "credentials.universe_domain == \"googleapis.com\"",
           "convertV2FinishReasonToV3(token)", "import { createToken } from './tokens/createToken.js'",
           "input[type=password] { color: red }", "<input type=\"password\" name=\"password\" placeholder=\"Your password\">",
           "connect(\"localhost\", \"5432\")", "t('login.password', 'Your password')", R"({"key":"password","value":"string"})",
           "class SigV4Auth(Auth):", "pass_stmt = 277", "| password | varchar(255) | not null |",
           "crypt.crypt('mypassword', cr)\nself.assertEqual(cr2, cr)", "'password',\n'x25519',\n'sha3',", "expect(password({min: 8}, user2))",
           "password = templates[`v2-{name}`]", "page.fill('#email', 'ana2@acme.dev')", "t('password', 'Choose one')",
           "- textbox \"Email\" [ref=e1]: ana2@acme.dev", "scp ana@web1.acme.dev:src/x2 .", "ana@acme.dev 2027-01-01T10:37:17Z",
           "git@github.com:acme/api2.git", "<string name=\"password\">Password</string>", "INSERT INTO users (name, plan2) VALUES ('ana', 'pro2027')", "id,name,plan\n1,ana,pro2027\n", "| Token | Kind |\n|---|---|\n| if2 | word3 |",
           "docker run -e POSTGRES_PASSWORD_FILE=/run/secrets/pw postgres:16", "rsync -a dist/ ana@web1.acme.dev:www2027/",
           "Move the password page from users2 to accounts2", "fetch(url, { credentials: 'same-origin' })", "WHERE pass = ?1 AND subject = ?2", "SET password = :password WHERE pin = @pin", "openssl req -new -key key.pem -out a.csr",
           "if (typeof config.credentials === \"function\") {", "printf(\"shared secret: %x\", secret)", "REFRESH_TOKEN = \"refresh_token\"",
           "{DATA_KEY: OTHER_KEY}", "SECURITY_KEY = 2", "ID_TOKEN: Send a token for the user.", "this.secret = toUint8Array(secret);",
           "password: !secret wifi_password", "password: ***", "API_KEY=sk-...", "password_encryption = scram-sha-256",
           "signer: new AwsSdkSigV4Signer(), // for the session", "apt\tlogin\t1:4.13\napt\tpasswd\t1:4.13\napt\tlibclang1-14\t14.0.6",
           "auth-token-service-5c7d8f9b6-q8z3r   1/1   Running   3d", "Failed password for root from 203.0.113.7 port 51234 ssh2",
           "jwt.decode(token, options, 'HS256')", "https://acme.dev/join/team", "echo $PATH\n/usr/bin", "cat VERSION\nv2.4.1-beta3",
           "password: reset link opens the wrong page", "username: forceAuth.name,\npassword: forceAuth._password || forceAuth.password,",
           "redirect_uri=https%3A%2F%2Facme.dev%2Fcallback&response_type=code",
           "SYS_ADD_KEY   = 286", "arn:aws:secretsmanager:eu-west-1:123456789012:secret:Shop-Ca8JGt", "{'client_credentials': self.credentials_grant}",
           "const credentials = this.#frame.page()._credentials;", "session 'sesn_011CZkZAtmR3yMPDzynEDxu7'",
           R"({"sessionId":"7c1e5a52-3b0d-4f6e-9a41-0c5d2b8e6f10","eventId":"7c1e5a52-3b0d-4f6e-9a41-0c5d2b8e6f10-12"})",
           R"({"producer":"session-task","runId":"0myc3b52b-5da16f26"})", "<task-id>a913cb1240a7f7f97</task-id> of the session",
           "postgres://${DB_USER}:${DB_PASS}@db:5432/shop", "f\"mysql://{user}:{pw}@{host}\"", "redis://user:password@host:6379",
           "postgres://postgres:postgres@localhost:5432/x", "${DB_PASSWORD:?must be set}", "- **Password:** hashed", "my code is 2000 lines long",
           "use bcrypt2 as password hasher", "host: db\npassword: see vault\nport: 5432",
           "def test_operators_see_what_waits_and_expire_only_what_is_nobodys(self):", "waiting-for-authorization = Aguardando a autorização...",
           "document.cookie = `language=${language}; Path=/`", "waiting = Waiting for authorization...", "a web session or machine Bearer\ncli-help-serve-enable-api-help = x",
           "  -w, --no-password        never prompt for password\n  -W, --password           force password prompt",
           "--ftp-password=SENHA", "created by another: uid:%lu pw_uid:%lu",
           "curl -u user:password https://acme.dev", "ii  login        1:4.13+dfsg1-1+deb12u1  amd64", "[-storepass arg] [-keypass val]",
           "ii  libsecret-1-0:amd64  0.20.5-3", "image: shop-secret:latest",
           "error-password = É preciso digitar a senha.", "With --github-token applies what holds for all.",
           "$ base64 icon.png\niVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAIAAABLbSncAAAA10lEQVR4nAHMADP/AF8Jq3Yt8Tz\n"
           "kD7qfX2mWz9bT4q8Zr3LmV0tYc5KxJ2nHb7PdWs9Ga4EfU6kD7qfX2mWz9bT4q8Zr3LmV0tYc5K\nxJ2nHb7PdWs9Ga4EfU6==\n",
           // Ids and checksums, with and without a telling word.
           "customer cus_Nf3rFeU7NV2HibAb12Qx", "\"C9AFA9D845BA75166B5C215767B1D6934E50C3DB36E89B127B8A622B120F6721\",\n"
           "\"60FED4BA255A9D31C961EB74C6356D68C049B8923B61FA6CE669622E60F29FB6\",",
           "![](data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==)",
           "commit 3f2a9c1d5e6b7a8c9d0e1f2a3b4c5d6e7f8a9b0c", "the token check came with 3f2a9c1", "index 3f2a9c1..5d6e7f8 100644",
           "session_id: 0192f3c4-7a1b-7c2d-8e3f-4a5b6c7d8e9f", "session 0192f3c4-7a1b-7c2d-8e3f-4a5b6c7d8e9f has ended",
           R"({"type":"tool_use","id":"toolu_01XFDUDYJgAACzvnptvVoYEL","name":"Read"})",
           R"("integrity": "sha512-q8Zr3LmV0tYc5KxJ2nHb7PdWs9Ga4EfU6q8Zr3LmV0tYc5KxJ2nHb7PdWs9Ga4EfU6aaaaaaaaaaaaaaaaaaaa==")",
           "gpg: using RSA key 4AEE18F83AFDEB23", "https://docs.google.com/document/d/1q8Zr3LmV0tYc5KxJ2nHb7PdWs9Ga4EfU6/edit",
           "https://www.figma.com/file/q8Zr3LmV0tYc5KxJ2nHb7P/Login", "/tmp/claude-1000/aB3dE5fG7hJ9/scratch/session.log",
           "at 0x7ffee4c0a1b2 in session_open", "HTTP/1.1 401 Unauthorized", "2027-01-01T10:37:17Z session started",
           // What tests print, and columns of tables.
           "PASS: test_login_with_wrong_password (0.02s)", "--- PASS: TestLogin/wrong_password (12.40s)",
           "  password varchar(255) NOT NULL,", "password CharField(max_length=128),",
           // Commands that take no password there.
           "mkdir -p src/auth", "docker run -p 8080:80 -u 1000:1000 app", "mysql -u root -p db", "curl -sSL https://acme.dev/x.sh",
           "git checkout -b fix/login-token", "zip -r out.zip src", "ssh-keygen -t ed25519 -f ~/keys/id", "cp -p a b", "docker login",
           "Use --password to set it, or --token FILE.", "kubectl get secrets -n shop", "net user", "vault login page",
           "echo done | tee log", "openssl rand -hex 32", "psql -U ana -h localhost shop",
           // Sentences.
           "Add password login to web01 and restart it.", "Send the API key to service-v2 instead.", "API key docs: v2beta1",
           "Password reset moved to auth-service2.", "password is base64-encoded", "login: ana/team2", "change the password to continue",
           "The password is in the vault.", "The secret of good tests is patience.", "Ask Ana for the credentials.",
           "We pass the result on: it is cached.", "Authentication: provider is oidc", "Session: planning the release",
           "Compass: north", "The token expires after 15 minutes.", "Auth0 and OAuth2 differ in how tokens are renewed.",
           "login takes 300ms in staging2", "a key insight: tests first", "Key: value pairs", "Cookie banner: dismissed",
           "base64 text: VGhlIHF1aWNrIGJyb3duIGZveCBqdW1wcyBvdmVy", "| Name | Token |\n|---|---|\n| ana | yes |",
};

TEST(SecretShapesTest, EachPatternCompiles) {
  for (const auto patterns : {secrets::token_patterns(), secrets::setting_patterns(), secrets::value_patterns()})
    for (const secrets::SecretPattern& pattern : patterns)
      EXPECT_TRUE(pattern.compiled().ok()) << pattern.expression() << "\n" << pattern.compiled().error();
}

TEST(SecretShapesTest, OrdinaryTextsStayWhole) {
  for (const char* text : ordinary_texts) EXPECT_EQ(Sanitizer().clean(text), text);
}

// What was stored clean comes back to be stored again: from files, from agents, from other servers.
TEST(SecretShapesTest, CleanedTwiceIsAsOnce) {
  std::string all;
  for (const char* shape : shapes_of_secrets) {
    const std::string once = Sanitizer().clean(filled(shape));
    EXPECT_EQ(Sanitizer().clean(once), once) << filled(shape);
    all += filled(shape) + "\n";
  }
  for (const char* text : ordinary_texts) all += std::string(text) + "\n";
  const std::string once = Sanitizer().clean(all);
  EXPECT_EQ(Sanitizer().clean(once), once);
}

// Whoever sends an event chooses its text.
TEST(SecretShapesTest, TimeGrowsWithLength) {
  const auto seconds_for = [](std::string_view piece, std::size_t bytes) {
    std::string text;
    while (text.size() < bytes) text += piece;
    timespec begin{}, end{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &begin);
    Sanitizer().clean(text);
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
    return static_cast<double>(end.tv_sec - begin.tv_sec) + static_cast<double>(end.tv_nsec - begin.tv_nsec) / 1e9;
  };
  constexpr std::size_t length = 16'000, times = 16;
  std::vector<std::string> pieces = {"az auth(\"a\",\"b\") ", "zip a requirepass xy12 ", "PASSWORD_HASHER=argon2", "token: ",
                                     "\\\"", "{\"a\":\"", "-----BEGIN PRIVATE KEY-----", "/.ssh", "eyJ", "a:b@", "://", "password: ab cd ", "token%3Da%253D",
                                     "backup codes: a1b2 ", "login('a@b', ", "cat secret ", ""};
  for (const char* shape : shapes_of_secrets) pieces.back() += filled(shape) + " ";
  for (const std::string& piece : pieces) {
    const double once = seconds_for(piece, length);
    EXPECT_LT(seconds_for(piece, length * times), once * times * 4 + 0.05) << piece;
  }
}

TEST(SecretShapesTest, NothingHidesInBase64) {
  const std::string key = "-----BEGIN RSA " + std::string("PRIVATE KEY-----\n") + token + token + "\n";
  for (const std::string& text :
       {"tls.key: " + digest::base64(key), "echo " + digest::base64("DB_PASSWORD=" + password + "\nA=1\n") + " | base64 -d > .env",
        "DATABASE_URL: " + digest::base64("postgres://ana:" + password + "@db/shop"),
        "apiVersion: v1\ndata:\n  user: " + digest::base64("ana") + "\n  password: " + digest::base64(password) + "\n  pin: " + digest::base64("hunter2") +
            "\nkind: Secret\n"}) {
    const std::string cleaned = Sanitizer().clean(text);
    for (const std::string& hidden : {digest::base64("hunter2"), digest::base64(key).substr(0, 40), std::string("RBX1BBU1NXT1JE"), digest::base64("postgres://ana")})
      EXPECT_EQ(cleaned.find(hidden), cleaned.npos) << text << "\n" << cleaned;
  }
}

TEST(SecretShapesTest, AsManyLinesComeOutAsWentIn) {
  std::string all;
  for (const char* shape : shapes_of_secrets) all += filled(shape) + "\n";
  for (const char* end : {"", "</details>", "\"", "'", "`"}) {
    const std::string text = all + end + "\n" + all;
    EXPECT_EQ(std::ranges::count(Sanitizer().clean(text), '\n'), std::ranges::count(text, '\n')) << end;
  }
}

TEST(SecretShapesTest, PiecesOfPrivateKeysAreFound) {
  std::string line;
  while (line.size() < 64) line += token;
  line.resize(64);
  const std::string last = line.substr(0, 30) + "==";
  for (const std::string mark : {"", "12-", "k.pem-", "> ", "# ", "+", "  \""}) {
    const std::string end = mark == "  \"" ? "\\n\" +\n" : "\n";
    const std::string cleaned = Sanitizer().clean("x\n" + mark + line + end + mark + line + end + mark + last + end);
    EXPECT_EQ(cleaned.find(line.substr(0, 20)), cleaned.npos) << cleaned;
  }
  EXPECT_EQ(Sanitizer().clean("Private-Lines: 1\n" + line.substr(0, 44) + "\nPrivate-MAC: ab\n"),
            "Private-Lines: 1[REDACTED:private_key]\nPrivate-MAC: ab\n");
  const std::string certificate = "-----BEGIN CERTIFICATE-----\n" + line + "\n" + line + "\n" + last + "\n-----END CERTIFICATE-----\n";
  EXPECT_EQ(Sanitizer().clean(certificate), certificate);
}

}  // namespace
}  // namespace orvane
