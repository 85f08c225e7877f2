-- Joins with the latest pages read these alone: without them, counting the links of 100,000 pages
-- takes eight seconds in place of a sixth of one.
CREATE INDEX idx_pages_latest_id ON pages(id, is_latest) WHERE is_latest = 1;
CREATE INDEX idx_pages_blank ON pages(id, is_latest) WHERE is_latest = 1 AND TRIM(body) = '';
