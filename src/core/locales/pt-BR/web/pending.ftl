# O que foi aprendido e espera uma decisão.

web-pending-title = Mudanças à espera
web-pending-lead = Propostas de melhoria que esperam uma decisão. Abra uma proposta para ler; depois aprove ou rejeite.
web-pending-project = Projeto
web-pending-all-projects = Todos os projetos ({ $count })
web-pending-sort = Ordem
web-pending-by-project = Projeto, depois data
web-pending-by-confidence-asc = Confiança, menor primeiro
web-pending-by-confidence-desc = Confiança, maior primeiro
web-pending-by-staged-desc = Mais novas primeiro
web-pending-apply = Aplicar
web-pending-shown = aqui ·
web-pending-in-projects = { $count ->
    [one] { $total } à espera em 1 projeto
   *[other] { $total } à espera em { $count } projetos
  }
web-pending-cut = Só as { $most } mais antigas aparecem: escolha um projeto, ou use
web-pending-update = mudança
web-pending-create = nova
web-pending-rule = regra
web-pending-confidence = confiança { $percent }%
web-pending-staged = proposta
web-pending-rule-note = Esta proposta escreve em _rules/. Toda sessão de agente carrega essas páginas como instruções. Leia o texto inteiro antes de aprovar.
web-pending-replaces = Esta proposta substitui uma página. Compare antes de aprovar:
web-pending-current = página atual
web-pending-rationale = Motivo
web-pending-body = Texto proposto ({ $count } caracteres)
web-pending-approve = Aprovar
web-pending-reject = Rejeitar
web-pending-reason = Motivo da rejeição
web-pending-reason-hint = Motivo da rejeição (opcional)
web-pending-none = Nenhuma proposta à espera.
web-pending-none-why = O que os agentes aprendem aparece aqui quando alguém precisa decidir.
web-pending-approved = Aprovada:
web-pending-rejected = Rejeitada:
web-pending-conflict = A página mudou depois da proposta, que agora está marcada como conflito.
web-pending-decided-already = Alguém já decidiu sobre esta proposta.
web-pending-signed-out = O seu login terminou. Entre de novo e então decida.
web-pending-failed = A decisão falhou
web-pending-no-answer = O servidor não responde. Verifique a conexão e tente de novo.
web-pending-only-reads = Quem abre estas páginas com o token do servidor só pode ler. Abaixo de cada proposta estão os comandos que decidem sobre ela. Para decidir aqui, crie contas para as pessoas: Documentação, "HTTPS in front of orvane".
