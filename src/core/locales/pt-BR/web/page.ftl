# Uma página da wiki: o que ela diz, e em que se apoia.

web-page-pinned = fixada
web-page-expired = expirada
web-page-updated = Atualizada
web-page-created = Criada
web-page-history = Histórico
web-page-supersedes = Substitui
web-page-last-edited-by = Última edição de
web-page-navigation = Navegação da página
web-page-on-this-page = Nesta página
web-page-cited-by = Citada por
web-page-no-links-here = Nenhuma página aponta para cá ainda.
web-page-cites = Cita
web-page-and-more = e mais { $count }
web-page-evidence = Fontes da página
web-page-evidence-and-validity = Fontes e validade
web-page-version = Versão
web-page-evidence-note = As fontes valem para esta versão indexada. Uma citação registrada não prova que algo é verdade.
web-page-expiration = Validade
web-page-no-expiration = Sem prazo registrado; a validade não é verificada por ninguém.
web-page-expired-note = · Expirada: fora das buscas normais, à espera da limpeza.
web-page-sources = Fontes legíveis
web-page-citations = { $count ->
    [one] 1 citação registrada.
   *[other] { $count } citações registradas.
  } Sem registro quer dizer desconhecido, não infundado. Fontes podem estar indisponíveis, ser privadas ou já ter sido apagadas.
web-page-evidence-pages = Páginas de fontes
web-page-newer-sources = ← Fontes mais novas
web-page-older-sources = Fontes mais antigas →
web-page-observation = Observação { $id }
web-page-session = Sessão { $id }
web-page-no-source = Citação registrada; sem ligação verificável com a fonte
web-page-contradictions = Contradições declaradas
web-page-contradictions-note = { $count } ligações legíveis; no máximo 20 aparecem. São relações declaradas, não um julgamento. A ausência delas não prova coerência.
web-page-contradicts = Esta página contradiz
web-page-contradicted-by = Contradita por
web-page-why-retrieved = Por que esta página foi encontrada?
web-page-query = Busca:
web-page-search-again = Buscar com este contexto ↗
web-page-opened-directly = Aberta diretamente: não houve busca. Um endereço aberto assim não diz por que a página seria encontrada.
web-page-explain = Explicar de novo
web-page-explain-note = A busca que levou até aqui está no endereço. Peça a explicação para ver a ordem de agora; os modelos configurados podem ser consultados.
web-page-found-again = Calculado agora, com o índice, as permissões e os modelos atuais. Não é um retrato da busca original.
web-page-not-found-again = Calculado agora: esta página não está mais entre os resultados. Ela pode ter mudado ou expirado.
web-page-found-by-words = Calculado agora: busca só por palavras em todos os projetos, posição { $position }. Ela não tem outra explicação.
