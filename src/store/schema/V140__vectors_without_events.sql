-- The vectors of sessions' pages told of their lists of events. They are made anew, of what people and agents said.
DELETE FROM page_embeddings WHERE EXISTS (
  SELECT 1 FROM pages WHERE id = page_id AND path GLOB 'sessions/*' AND instr(body, '## Raw observations'));
