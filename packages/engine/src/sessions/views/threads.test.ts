/*
 * Leads one thread from failed through slot, working, waiting and done to removed, comparing what
 * its coordinator lists with what the thread says of itself. The link and the reports are written
 * straight into the tables. A restart in between checks that the state can be told from the tables
 * alone.
 */
import { expect, test } from 'vitest'
import { FULL, ROOMY, restart, setUp } from '../../../testing/manager-fixture'

test('a coordinator and its threads know of each other, and what a thread is at', async () => {
  const own = setUp()
  const { manager, db, clock, world, approvals } = own
  const coordinator = manager.create('p1')
  const thread = manager.create('p1')
  expect(coordinator.view()).toMatchObject({ coordinator: true, tags: true })
  expect(manager.zun.view().coordinator).toBeUndefined()

  const open = db.prepare(
    `INSERT INTO coordinator_threads (id, coordinator, session_key, project_id, title, created_at)
     VALUES (?, ?, ?, 'p1', '간판', 0)`,
  )
  open.run('th', coordinator.key, thread.key)
  const report = (status: string, at: number) =>
    db
      .prepare(
        `INSERT INTO coordinator_reports (id, thread, turn_id, status, origin, ended_at)
         VALUES (?, 'th', 't', ?, 'owner', ?)`,
      )
      .run(String(at), status, at)
  // Works only while the thread is not removed: after that its view has no `threadOf` to compare
  // with the list.
  const state = () => {
    const [seen] = manager.threads(coordinator.key)
    expect(thread.view().threadOf?.state).toBe(seen?.state)
    return seen?.state
  }

  expect(state()).toBe('failed') // the thread has neither work nor a report
  for (const busy of [coordinator, manager.create('p1')]) await own.talk(busy, false)
  world.memory = FULL
  // The tag matches the row "th", which makes this turn count as work for the coordinator. With
  // another tag the state would still come from the reports and stay "failed".
  thread.send('글자를 골라 줘', { tag: 'thread:th', network: 'coordinated' })
  expect(state()).toBe('slot')
  world.memory = ROOMY
  await clock.advance(30_000)
  expect(state()).toBe('working')
  // Nobody answers this approval, so it still counts in `asking` after the turn has ended, when
  // the state no longer depends on it.
  approvals.create(thread.key, 'Bash', '', {})
  expect(state()).toBe('waiting')
  expect(thread.view()).toMatchObject({ threadOf: { key: coordinator.key, title: '안녕', projectId: 'p1' } })
  expect(thread.view().coordinator).toBeUndefined()

  own.agents.at(-1)?.answer('골랐어요')
  await clock.advance(0)
  report('failed', 1)
  report('interrupted', 2)
  // The report with the later time, 2, decides. Its status "interrupted" counts as done, since
  // only a failed or missing report gives "failed".
  expect(state()).toBe('done')
  expect(manager.threads(coordinator.key)).toMatchObject([{ key: thread.key, lastReportAt: 2, asking: 1 }])
  const again = restart(own).manager
  expect((await again.lists.all('p1')).find(({ key }) => key === thread.key)?.threadOf?.state).toBe('done')
  expect(again.threads(coordinator.key)).toMatchObject([{ key: thread.key, state: 'done' }])
  // Listing the threads does not load them, since a coordinator may have hundreds.
  expect(again.sessions.map(({ key }) => key)).not.toContain(thread.key)

  db.prepare('UPDATE coordinator_threads SET removed_at = 1').run()
  // A removed thread stays in the list, but its open approval is no longer counted: `asking` drops
  // from 1 to 0.
  expect(manager.threads(coordinator.key)).toMatchObject([{ state: 'removed', asking: 0 }])
  expect(thread.view()).not.toMatchObject({ threadOf: expect.anything() })
  expect(() => manager.threads('project:none')).toThrow('대화를 찾을 수 없어요')
})
