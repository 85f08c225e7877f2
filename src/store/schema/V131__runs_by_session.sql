-- Each event of a session that may be in a workstream asks for its run.
CREATE INDEX idx_managed_runs_session ON managed_runs(native_session_id, agent_kind);
