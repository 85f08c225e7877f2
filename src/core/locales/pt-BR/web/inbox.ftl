# Messages that wait for agents, and writing them.

web-inbox-eyebrow = O TRABALHO SEGUE
web-inbox-title = Caixa de entrada dos agentes
web-inbox-viewing = Caixa aberta:
web-inbox-no-project = Crie um projeto para começar a trocar mensagens com agentes.
web-inbox-new = ＋ Nova mensagem
web-inbox-waiting = À espera de agentes
web-inbox-queued = na fila
web-inbox-opening = Abrir uma caixa não recolhe as mensagens dela.
web-inbox-waiting-projects = Projetos com mensagens na fila
web-inbox-none-waiting = Nenhuma mensagem espera por agentes nos projetos que você pode ver.
web-inbox-mailbox = CAIXA DO PROJETO
web-inbox-received = Recebidas
web-inbox-sent = Enviadas
web-inbox-state = Estado da mensagem
web-inbox-all = Todas as mensagens
web-inbox-pending = À espera
web-inbox-claimed = Recolhida
web-inbox-cancelled = Cancelada
web-inbox-editing = Em edição
web-inbox-filter = Filtrar
web-inbox-held = { $count } em edição.
web-inbox-held-note = { $count ->
    [one] Nenhum agente pode recolhê-la até que seja salva ou descartada.
   *[other] Nenhum agente pode recolhê-las até que sejam salvas ou descartadas.
  }
web-inbox-held-show = { $count ->
    [one] Mostrar
   *[other] Mostrar todas
  }
web-inbox-untitled = Mensagem sem título
web-inbox-any-agent = Qualquer agente do projeto
web-inbox-collected-note = Recolhida por um agente. Isso não confirma que o pedido foi atendido.
web-inbox-edit = Editar
web-inbox-held-hint = Retida durante a edição. Nenhum agente pode recolhê-la até que seja salva ou descartada.
web-inbox-resume = Continuar a edição
web-inbox-discard = Descartar alterações
web-inbox-empty = Um momento de calma
web-inbox-empty-state = Nenhuma mensagem desta caixa está neste estado.
web-inbox-empty-received = Este projeto ainda não recebeu mensagens.
web-inbox-empty-sent = Este projeto ainda não enviou mensagens.
web-inbox-empty-advice = Escolha um agente e deixe um pedido claro para a próxima vez que ele olhar a caixa.
web-inbox-pages = Páginas de mensagens
web-inbox-newer = ← Mais novas
web-inbox-older = Mais antigas →
web-inbox-direct = DIRETO A UM AGENTE
web-inbox-compose = Nova mensagem
web-inbox-needs-scripts = Para escrever, este navegador precisa de JavaScript. No terminal, isto faz o mesmo:
web-inbox-from = Do projeto
web-inbox-to = Para o projeto
web-inbox-to-hint = De início, o mesmo projeto. Escolha outro para escrever a outro projeto.
web-inbox-to-agent = Para o agente
web-inbox-select-agent = Escolha um agente registrado…
web-inbox-no-agents = Nenhum agente registrado neste projeto
web-inbox-agents-hint = Aparecem só os agentes registrados no projeto de destino.
web-inbox-no-agents-hint = Ainda não há agentes registrados neste projeto. Capture uma sessão ou escolha outro destino.
web-inbox-token-note = Neste navegador você entrou só para ler. Para enviar esta mensagem, digite de novo um token com acesso de escrita. Ele é apagado depois do envio e nunca é guardado.
web-inbox-token = Token com acesso de escrita
web-inbox-token-hint = Usado só para esta mensagem
web-inbox-subject = Assunto
web-inbox-optional = opcional
web-inbox-subject-hint = O que precisa acontecer?
web-inbox-message = Mensagem
web-inbox-message-hint = Descreva o pedido, o contexto e como é um bom resultado.
web-inbox-plain = Texto simples · segredos são removidos
web-inbox-delivery = Fica na fila até o agente olhar a caixa. Enviar uma mensagem não inicia um agente nem executa o que ela diz.
web-inbox-send = Pôr na fila

web-inbox-sending = Pondo a mensagem na fila…
web-inbox-queued-for = Mensagem na fila para
web-inbox-view-sent = Ver mensagens enviadas →
web-inbox-unconfirmed = O envio não foi confirmado. Veja em Enviadas antes de tentar de novo, para não repetir a mensagem.
web-inbox-expired = Sua sessão expirou. Entre de novo e repita.
web-inbox-refused = O pedido foi recusado.
web-inbox-no-answer = O servidor não respondeu. Recarregue para ver se a alteração foi feita.
web-inbox-editor-note = Esta mensagem fica retida enquanto você a edita. Nenhum agente pode recolhê-la até você salvar ou descartar.
web-inbox-save = Salvar e devolver à fila
web-inbox-saving = Salvando…
web-inbox-returning = Devolvendo à fila…

web-inbox-error-stale = Recarregue a caixa de entrada e tente de novo.
web-inbox-error-agent = Escolha um agente registrado.
web-inbox-error-no-session = Esse agente não tem sessões registradas no projeto de destino.
web-inbox-error-length = Escreva uma mensagem de até 8.000 caracteres e um assunto de até 200 caracteres.
web-inbox-error-full = Esta caixa está cheia. Antes, um agente precisa recolher as mensagens que esperam.
web-inbox-error-not-queued = A mensagem não entrou na fila. Verifique o acesso ao projeto e as regras de admissão de mensagens.
web-inbox-error-id = Isso não é o id de uma mensagem.
web-inbox-error-elsewhere = Essa mensagem não está nesta caixa.
web-inbox-error-sender = Você não pode editar mensagens de um projeto em que não pode escrever.
web-inbox-error-collected = Um agente já recolheu esta mensagem, ou ela não está mais na fila.
web-inbox-error-not-held = Esta mensagem não está mais em edição.
web-inbox-error-not-saved = A mensagem não foi salva. Verifique o acesso ao projeto e as regras de admissão de mensagens.
