/*
 * Prepares statements for the `subagents` and `workflows` tables and wraps them in methods that
 * work within one session key. A task is inserted as running, and later updates match it only
 * while it still is, so a task that has left that status is not changed again. Ending and stopping
 * run the same UPDATE on both tables, because the caller does not say which one holds the task.
 * The checks for running tasks and tags also span both, while the lists are read per table.
 */
import type { BackgroundStatus } from '@pelmoria/contract'
import type { Statements } from '../../core'

/**
 * Field names equal the column names, since the rows come from `SELECT *` without aliases. At run
 * time they also carry columns that the types leave out, such as `tag`.
 */
interface BackgroundRow {
  id: string
  child_id: string | null
  status: BackgroundStatus
  started_at: number
}

export interface SubagentRow extends BackgroundRow {
  provider_session_id: string | null
  title: string
  agent_type: string | null
  prompt: string
}

export interface WorkflowRow extends BackgroundRow {
  name: string
  description: string
  progress: string | null
  ended_at: number | null
}

interface Started {
  id: string
  childId: string | null
  tag: string | null
  at: number
}

interface StartedSubagent extends Started {
  providerSessionId: string | null
  title: string
  agentType: string | null
  prompt: string
}

interface StartedWorkflow extends Started {
  runId: string | null
  name: string
  description: string
}

/** Sub-agents and workflows that agents have started. */
export const backgroundRows = (db: Statements) => {
  // OR IGNORE drops a row that would break a unique constraint without an error, so a repeated
  // start cannot set such a task back to running.
  const addSubagent = db.prepare<[{ sessionKey: string } & StartedSubagent]>(
    `INSERT OR IGNORE INTO subagents
       (session_key, id, provider_session_id, child_id, title, agent_type, prompt, status, started_at, tag)
     VALUES (@sessionKey, @id, @providerSessionId, @childId, @title, @agentType, @prompt, 'running', @at, @tag)`,
  )
  const addWorkflow = db.prepare<[{ sessionKey: string } & StartedWorkflow]>(
    `INSERT OR IGNORE INTO workflows
       (session_key, id, run_id, child_id, name, description, status, started_at, tag)
     VALUES (@sessionKey, @id, @runId, @childId, @name, @description, 'running', @at, @tag)`,
  )
  const progress = db.prepare<[string, string, string]>(
    `UPDATE workflows SET progress = ? WHERE session_key = ? AND id = ? AND status = 'running'`,
  )
  const subagents = db.prepare<[string], SubagentRow>(
    'SELECT * FROM subagents WHERE session_key = ? ORDER BY started_at, rowid',
  )
  const subagent = db.prepare<[string, string], SubagentRow>(
    'SELECT * FROM subagents WHERE session_key = ? AND id = ?',
  )
  const workflows = db.prepare<[string], WorkflowRow>(
    'SELECT * FROM workflows WHERE session_key = ? ORDER BY started_at, rowid',
  )
  // LIMIT 1 applies to the whole union, so one running task in either table is enough. A null
  // `child_id` never matches, because `=` with NULL is not true in SQL.
  const anyRunning = db
    .prepare<[{ sessionKey: string; childId: string }], number>(
      `SELECT 1 FROM subagents WHERE session_key = @sessionKey AND child_id = @childId AND status = 'running'
       UNION ALL
       SELECT 1 FROM workflows WHERE session_key = @sessionKey AND child_id = @childId AND status = 'running'
       LIMIT 1`,
    )
    .pluck()
  // UNION ALL keeps two tasks with equal time and tag as two entries. The bound is inclusive: with
  // `since` 200, a task started at 200 is returned.
  const runningSince = db.prepare<
    [{ sessionKey: string; since: number }],
    { at: number; tag: string | null }
  >(
    `SELECT started_at AS at, tag FROM subagents
       WHERE session_key = @sessionKey AND status = 'running' AND started_at >= @since
     UNION ALL
     SELECT started_at AS at, tag FROM workflows
       WHERE session_key = @sessionKey AND status = 'running' AND started_at >= @since
     ORDER BY at`,
  )
  // UNION merges equal tags across both tables, and null appears at most once. The end bound is
  // strict: with `since` 500, a task that ended at 500 is left out and one that ended at 501 is
  // kept.
  const tagsSince = db
    .prepare<[{ sessionKey: string; childId: string; since: number }], string | null>(
      `SELECT tag FROM subagents
         WHERE session_key = @sessionKey AND child_id = @childId AND (status = 'running' OR ended_at > @since)
       UNION
       SELECT tag FROM workflows
         WHERE session_key = @sessionKey AND child_id = @childId AND (status = 'running' OR ended_at > @since)`,
    )
    .pluck()
  // `setAndWhere` must already contain a WHERE, as the status condition is appended with AND. It
  // becomes part of the SQL itself, so values belong in the ? parameters.
  const updateRunning = <Params extends unknown[]>(setAndWhere: string) => {
    const both = ['subagents', 'workflows'].map((table) =>
      db.prepare<Params>(`UPDATE ${table} SET ${setAndWhere} AND status = 'running'`),
    )
    // `map` runs both statements before `some` looks at the counts. Calling `run` inside `some`
    // would skip `workflows` whenever a sub-agent had changed.
    return (...params: Params): boolean =>
      both.map((statement) => statement.run(...params).changes).some((changes) => changes > 0)
  }
  const end = updateRunning<[BackgroundStatus, number, string, string]>(
    'status = ?, ended_at = ? WHERE session_key = ? AND id = ?',
  )
  const stopOfChild = updateRunning<[number, string, string]>(
    `status = 'stopped', ended_at = ? WHERE session_key = ? AND child_id = ?`,
  )
  const stopSince = updateRunning<[number, string, number]>(
    `status = 'stopped', ended_at = ? WHERE session_key = ? AND started_at >= ?`,
  )

  return {
    addSubagent(sessionKey: string, subagent: StartedSubagent): void {
      addSubagent.run({ sessionKey, ...subagent })
    },
    addWorkflow(sessionKey: string, workflow: StartedWorkflow): void {
      addWorkflow.run({ sessionKey, ...workflow })
    },
    /** Returns whether a running task was changed, like the other updates. */
    setProgress(sessionKey: string, id: string, text: string): boolean {
      return progress.run(text, sessionKey, id).changes > 0
    },
    // If a task was stopped at 500, a later call with 600 returns false and leaves 500 in place.
    end(sessionKey: string, id: string, status: BackgroundStatus, at: number): boolean {
      return end(status, at, sessionKey, id)
    },
    markChildTasksStopped(sessionKey: string, childId: string, at: number): boolean {
      return stopOfChild(at, sessionKey, childId)
    },
    // Covers the tasks of the whole session, whatever their child.
    markTasksStoppedSince(sessionKey: string, since: number, at: number): boolean {
      return stopSince(at, sessionKey, since)
    },
    anyRunning(sessionKey: string, childId: string): boolean {
      return anyRunning.get({ sessionKey, childId }) !== undefined
    },
    /** Tasks that are stored as running and started at or after `since`, earliest first. */
    runningSince(sessionKey: string, since: number): { at: number; tag: string | null }[] {
      return runningSince.all({ sessionKey, since })
    },
    /** The distinct tags of the child's tasks that are running or ended after `since`. */
    tagsSince(sessionKey: string, childId: string, since: number): (string | null)[] {
      return tagsSince.all({ sessionKey, childId, since })
    },
    subagents(sessionKey: string): SubagentRow[] {
      return subagents.all(sessionKey)
    },
    subagent(sessionKey: string, id: string): SubagentRow | undefined {
      return subagent.get(sessionKey, id)
    },
    workflows(sessionKey: string): WorkflowRow[] {
      return workflows.all(sessionKey)
    },
  }
}
