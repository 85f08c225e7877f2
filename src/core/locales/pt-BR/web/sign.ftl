# Signing in, and choosing a password.

web-sign-in-title = Entrar
web-sign-in-lead = Use seu nome de usuário e sua senha do orvane.
web-sign-in-username = Nome de usuário
web-sign-in-password = Senha
web-sign-in-failed = Não foi possível entrar
web-sign-in-offline = Erro de rede — tente de novo.
web-sign-in-change = Trocar a senha
web-sign-in-change-lead = Escolha uma nova senha antes de usar a wiki.
web-sign-in-current = Senha atual
web-sign-in-new = Nova senha
web-sign-in-again = Confirme a nova senha
web-sign-in-update = Atualizar a senha
web-sign-in-change-failed = Não foi possível trocar a senha
