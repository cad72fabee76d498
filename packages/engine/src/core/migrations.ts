/**
 * The changes of the database, one script for each version. Existing databases depend on them: never change a released
 * script, and add new ones at the end.
 */
export const migrations: readonly string[] = [
  // 1
  `
  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    label TEXT NOT NULL,
    email TEXT NOT NULL,
    dir TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'standby',
    limited_until INTEGER,
    created_at INTEGER NOT NULL
  );
  CREATE TABLE settings (
    key TEXT PRIMARY KEY,
    value TEXT NOT NULL
  );
  CREATE TABLE sessions (
    key TEXT PRIMARY KEY,
    kind TEXT NOT NULL,
    provider_session_id TEXT,
    cwd TEXT NOT NULL,
    account_id TEXT
  );
  CREATE TABLE turns (
    id TEXT PRIMARY KEY,
    session_key TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('running', 'done', 'failed', 'interrupted')),
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    switch_count INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE messages (
    id TEXT PRIMARY KEY,
    session_key TEXT NOT NULL,
    role TEXT NOT NULL,
    text TEXT NOT NULL,
    meta TEXT,
    ts INTEGER NOT NULL
  );
  CREATE INDEX messages_session_ts ON messages (session_key, ts);
  CREATE TABLE approvals (
    id TEXT PRIMARY KEY,
    session_key TEXT NOT NULL,
    tool TEXT NOT NULL,
    summary TEXT NOT NULL,
    input TEXT,
    status TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    decided_at INTEGER
  );
  CREATE TABLE events (
    ts INTEGER NOT NULL,
    kind TEXT NOT NULL,
    session_key TEXT,
    detail TEXT NOT NULL
  );
  `,
  // 2
  `
  CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    dir TEXT NOT NULL UNIQUE,
    created_at INTEGER NOT NULL
  );
  ALTER TABLE sessions ADD COLUMN project_id TEXT;
  ALTER TABLE sessions ADD COLUMN title TEXT;
  ALTER TABLE sessions ADD COLUMN updated_at INTEGER;
  CREATE INDEX sessions_project ON sessions (project_id, updated_at);
  `,
  // 3
  `
  CREATE TABLE meetings (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    status TEXT NOT NULL,
    source TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    duration_sec REAL NOT NULL,
    minutes_path TEXT,
    error TEXT
  );
  CREATE INDEX meetings_started ON meetings (started_at);
  `,
  // 4
  `
  CREATE TABLE check_runs (
    id TEXT PRIMARY KEY,
    check_id TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('running', 'done', 'failed', 'skipped', 'interrupted')),
    trigger TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    error TEXT,
    held TEXT,
    delivered_at INTEGER
  );
  CREATE INDEX check_runs_check ON check_runs (check_id, started_at);
  `,
  // 5
  `
  CREATE TABLE room_requests (
    id TEXT PRIMARY KEY,
    room_id TEXT NOT NULL,
    session_key TEXT NOT NULL,
    prompt TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('running', 'owed', 'answered', 'failed')),
    outcome TEXT,
    answer TEXT,
    claimed_at INTEGER NOT NULL,
    ended_at INTEGER
  );
  CREATE TABLE room_approval_links (
    local_id TEXT PRIMARY KEY,
    remote_id TEXT NOT NULL UNIQUE,
    request_id TEXT NOT NULL
  );
  `,
  // 6
  `
  CREATE TABLE subagents (
    session_key TEXT NOT NULL,
    id TEXT NOT NULL,
    provider_session_id TEXT,
    child_id TEXT,
    title TEXT NOT NULL,
    agent_type TEXT,
    prompt TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('running', 'done', 'failed', 'stopped')),
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    PRIMARY KEY (session_key, id)
  );
  `,
  // 7
  `ALTER TABLE turns ADD COLUMN origin TEXT;`,
  // 8
  `
  CREATE TABLE image_spend (
    at INTEGER NOT NULL,
    day TEXT NOT NULL,
    session_key TEXT,
    run_id TEXT NOT NULL,
    node_id TEXT NOT NULL,
    usd REAL NOT NULL,
    origin TEXT NOT NULL CHECK (origin IN ('here', 'remote'))
  );
  CREATE INDEX image_spend_day ON image_spend (day);
  CREATE INDEX image_spend_session ON image_spend (session_key);
  `,
  // 9
  `
  CREATE TABLE tax_income (
    id TEXT PRIMARY KEY,
    date TEXT NOT NULL,
    payer TEXT NOT NULL,
    gross INTEGER NOT NULL,
    withheld INTEGER NOT NULL,
    memo TEXT NOT NULL,
    source TEXT NOT NULL CHECK (source IN ('manual', 'ai')),
    confirmed INTEGER NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX tax_income_date ON tax_income (date);
  CREATE TABLE tax_payment (
    id TEXT PRIMARY KEY,
    date TEXT NOT NULL,
    kind TEXT NOT NULL CHECK (kind IN ('pension', 'health', 'income-tax', 'interim', 'other')),
    amount INTEGER NOT NULL,
    memo TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX tax_payment_date ON tax_payment (date);
  `,
  // 10
  `
  CREATE TABLE workflows (
    session_key TEXT NOT NULL,
    id TEXT NOT NULL,
    run_id TEXT,
    child_id TEXT,
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('running', 'done', 'failed', 'stopped')),
    progress TEXT,
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    PRIMARY KEY (session_key, id)
  );
  ALTER TABLE sessions ADD COLUMN workflow_mode INTEGER NOT NULL DEFAULT 0;
  `,
  // 11
  `
  CREATE TABLE card (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL DEFAULT '',
    company TEXT NOT NULL DEFAULT '',
    department TEXT NOT NULL DEFAULT '',
    position TEXT NOT NULL DEFAULT '',
    mobile TEXT NOT NULL DEFAULT '',
    tel TEXT NOT NULL DEFAULT '',
    fax TEXT NOT NULL DEFAULT '',
    email TEXT NOT NULL DEFAULT '',
    address TEXT NOT NULL DEFAULT '',
    homepage TEXT NOT NULL DEFAULT '',
    memo TEXT NOT NULL DEFAULT '',
    image TEXT,
    reader TEXT NOT NULL CHECK (reader IN ('clova', 'claude', 'manual')),
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE INDEX card_updated ON card (updated_at);
  `,
  // 12
  `
  CREATE TABLE mail_item (
    account_id TEXT NOT NULL,
    message_id TEXT NOT NULL,
    thread_id TEXT NOT NULL,
    state TEXT NOT NULL CHECK (state IN (
      'new', 'reading', 'read', 'drafted', 'sending', 'sent', 'ignored', 'answered-elsewhere', 'failed', 'capped'
    )),
    from_addr TEXT NOT NULL DEFAULT '',
    subject TEXT NOT NULL DEFAULT '',
    received_at INTEGER NOT NULL,
    draft_id TEXT,
    draft_version INTEGER NOT NULL DEFAULT 0,
    draft_hash TEXT,
    draft_body TEXT,
    reply_to TEXT,
    approval_id TEXT,
    summary TEXT,
    category TEXT,
    tries INTEGER NOT NULL DEFAULT 0,
    error TEXT,
    notified_at INTEGER,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (account_id, message_id)
  );
  CREATE INDEX mail_item_state ON mail_item (state, created_at);
  CREATE TABLE mail_account (
    account_id TEXT PRIMARY KEY,
    enabled INTEGER NOT NULL DEFAULT 0,
    daily_cap INTEGER NOT NULL DEFAULT 50,
    tone TEXT NOT NULL DEFAULT '',
    history_id TEXT,
    owner_label_id TEXT,
    other_pc TEXT,
    capped_day TEXT,
    capped_count INTEGER NOT NULL DEFAULT 0,
    enabled_at INTEGER,
    updated_at INTEGER NOT NULL
  );
  `,
  // 13
  `
  CREATE TABLE session_brief (
    session_key TEXT PRIMARY KEY,
    done TEXT NOT NULL,
    next TEXT NOT NULL,
    needs_me INTEGER NOT NULL,
    at INTEGER NOT NULL,
    source_updated_at INTEGER NOT NULL
  );
  ALTER TABLE sessions ADD COLUMN archived_at INTEGER;
  `,
  // 14
  `ALTER TABLE turns ADD COLUMN tag TEXT;`,
  // 15
  `
  ALTER TABLE sessions ADD COLUMN coordinator INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE coordinator_threads (
    id TEXT PRIMARY KEY,
    coordinator TEXT,
    session_key TEXT NOT NULL UNIQUE,
    project_id TEXT NOT NULL,
    title TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    removed_at INTEGER
  );
  CREATE INDEX coordinator_threads_coordinator ON coordinator_threads (coordinator, created_at);
  CREATE TABLE coordinator_reports (
    id TEXT PRIMARY KEY,
    thread TEXT NOT NULL,
    turn_id TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('done', 'failed', 'interrupted')),
    answer TEXT,
    origin TEXT NOT NULL,
    ended_at INTEGER NOT NULL,
    read_at INTEGER
  );
  CREATE INDEX coordinator_reports_thread ON coordinator_reports (thread, ended_at);
  `,
  // 16
  `
  ALTER TABLE subagents ADD COLUMN tag TEXT;
  ALTER TABLE workflows ADD COLUMN tag TEXT;
  `,
  // 17
  `
  CREATE TABLE handoffs (
    from_key TEXT PRIMARY KEY,
    to_key TEXT,
    status TEXT NOT NULL CHECK (status IN ('writing', 'done', 'failed', 'skipped')),
    created_at INTEGER NOT NULL
  );
  ALTER TABLE sessions ADD COLUMN handoff_note TEXT;
  `,
  // 18
  `ALTER TABLE sessions ADD COLUMN handoff_autostart INTEGER;`,
  // 19
  `
  CREATE TABLE network_messages (
    id TEXT PRIMARY KEY,
    dir TEXT NOT NULL CHECK (dir IN ('out', 'in')),
    peer TEXT NOT NULL,
    body TEXT NOT NULL,
    at INTEGER NOT NULL,
    state TEXT,
    note TEXT,
    seen_at INTEGER
  );
  CREATE INDEX network_messages_peer ON network_messages (peer, at);
  `,
  // 20
  `
  ALTER TABLE room_requests ADD COLUMN files TEXT;
  ALTER TABLE room_requests ADD COLUMN files_state TEXT;
  ALTER TABLE room_requests ADD COLUMN answer_id TEXT;
  ALTER TABLE room_requests ADD COLUMN files_msg TEXT;
  ALTER TABLE room_requests ADD COLUMN files_tries INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE room_requests ADD COLUMN files_changed TEXT;
  `,
  // 21
  `
  ALTER TABLE sessions ADD COLUMN code_mode INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE sessions ADD COLUMN code_mode_active INTEGER;
  `,
  // 22
  `ALTER TABLE sessions ADD COLUMN workflow_auto_on INTEGER NOT NULL DEFAULT 0;`,
  // 23
  `ALTER TABLE sessions ADD COLUMN code_mode_auto INTEGER NOT NULL DEFAULT 0;`,
  // 24
  `
  CREATE TABLE remote_out (
    id TEXT PRIMARY KEY,
    coordinator TEXT NOT NULL,
    to_address TEXT NOT NULL,
    machine TEXT NOT NULL,
    project TEXT NOT NULL,
    title TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    reported_at INTEGER
  );
  CREATE TABLE remote_in (
    msg_id TEXT PRIMARY KEY,
    request TEXT NOT NULL,
    from_address TEXT NOT NULL,
    own INTEGER NOT NULL,
    project_id TEXT,
    title TEXT NOT NULL,
    from_title TEXT NOT NULL,
    task TEXT NOT NULL,
    state TEXT NOT NULL,
    card TEXT,
    session_key TEXT,
    created_at INTEGER NOT NULL,
    reported_at INTEGER,
    report_status TEXT,
    report_answer TEXT
  );
  `,
  // 25
  `ALTER TABLE sessions ADD COLUMN provider TEXT NOT NULL DEFAULT 'claude';`,
  // 26
  `ALTER TABLE sessions ADD COLUMN provider_model TEXT;`,
  // 27
  `ALTER TABLE sessions ADD COLUMN beta INTEGER NOT NULL DEFAULT 0;`,
  // 28
  `
  CREATE TABLE held_messages (
    msg_id TEXT PRIMARY KEY REFERENCES messages (id) ON DELETE CASCADE,
    session_key TEXT NOT NULL,
    text TEXT NOT NULL,
    images TEXT NOT NULL,
    projects TEXT
  );
  `,
  // 29
  `ALTER TABLE sessions ADD COLUMN starred INTEGER NOT NULL DEFAULT 0;`,
  // 30
  `ALTER TABLE projects ADD COLUMN starred INTEGER NOT NULL DEFAULT 0;`,
  // 31
  `
  ALTER TABLE projects ADD COLUMN pm_session_key TEXT;
  CREATE TABLE pm_events (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    key TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    read_at INTEGER,
    UNIQUE (project_id, kind, key)
  );
  CREATE INDEX pm_events_unread ON pm_events (project_id, read_at);
  CREATE TABLE pm_asks (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    approval_id TEXT NOT NULL UNIQUE,
    asked_in TEXT NOT NULL,
    question TEXT NOT NULL,
    options TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('open', 'answered', 'declined')),
    answer TEXT,
    answered_at INTEGER,
    read_at INTEGER
  );
  CREATE INDEX pm_asks_project ON pm_asks (project_id, status);
  `,
  // 32
  `ALTER TABLE projects ADD COLUMN pm_off INTEGER NOT NULL DEFAULT 0;`,
  // 33
  `ALTER TABLE projects ADD COLUMN urgent INTEGER NOT NULL DEFAULT 0;`,
  // 34
  `
  CREATE TABLE nudge_state (
    item_key TEXT PRIMARY KEY,
    snooze_until INTEGER,
    dismissed_at INTEGER,
    last_nudged_at INTEGER,
    nudge_count INTEGER NOT NULL DEFAULT 0
  );
  `,
  // 35
  `
  ALTER TABLE held_messages ADD COLUMN tag TEXT;
  ALTER TABLE held_messages ADD COLUMN origin TEXT NOT NULL DEFAULT 'owner';
  ALTER TABLE held_messages ADD COLUMN keep_until INTEGER;
  CREATE TABLE late_calls (
    approval_id TEXT PRIMARY KEY REFERENCES approvals (id) ON DELETE CASCADE,
    origin TEXT NOT NULL,
    cwd TEXT NOT NULL
  );
  `,
  // 36
  `
  ALTER TABLE image_spend ADD COLUMN state TEXT NOT NULL DEFAULT 'booked'
    CHECK (state IN ('promised', 'begun', 'booked'));
  ALTER TABLE image_spend ADD COLUMN clip TEXT;
  CREATE INDEX image_spend_open ON image_spend (state) WHERE state <> 'booked';
  CREATE INDEX image_spend_step ON image_spend (run_id, node_id);
  `,
  // 37
  `CREATE INDEX turns_session ON turns (session_key, started_at);`,
  // 38
  `
  CREATE INDEX approvals_session ON approvals (session_key);
  CREATE INDEX approvals_pending ON approvals (created_at) WHERE status = 'pending';
  `,
  // 39
  `ALTER TABLE coordinator_threads ADD COLUMN origin TEXT;`,
  // 40
  `
  ALTER TABLE room_requests ADD COLUMN message TEXT;
  CREATE INDEX room_requests_status ON room_requests (status, files_state);
  `,
]
