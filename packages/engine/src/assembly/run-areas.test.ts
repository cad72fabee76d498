/*
 * Checks how `runAreas` wires areas together, without starting an engine. `join` passes hand-made
 * areas through it and returns the filled `Contributions`, whose merged hooks the tests then call
 * directly. Wiring mistakes have to throw during that call, before anything runs.
 */
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import type { Area } from '../area'
import { createCore, EventHub, systemClock } from '../core'
import type { Conversation, TurnEnd } from '../sessions'
import { Contributions } from './contributions'
import { openDataFolder } from './data-folder'
import { runAreas } from './run-areas'

/** Connects the areas without starting them. */
const join = (areas: Record<string, Area>): Contributions => {
  const dataDir = tempFolder()
  const db = openDataFolder(dataDir)
  const events = new EventHub()
  const contributions = new Contributions()
  try {
    const core = createCore({ db, dataDir, pcId: 'pc', clock: systemClock, emit: events.emit })
    // Both order lists are empty, so an area that has a `start` or `stop` is rejected.
    runAreas(core, { events, contributions, areas, start: [], stop: [] })
    return contributions
  } finally {
    // The tests use the returned hooks only after this, so those hooks must not need the database.
    db.close()
  }
}

const mail: Area = {
  toolServers: [{ name: 'google', tools: {}, available: () => true, server: () => undefined }],
}
const checks: Area = { permissionHooks: { terminalHolder: async () => null } }

test.each<[string, Record<string, Area>]>([
  ['tool server defined twice: google', { first: mail, second: mail }],
  ['permission hook defined twice: terminalHolder', { first: checks, second: checks }],
  ['tax.start is missing from the start order', { tax: { start: () => {} } }],
  ['tax.stop is missing from the stop order', { tax: { stop: () => {} } }],
])('a mistake in the wiring fails at once: %s', (error, areas) => {
  expect(() => join(areas)).toThrow(error)
})

test('a permission hook that no area gives stays absent', () => {
  // The key is present with the value undefined, which must count as not given: it neither appears
  // in the result nor clashes with another area's hook.
  const { permissionHooks } = join({ desktop: { permissionHooks: { desktopTargets: undefined } }, checks })
  expect(Object.keys(permissionHooks)).toEqual(['terminalHolder'])
})

test('session hooks reach every area in order, also after one has thrown', () => {
  const heard: string[] = []
  const area = (name: string): Area => ({
    sessionHooks: {
      // Records its name before throwing, so `heard` proves that the last area was called despite
      // the first one's error.
      turnEnded() {
        heard.push(name)
        throw new Error(`${name} failed`)
      },
      threadsBusy: (key) => key === name,
      forAi: (text) => `${text} ${name}`,
    },
  })
  const { sessionHooks } = join({ first: area('first'), quiet: { sessionHooks: {} }, last: area('last') })
  const conversation = {} as Conversation

  expect(() => sessionHooks.turnEnded(conversation, {} as TurnEnd)).toThrow('first failed')
  expect(heard).toEqual(['first', 'last'])
  // One area that says yes is enough, so only `other` yields false.
  expect(['first', 'last', 'other'].map(sessionHooks.threadsBusy)).toEqual([true, true, false])
  // Each area gets the text that the previous one returned: `text`, then `text first`, then `text
  // first last`.
  expect(sessionHooks.forAi('text', conversation)).toBe('text first last')
})
