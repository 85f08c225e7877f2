"""What bench/recall.py asks about beside documentation: sessions, short pages and chores, with the questions to them."""

# Three prompts of a session, and what somebody else asks for later.
SESSIONS = [
    ("Customers get the same email twice after a retry", "The queue sends it again when the worker dies", "Add a key so that each goes out once",
     "clients receive duplicate email"),
    ("The checkout button is grey on iPhones", "Only when the address form was filled in by the browser", "Then listen for change events, too",
     "can't pay on safari mobile"),
    ("Invoices of December show 2026 as their year", "It takes the time of the server, not of the shop", "Write a test for New Year's Eve",
     "wrong date on bills at the turn of the year"),
    ("Searching for umlauts finds nothing", "The index was made with another collation", "Build it anew at night",
     "special characters in search terms"),
    ("The nightly export to the warehouse takes five hours", "It reads each order by itself", "Read a thousand at once",
     "slow export job"),
    ("Pictures of products are upside down", "The phone writes the rotation into the file", "Turn them when they are uploaded",
     "photo orientation"),
    ("Our tests fail every Monday", "A fixture has a date that is always last week", "Give the clock to the function",
     "flaky suite at the beginning of the week"),
    ("Vouchers can be used twice in two windows", "Nothing locks the row between reading and writing", "Do it in one statement",
     "race condition with discount codes"),
    ("Add a dark theme to the admin pages", "The charts keep their white background", "Take the colours from variables",
     "night mode"),
    ("Let people sign in with their company account", "The redirect loses the basket", "Keep it in a cookie meanwhile",
     "single sign-on"),
    ("The server runs out of memory after two days", "Listeners are added on each request", "Take them away at the end",
     "memory leak"),
    ("Show prices with tax to private persons and without to companies", "A guest counts as private", "Say so beneath the price",
     "gross and net amounts"),
    ("The map shows our shops in the sea", "Latitude and longitude are the wrong way round in the import", "Check the range when reading",
     "coordinates swapped"),
    ("Make the first page load faster", "Half of the time goes into fonts", "Load them after the text",
     "page speed performance"),
    ("Delete accounts that ask for it", "Orders have to be kept for ten years", "Replace the name and keep the amounts",
     "GDPR erasure of user data"),
    ("The parcel service refuses addresses with long street names", "It takes thirty characters", "Put the rest into the second line",
     "shipping label truncated"),
    ("Stock goes below zero on busy days", "Two warehouses book the same piece", "Reserve it when it is put into the basket",
     "overselling inventory"),
    ("Move the background jobs to the second machine", "They need the folder with the uploads", "Mount it there read-only",
     "worker on another host"),
    ("Returns are paid back to the wrong card", "It takes the last one and not the one of the order", "Save the payment's id with the order",
     "refund goes to another credit card"),
    ("The newsletter goes to people who left", "The list is copied once a month", "Ask the database before each mail",
     "unsubscribed users still get mailings"),
    ("Upgrade the framework to version 6", "The router wants other patterns", "Change them all with a script", None),
    ("The help page has broken links", "The old blog is gone", "Point them to the archive", None),
    ("Write down how to add a language", "The translators have no checkout", "Let them use the sheet", None),
    ("Rename the field sku to article", "The app still sends the old name", "Take both until summer", None),
]

# The line that somebody has before their eyes, and what is around it in the prompt.
ERRORS = [
    "Error: connect ECONNREFUSED 127.0.0.1:6379",
    "TypeError: Cannot read properties of undefined (reading 'price')",
    "error: failed to push some refs to 'git@git.kestrel.example:shop/web.git'",
    "FATAL ERROR: Reached heap limit Allocation failed - JavaScript heap out of memory",
    "Error: Cannot find module '../lib/money.js'",
    "sqlite3.OperationalError: database is locked",
    "bash: ./deploy.sh: Permission denied",
    "SyntaxError: Unexpected token '<', \"<!DOCTYPE \"... is not valid JSON",
    "npm ERR! code ERESOLVE could not resolve dependency tree for react-dom",
    "ModuleNotFoundError: No module named 'yaml'",
    "Error: listen EADDRINUSE: address already in use :::3000",
    "fatal: refusing to merge unrelated histories",
    "UnicodeDecodeError: 'utf-8' codec can't decode byte 0xfc in position 4",
    "Error: self-signed certificate in certificate chain",
    "ssh: connect to host build.kestrel.example port 22: Connection timed out",
    "No space left on device (os error 28)",
    "KeyError: 'shipping_address'",
    "Error: EMFILE: too many open files, watch '/srv/shop/src'",
    "tar: Unexpected EOF in archive",
    "Error [ERR_HTTP_HEADERS_SENT]: Cannot set headers after they are sent to the client",
]
OPENINGS = ["fix this error", "CI is red:", "what is this?", "since this morning I get this", "help, the build is broken"]

# A page, and a question that has no word of it.
SHORT = [
    ("Nightly dumps", "Postgres is copied to the second disk at 02:00.", "Where are our database backups?"),
    ("Tabs, not spaces", "clang-format decides.", "Which code style should I follow?"),
    ("Blue paint", "Buttons are #0055aa, links a little darker.", "What colour scheme do we have?"),
    ("Two pairs of eyes", "Nobody merges a branch alone.", "Do I need a review?"),
    ("Cents", "Money is kept as whole numbers.", "Which data type for prices?"),
    ("The freezer", "From 20 December on nothing goes live until January.", "May I deploy at Christmas?"),
    ("OAuth tokens", "They live for one hour.", "Why do users have to log in again?"),
    ("Feature switches", "New things are off at first and turned on for ten percent.", "How do we roll out gradually?"),
    ("Anna and Tom", "They look after the mail server and its certificate.", "Who is responsible for SMTP?"),
    ("Pager", "Whoever has it this week answers within ten minutes.", "What happens when production is down at night?"),
    ("Lighthouse", "Pages have to reach 90 points before they are shown.", "Are there performance requirements for websites?"),
    ("Staging", "It has made-up people only, never real ones.", "Can I test with customer data?"),
    ("Sentry", "Crashes land there with their stack.", "Where can I see exceptions?"),
    ("Pnpm", "It shares packages between checkouts.", "How do I install dependencies?"),
    ("Rebase", "The history stays a straight line.", "Should I create merge commits?"),
    ("Stripe", "Cards are charged when the parcel leaves.", "Who handles our payments?"),
    ("Hetzner", "Three machines in Falkenstein, one in Helsinki.", "Where is the app hosted?"),
    ("Pictures", "WebP, at most 200 KB.", "What image format should I upload?"),
    ("Kilograms", "The scales in the hall send grams, the parcel service wants a thousand of them.", "What unit is the weight in?"),
    ("UTC", "Rows have it, and people see their own clock.", "How are timezones handled?"),
    ("Playwright", "It clicks through the shop each night.", "Do we have end-to-end tests?"),
    ("Lawyers", "They read each new paragraph of the imprint first.", "Who approves changes to legal text?"),
    ("Kafka was too much", "A table with rows to do is enough for forty orders an hour.", "Why is there no message broker?"),
    ("Friday lunch", "Everybody shows what they made.", "When is the weekly demo?"),
    ("Semicolons", "Yes.", "JavaScript syntax conventions"),
    ("Elasticsearch went away", "Postgres finds products well enough.", "What search engine do we use?"),
    ("Vault", "Passwords are there and never in git.", "Where should I put secrets?"),
    ("Green tick", "Without it the pipeline lets nothing through.", "Can I ignore failing CI?"),
    ("Screen readers", "Each picture has a text, each field a label.", "Accessibility guidelines"),
    ("Robots", "The crawler of the price portal may come once an hour.", "Is there rate limiting for bots?"),
]

CHORES = [
    ("procedures/releasing.md", "# Releasing the shop\n\nSet the tag, wait for the pipeline, then press the button for the new version.", "release a new version"),
    ("procedures/basket-tests.md", "# When basket tests fail\n\nReset the fixtures with `make seed`: failing ones nearly always have old prices.",
     "fix the failing basket tests"),
    ("procedures/packages.md", "# Updating packages\n\nOne at a time, with all tests after each. Never the payment library alone.", "update the packages"),
    ("procedures/translations.md", "# Adding translations\n\nNew texts go into the sheet; the script fetches the missing ones.", "add the missing translations"),
    ("procedures/logs.md", "# Cleaning up logs\n\nDelete what is older than a month, but keep those of payments for ten years.", "clean up the old logs"),
]

# One and several of the same: a page has one form, the question the other.
PLURALS = {
    "english": "card cards, map maps, box boxes, query queries, branch branches, key keys, batch batches, policy policies, test tests,"
               " class classes, index indexes, entry entries, tag tags, job jobs, user users, image images, proxy proxies, address addresses,"
               " file files, log logs",
    "portuguese": "sessão sessões, botão botões, canal canais, item itens, função funções, versão versões, imagem imagens, papel papéis,"
                  " nível níveis, cor cores, erro erros, ordem ordens, configuração configurações, arquivo arquivos, mês meses, valor valores,"
                  " cartão cartões, filtro filtros, padrão padrões, portal portais",
}

# Nobody has written about it.
SENSELESS = """salary of the marketing team
how do I configure a django middleware
NullPointerException at com.acme.billing.InvoiceService.create(InvoiceService.java:88)
who approves vacation requests
where is the coffee machine
when does Ana come back from parental leave
terraform state locked by another user
kubernetes ingress returns 502 for the grafana dashboard
how do we calculate customer lifetime value
which colour has the logo
what did the investor say about the second round
swift package for the watch app
brand guidelines for slides
rust borrow checker complains about the parser struct
unity scene flickers in the level editor
parking spaces behind the office
laravel eloquent relationship returns null
was kostet der neue Drucker
onde fica o contrato do aluguel
figma file of the onboarding screens""".splitlines()

# What a page is called and says, and what people want to do with it.
PORTUGUESE = [
    ("Sinônimos da busca", "Ficam em `search/synonyms.txt`; depois de mudar, rode a reindexação.", "adicionar um sinônimo"),
    ("Devolver dinheiro", "O estorno é feito no painel do banco, com o número do pedido.", "estornar um pedido"),
    ("Certificados", "São renovados à noite pelo cron; se falhar, rode `renew.sh` na máquina da borda.", "renovar o certificado"),
    ("Cupons", "Cada cupom vale uma vez por cliente e vence em trinta dias.", "criar um cupom"),
    ("Etiquetas de envio", "A impressora aceita só ZPL; reinicie o serviço se ela travar.", "imprimir uma etiqueta"),
    ("Usuários do painel", "O convite vai por e-mail e vence em dois dias.", "convidar um usuário novo"),
    ("Relatório de vendas", "É gerado às seis da manhã e fica no balde `reports`.", "baixar o relatório de vendas"),
    ("Fotos de produtos", "Até 200 KB, em WebP, com fundo branco.", "trocar a foto de um produto"),
    ("Banco de testes", "Uma cópia sem dados de pessoas, refeita aos domingos.", "acessar o banco de testes"),
    ("Versão nova da API", "Marque a tag, espere os testes e aperte o botão.", "publicar uma versão"),
    ("Filas paradas", "Veja o painel das filas e reinicie o trabalhador que não responde.", "reiniciar uma fila"),
    ("Chaves de parceiros", "São trocadas a cada seis meses, com uma semana em que as duas valem.", "trocar a chave de um parceiro"),
]
PORTUGUESE_OPENINGS = ["Como faço para {}?", "Preciso {}", "Você sabe como {}?", "Quero {}, o que a gente usa?", "{}"]
