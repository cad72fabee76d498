import { sessionKeyOf } from '@pelmoria/contract'
import { openDb } from '../src/core'

const MINUTE_MS = 60_000
/** The engine archives a conversation that has rested for this long. */
const ARCHIVED_AFTER_MS = 3 * 24 * 60 * MINUTE_MS

/**
 * Adds idle conversations to a project, last used first, and returns their keys. In every twenty, one was handed over
 * to the conversation before it, and one is a thread of the conversation before it. `file` is the database, and `overMs`
 * the time over which the conversations are spread.
 */
export const fillProject = (
  file: string,
  { id: projectId, dir }: { id: string; dir: string },
  count: number,
  now = Date.now(),
  overMs = count * MINUTE_MS,
): string[] => {
  const db = openDb(file)
  const session = db.prepare(
    `INSERT INTO sessions (key, kind, cwd, project_id, updated_at, title, provider_session_id, archived_at, workflow_mode, code_mode)
     VALUES (?, 'project', ?, ?, ?, ?, ?, ?, 2, 2)`,
  )
  const message = db.prepare(
    `INSERT INTO messages (id, session_key, role, text, ts) VALUES (?, ?, 'assistant', '답이에요', ?)`,
  )
  const turn = db.prepare(
    'INSERT INTO turns (id, session_key, status, started_at, ended_at) VALUES (?, ?, ?, ?, ?)',
  )
  const brief = db.prepare(
    `INSERT INTO session_brief (session_key, done, next, needs_me, at, source_updated_at)
     VALUES (?, '시험을 모두 고쳤어요', '배포할 차례예요', 0, ?, ?)`,
  )
  const subagent = db.prepare(
    `INSERT INTO subagents (session_key, id, title, prompt, status, started_at, ended_at)
     VALUES (?, ?, '오류 찾기', '찾아 줘', 'done', ?, ?)`,
  )
  const handoff = db.prepare(
    `INSERT INTO handoffs (from_key, to_key, status, created_at) VALUES (?, ?, 'done', ?)`,
  )
  const thread = db.prepare(
    `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, created_at)
     VALUES (?, ?, ?, ?, '화면 고치기', ?)`,
  )
  const report = db.prepare(
    `INSERT INTO coordinator_reports (id, thread, turn_id, status, answer, origin, ended_at, read_at)
     VALUES (@id, @thread, @turn, 'done', '다 했어요', 'owner', @at, @at)`,
  )
  const keys = Array.from({ length: count }, (_, i) => sessionKeyOf('project', `${projectId}-${i}`))
  db.transaction(() => {
    for (const [i, key] of keys.entries()) {
      const at = now - Math.round((i * overMs) / count)
      const archivedAt = at + ARCHIVED_AFTER_MS
      session.run(key, dir, projectId, at, `대화 ${i}`, `record-${i}`, archivedAt < now ? archivedAt : null)
      for (const place of [0, 1, 2]) {
        message.run(`${key}/${place}`, key, at - 2 + place)
        turn.run(`${key}/${place}`, key, 'done', at - 2 + place, at)
      }
      brief.run(key, at, at)
      if (i % 4 === 0) subagent.run(key, `${key}/agent`, at, at)
      const before = keys[i - 1]
      if (before && i % 20 === 10) handoff.run(key, before, at)
      if (before && i % 20 === 15) {
        thread.run(`${key}/thread`, before, key, projectId, at)
        report.run({ id: `${key}/report`, thread: `${key}/thread`, turn: `${key}/2`, at })
      }
    }
  })()
  db.close()
  return keys
}
