/*
 * Checks `FolderTrust` on temporary folders, with settings stored in memory and the mock `confirm`
 * giving the person's answer to a card. `mayAct` asks for consent as a watched conversation unless
 * a test overrides some of its fields. Calls within one test share the same `trust`, so earlier
 * answers affect later ones and their order matters. The number of `confirm` calls shows how often
 * the person was asked.
 */
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalStatus } from '@pelmoria/contract'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import type { TurnOrigin } from '../approvals'
import { openDb, Settings } from '../core'
import { actingSettings } from './acting-settings'
import { FolderTrust } from './folder-trust'

let root: string
let settings: Settings
let trust: FolderTrust
const confirm = vi.fn<() => Promise<ApprovalStatus>>()
const put = (name: string, content: object | string) => {
  mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
  writeFileSync(path.join(root, name), typeof content === 'string' ? content : JSON.stringify(content))
}

beforeEach(() => {
  // Consents are stored under the folder's real path. A temporary folder may be reached through a
  // link, and then a key built from `root` would not match.
  root = realpathSync(tempFolder())
  put('site/.claude/settings.json', { apiKeyHelper: 'one' })
  settings = new Settings(openDb(':memory:'))
  trust = new FolderTrust(settings, path.join(root, '.claude.json'), path.join(root, 'empty'))
  // Also drops answers that an earlier test queued but did not use.
  confirm.mockReset()
})

const OWN = { key: 'a', kind: 'project', origin: false, isThread: false, turn: { tag: null, at: 0 } } as const
const mayAct = (changes: object = {}, folder = 'site') =>
  trust
    .consentFor({ ...OWN, cwd: path.join(root, folder), confirm, ...changes })
    .mayAct(new AbortController().signal)

test('work that nobody watches never asks, and begins held back until the person has agreed', async () => {
  const unwatched = [
    ...(['unattended', 'coordinated', 'pm', true] satisfies TurnOrigin[]).map((origin) => ({ origin })),
    { kind: 'room' },
    { kind: 'check' },
    { isThread: true },
    { origin: 'own', turn: { tag: 'remote:1', at: 0 } }, // work from another PC of the person
    { turn: { tag: 'handoff', at: 0 } }, // a turn that writes a handoff note never asks
  ]
  for (const changes of unwatched) expect([changes, await mayAct(changes)]).toEqual([changes, false])
  expect(confirm).not.toHaveBeenCalled()
  confirm.mockResolvedValue('approved')
  expect(await mayAct()).toBe(true)
  // The consent belongs to the folder and not to the conversation, so one yes also covers work
  // that could not ask.
  for (const changes of unwatched) expect(await mayAct(changes)).toBe(true)
  expect(confirm).toHaveBeenCalledTimes(1)
})

test('a yes holds for what the card said, a no for the conversation, and a stop for nothing', async () => {
  // The file changes while the card is open. The yes is stored for "one", but the next reading
  // finds "two" and asks again.
  confirm.mockImplementationOnce(async () => {
    put('site/.claude/settings.json', { apiKeyHelper: 'two' })
    return 'approved'
  })
  confirm.mockResolvedValueOnce('declined')
  expect(await mayAct()).toBe(false)
  // The first line of the summary is the question, so index 1 is the first action.
  expect(confirm.mock.calls.map((call: unknown[]) => String(call[1]).split('\n')[1])).toEqual([
    'apiKeyHelper: one',
    'apiKeyHelper: two',
  ])
  expect(await mayAct()).toBe(false)
  expect(confirm).toHaveBeenCalledTimes(2)
  confirm.mockResolvedValue('interrupted')
  expect(await mayAct({ key: 'b' })).toBe(false)
  expect(await mayAct({ key: 'b' })).toBe(false)
  // Two calls from before and two from "b", since an interrupted question is not recorded.
  expect(confirm).toHaveBeenCalledTimes(4)
})

test('each state of the settings is asked about once, as when the person switches between branches', async () => {
  const site = path.join(root, 'site')
  // Stores a consent to the first state, "one", as if it had been given earlier.
  settings.set(`claude.trust:${site}`, (await actingSettings(site))?.digest ?? '')
  const answers = async (key: string) => {
    const given: boolean[] = []
    for (const apiKeyHelper of ['one', 'two', 'three', 'two', 'one']) {
      put('site/.claude/settings.json', { apiKeyHelper })
      given.push(await mayAct({ key }))
    }
    return given
  }
  confirm.mockResolvedValue('declined')
  expect(await answers('a')).toEqual([true, false, false, false, true])
  // Of the five states, only "two" and "three" are new, and their second appearance finds the
  // recorded no.
  expect(confirm).toHaveBeenCalledTimes(2)
  confirm.mockResolvedValue('approved')
  expect(await answers('b')).toEqual([true, true, true, true, true])
  // The refusals belonged to "a", so "b" is asked about "two" and "three" once more: 2 + 2 = 4.
  expect(confirm).toHaveBeenCalledTimes(4)
})

test('an agent that has moved to another work tree may do there what the person has agreed to, and no more', async () => {
  put('site/.git/HEAD', '')
  put('site/.mcp.json', { mcpServers: { db: { command: 'x' } } })
  for (const name of ['same', 'other']) {
    // Builds a linked work tree by hand: this file leads to the tree's git folder, whose
    // "commondir" leads back to the repository of "site".
    put(`site/${name}/.git`, `gitdir: ${root}/site/.git/worktrees/${name}`)
    put(`site/.git/worktrees/${name}/commondir`, '../..')
    put(`site/${name}/.mcp.json`, { mcpServers: { db: { command: 'x' } } })
    // "same" yields the same actions as "site" and thus the same hash. The server "db", found in
    // both folders, counts once.
    put(`site/${name}/.claude/settings.json`, { apiKeyHelper: name === 'same' ? 'one' : 'two' })
  }
  confirm.mockResolvedValue('approved')
  expect(await mayAct()).toBe(true)
  const { isGiven } = trust.consentFor({ ...OWN, cwd: path.join(root, 'site'), confirm })
  const places = ['site', 'site/src', 'site/same', 'site/other']
  expect(await Promise.all(places.map((place) => isGiven(path.join(root, place))))).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test('a folder cannot borrow the trust in another one by naming it as its repository', async () => {
  put('.claude.json', { projects: { [path.join(root, 'main')]: { hasTrustDialogAccepted: true } } })
  put('site/.git', `gitdir: ${root}/site/git\n`)
  put('site/git/commondir', path.join(root, 'main/.git'))
  confirm.mockResolvedValue('declined')
  expect(await mayAct()).toBe(false)
  // The repository now names the folder as its work tree too, so the trust in "main" applies. It
  // is checked before the recorded no.
  put('main/.git/worktrees/site/gitdir', path.join(root, 'site/.git'))
  expect(await mayAct()).toBe(true)
})
