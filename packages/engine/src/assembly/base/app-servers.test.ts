/*
 * Checks which tool servers a conversation is offered and in what order. `entry` makes a server
 * with few conditions, and `offered` passes a list of them through `AppServers` and shortens the
 * resulting names. The tests then vary provider, kind, thread and factory.
 */
import { expect, test } from 'vitest'
import { tempDb } from '../../../testing/temp-db'
import type { AppServer } from '../../area'
import { Settings } from '../../core'
import type { Conversation } from '../../sessions'
import { APP_SERVER_ROUTE, type AppServerName, isOwn } from '../../tool-servers'
import { Contributions } from '../contributions'
import { AppServers } from './app-servers'

const entry = (name: AppServerName, more: Partial<AppServer> = {}): AppServer => ({
  name,
  tools: {},
  available: isOwn,
  // Not called while servers are chosen, unless the entry is optional.
  server: () => ({ type: 'stdio', command: name, args: [], env: {} }),
  ...more,
})

/** The servers of a project conversation on Claude. Each entry comes from a separate area. */
const offered = (entries: AppServer[], conversation: Partial<Conversation> = {}): string[] => {
  // Fresh for each call, with empty settings, so no tool is switched off by the person.
  const contributions = new Contributions()
  const servers = new AppServers(new Settings(tempDb()), contributions)
  for (const server of entries) contributions.add({ toolServers: [server] })
  return servers
    .appServersFor({ kind: 'project', projectId: 'p', providerId: 'claude', ...conversation } as Conversation)
    .map(({ name }) => name.replace('pelmoria-', ''))
}

test('agents see the servers in one order whatever the order of the areas, and some only on Claude', () => {
  // Sorted by name, which differs from the expected order: `network` comes out first although
  // `browser` is added before it.
  const all = (Object.keys(APP_SERVER_ROUTE) as AppServerName[]).toSorted().map((name) => entry(name))
  expect(offered(all).join(' ')).toBe(
    'network browser ui google terminal desktop image tax rooms room-answer projects modes automations vault dispatch coordinator',
  )
  expect(offered(all, { providerId: 'codex' }).join(' ')).toBe(
    'browser ui google terminal desktop image tax rooms projects coordinator',
  )
})

test('a server depends on the kind, on the conversation, or on what its factory gives', () => {
  const entries = [
    entry('pelmoria-network', { available: () => true }),
    entry('pelmoria-desktop', {
      optional: true,
      // A rejected promise still counts as a server, because only undefined means that there is
      // none.
      server: ({ key }) => (key === 'with' ? Promise.reject() : undefined),
    }),
    entry('pelmoria-coordinator', { offeredTo: ({ isThread }) => !isThread }),
  ]
  expect(offered(entries, { key: 'with' })).toEqual(['network', 'desktop', 'coordinator'])
  expect(offered(entries, { isThread: true })).toEqual(['network'])
  // The desktop factory would give a server here, but a check is not one of the kinds that `isOwn`
  // accepts. Only the entry with its own `available` remains.
  expect(offered(entries, { key: 'with', kind: 'check' })).toEqual(['network'])
})
