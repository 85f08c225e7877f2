# Tempos decorridos e substantivos flexionados de uso geral.

common-time-now = agora mesmo
common-time-minutes =
    { $count ->
        [one] há { $count } minuto
       *[other] há { $count } minutos
    }
common-time-hours =
    { $count ->
        [one] há { $count } hora
       *[other] há { $count } horas
    }
common-time-days =
    { $count ->
        [one] há { $count } dia
       *[other] há { $count } dias
    }
common-time-months =
    { $count ->
        [one] há { $count } mês
       *[other] há { $count } meses
    }
common-time-years =
    { $count ->
        [one] há { $count } ano
       *[other] há { $count } anos
    }

common-status-active = ativo
common-status-interrupted = interrompido
common-status-completed = concluído
common-status-empty = vazio
common-status-pending = pendente
common-status-claimed = coletada
common-status-cancelled = cancelada
common-status-editing = em edição
common-status-disabled = desabilitado
common-status-must-change = troca-pendente
common-status-unknown = desconhecido
common-status-ok = ok
common-status-error = erro
common-status-warn = aviso
common-status-open = aberta
common-status-ended = encerrada
common-status-revoked = revogada

# Só o substantivo: o número fica ao lado.
web-count-session =
    { $count ->
        [one] sessão
       *[other] sessões
    }
web-count-event =
    { $count ->
        [one] evento
       *[other] eventos
    }
web-count-observation =
    { $count ->
        [one] observação
       *[other] observações
    }
web-count-result =
    { $count ->
        [one] resultado
       *[other] resultados
    }
web-count-message =
    { $count ->
        [one] mensagem
       *[other] mensagens
    }
web-count-project =
    { $count ->
        [one] projeto
       *[other] projetos
    }
web-count-page =
    { $count ->
        [one] página
       *[other] páginas
    }
web-count-version =
    { $count ->
        [one] versão
       *[other] versões
    }
web-count-guide =
    { $count ->
        [one] guia
       *[other] guias
    }

# Erros fixos do protocolo. Na transmissão eles continuam em inglês.

common-error-invalid-credentials = credenciais inválidas
common-error-auth-unavailable = autenticação indisponível
common-error-password-confirmation = a confirmação não corresponde à senha
common-error-password-reserved = esta senha é reservada
common-error-password-policy = senha inválida: não atende à política de senhas
common-error-csrf = token CSRF obrigatório
common-error-password-change = é preciso trocar a senha
common-error-auth-required = autenticação obrigatória
common-error-login-rate = muitas tentativas de login
common-error-cross-origin = Envio de formulário de outra origem recusado
common-error-management-password = É preciso trocar a senha
common-error-admin = Acesso de administrador obrigatório
common-error-password-length = Use pelo menos 12 caracteres.
common-error-scope-pair = Informe o workspace e o projeto
common-error-session-required = Informe o ID da sessão
common-error-files-remain = Os dados foram excluídos do banco, mas alguns arquivos da wiki não puderam ser removidos. Peça a um administrador que verifique os logs do servidor.
