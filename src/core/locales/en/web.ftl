# Human-facing web interface. Technical identifiers and user content stay unchanged.
