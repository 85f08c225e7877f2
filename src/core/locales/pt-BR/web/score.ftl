# Por que uma página está onde está.

web-score-summary = Posição { $position } · ordem { $rank } · soma { $fused } · autoridade { $authority }
web-score-rerank = reordenação { $score }
web-score-source = Fonte
web-score-rank = Lugar
web-score-raw = Valor
web-score-contribution = Contribuição
web-score-entities = Entidades encontradas: { $names }
web-score-through = Encontrada através de: { $page }
