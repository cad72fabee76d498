/*
 * Tests which login a brief is written on, with a fake clock and a `run` that starts no program.
 * Each answer carries the name of the login it ran on, so the expectations show the choice
 * directly. `full` decides what `run` reports, while the writer keeps its own memory of limited
 * logins, and the tests change the two separately.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { FakeClock } from '../../../testing/fake-clock'
import { tempAccounts, writeLogin } from '../../../testing/logins'
import { tempDb, tempFolder } from '../../../testing/temp-db'
import { briefWriter } from './brief-writer'
import type { BriefAnswer } from './write-brief'

const HOUR = 60 * 60_000
const NOTHING = { project: '', title: '', messages: [], todos: [] }

/**
 * Each brief's text is the name of the login that wrote it. Logins in `full` report that they have reached their limit.
 */
const setUp = async (owners: string[] = []) => {
  const clock = new FakeClock()
  const accounts = tempAccounts(tempDb(), clock)
  const ids: Record<string, string> = {}
  for (const owner of owners) ids[owner] = (await accounts.add(writeLogin(owner))).id
  // The value is the time at which the limit ends, or null when the login reports none.
  const full = new Map<string, number | null>()
  const write = briefWriter({
    accounts,
    clock,
    ownAccountDir: '/own',
    folder: join(tempFolder(), 'brief'),
    run: async ({ accountDir }): Promise<BriefAnswer> => {
      // Translates the folder back to a login name. The own login is not among `owners`, so its
      // folder '/own' serves as its name.
      const name = owners.find((owner) => accounts.dirOf(ids[owner] ?? '') === accountDir) ?? accountDir
      const resetsAt = full.get(name)
      // Compares with undefined because null also stands for a limited login.
      if (resetsAt !== undefined) return { ok: false, error: 'rate_limit', limited: { resetsAt } }
      return { ok: true, done: name, next: '', needsMe: false }
    },
  })
  const on = async (owner: string | null) => {
    const answer = await write(NOTHING, { accountId: owner && (ids[owner] ?? null) })
    return answer.ok ? answer.done : answer.error
  }
  return { clock, accounts, ids, full, on }
}

test('without further logins a brief is written on the own one, except while that is limited', async () => {
  const { clock, full, on } = await setUp()
  expect(await on(null)).toBe('/own')
  full.set('/own', null)
  expect(await on(null)).toBe('rate_limit')
  // From here on `run` would succeed, so the next refusal comes from the writer's memory alone.
  full.clear()
  // A limit without a reset time holds for five hours: one millisecond earlier the login is still
  // skipped, and at five hours it is used again.
  await clock.advance(5 * HOUR - 1)
  expect(await on(null)).toBe('no usable account')
  await clock.advance(1)
  expect(await on(null)).toBe('/own')
})

test("the conversation's own login comes first, and another one only where switching is allowed", async () => {
  const { clock, accounts, ids, full, on } = await setUp(['ann', 'ben'])
  expect([await on('ben'), await on(null)]).toEqual(['ben', 'ann'])

  full.set('ben', clock.now() + HOUR)
  // The first call still runs on ben and reports the limit; the second skips ben and moves to ann.
  expect([await on('ben'), await on('ben')]).toEqual(['rate_limit', 'ann'])
  accounts.setAuto(false)
  // ann is usable, but with switching off she may not stand in for ben.
  expect(await on('ben')).toBe('no usable account')
  full.clear()
  await clock.advance(HOUR)
  expect(await on('ben')).toBe('ben')
  accounts.markNeedsCheck(ids.ben ?? '')
  expect(await on('ben')).toBe('no usable account')
})
