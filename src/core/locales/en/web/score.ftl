# Why a page stands where it does.

web-score-summary = Position { $position } · rank { $rank } · fused { $fused } · authority { $authority }
web-score-rerank = rerank { $score }
web-score-source = Stream
web-score-rank = Rank
web-score-raw = Raw score
web-score-contribution = RRF contribution
web-score-entities = Matched entities: { $names }
web-score-through = Reached through: { $page }
