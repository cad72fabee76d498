/*
 * Drives `PcRegistration` with fake timers and a scripted cloud, and checks the rules for project
 * names and for the stored "off" beside it. `open` builds a registration whose cloud answers can
 * be replaced during a test. `beat` then advances the clock by whole heartbeats and returns the
 * cloud functions called meanwhile, so the tests read as sequences of calls.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { RpcError } from '../cloud/rest'
import { PcRegistration } from './pc-registration'
import { projectSlugs } from './project-slugs'
import { unsentOffFile } from './unsent-off'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const open = (name = 'desk') => {
  const answers: Record<string, () => unknown> = {
    pc_register: () => ({ id: 'pc1', remoteEnabled: true, isDefault: false }),
    pc_heartbeat: () => ({ remoteEnabled: true, isDefault: false }),
    pc_projects: () => ({ isMain: false, mainProjects: ['Team/Shop', 7] }),
  }
  // The answer is looked up at each call, so a test can swap it midway. A function without an
  // entry, such as `pc_rename`, resolves with undefined.
  const rpc = vi.fn(async (fn: string, _args: object) => answers[fn]?.())
  const log: string[] = []
  let unsent = false
  const onChange = vi.fn()
  const registration = new PcRegistration({
    rpc,
    name,
    relayHostId: 'host',
    publicKeyB64: 'key',
    appVersion: '1.0.0',
    projects: async () => ['me/shop'],
    unsentOff: {
      get: () => unsent,
      set: (now) => {
        unsent = now
      },
    },
    onChange,
    log: (line) => log.push(line),
  })
  /** Resolves with the functions that the next heartbeats call. */
  const beat = async (count = 1) => {
    // Forgets earlier calls, so that the result covers these heartbeats only.
    rpc.mockClear()
    await vi.advanceTimersByTimeAsync(count * 30_000)
    return rpc.mock.calls.map(([fn]) => fn)
  }
  return { answers, rpc, log, onChange, registration, beat }
}

test('projects are reported at the start, every five minutes, and when the main PC changes', async () => {
  const { answers, registration, onChange, beat } = open()
  expect(await registration.start()).toEqual({
    pcId: 'pc1',
    remoteEnabled: true,
    isDefault: false,
    name: 'desk',
  })
  // The cloud's "Team/Shop" comes out in lower case, and the 7, which is no text, is dropped.
  expect(registration.main).toEqual({ isMain: false, mainProjects: ['team/shop'] })
  // Nine heartbeats of 30 seconds make 4.5 minutes. The tenth completes the five minutes and
  // reports the projects.
  expect(await beat(9)).not.toContain('pc_projects')
  expect(await beat()).toEqual(['pc_heartbeat', 'pc_projects'])
  expect(onChange).toHaveBeenCalledOnce()
  // The changed `isDefault` makes this heartbeat report the projects at once, long before the next
  // five minutes are over.
  answers.pc_heartbeat = () => ({ remoteEnabled: false, isDefault: true, name: '책상' })
  expect(await beat()).toEqual(['pc_heartbeat', 'pc_projects'])
  expect(registration.state).toEqual({ pcId: 'pc1', remoteEnabled: false, isDefault: true, name: '책상' })
})

test('the next heartbeat registers a PC that could not register, or that the cloud has forgotten', async () => {
  const { answers, rpc, log, registration, beat } = open()
  rpc.mockRejectedValueOnce(new Error('offline'))
  await registration.start()
  expect(await beat()).toEqual(['pc_register'])
  answers.pc_heartbeat = () => Promise.reject(new RpcError('unknown_pc', 400, 'P0002'))
  // The failed heartbeat only forgets the registration. Registering waits for the next one.
  expect([await beat(), await beat()]).toEqual([['pc_heartbeat'], ['pc_register']])
  expect(log).toEqual(['register failed: offline', 'heartbeat failed: unknown_pc'])
})

test.each(['pc_register', 'pc_projects', 'pc_heartbeat'])(
  'an answer to %s after the stop is dropped',
  async (fn) => {
    const { answers, registration, beat, log } = open()
    const answer = answers[fn]?.()
    // The answer takes 45 seconds and the stop comes after 30, so it is still under way then. A
    // heartbeat sent at 30 seconds is answered at 75, which the three further beats also cover.
    answers[fn] = () => new Promise((resolve) => setTimeout(resolve, 45_000, answer))
    void registration.start()
    await beat()
    registration.stop()
    expect([await beat(3), log, registration.main]).toEqual([[], [], null])
    expect(registration.state).toEqual({ pcId: null, remoteEnabled: false, isDefault: false, name: null })
  },
)

test('a late heartbeat does not switch remote access on again', async () => {
  const { answers, registration, beat } = open()
  await registration.start()
  answers.pc_heartbeat = () => new Promise((resolve) => setTimeout(resolve, 5000, { remoteEnabled: true }))
  await beat()
  // The heartbeat is still waiting for its answer here. That answer was formed before the switch
  // and says `true`, so it must not win.
  await registration.setRemote(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(registration.state.remoteEnabled).toBe(false)
})

test('a change registers first; a name is never empty, too long or cut inside an emoji', async () => {
  const { rpc, registration } = open('')
  // Nothing has called `start`, so the rename has to register first, with "PC" in place of the
  // empty name. The new name is 63 letters and an emoji of two code units. A cut between those two
  // would leave half a character, so the emoji goes as a whole.
  await registration.rename(` ${'가'.repeat(63)}😀 `)
  expect(rpc.mock.calls).toMatchObject([
    ['pc_register', { name: 'PC' }],
    ['pc_rename', { pc: 'pc1', name: '가'.repeat(63) }],
  ])
})

test('repositories are reported once, in lower case, sorted, and at most 200', () => {
  // The two spellings of one repository merge. The others lack a name, contain a space, start with
  // a dash or are no text.
  expect(projectSlugs(['z/z', 'Owner/Repo', 'owner/repo', 'owner/', 'a b/c', '-a/b', null])).toEqual([
    'owner/repo',
    'z/z',
  ])
  // The numbers run from 1249 down to 1000. Sorted and then cut to 200, the list ends at 1199, so
  // the slice holds exactly one entry. Cutting before sorting would end it at 1249.
  const many = Array.from({ length: 250 }, (_, index) => `me/${1249 - index}`)
  expect(projectSlugs(many).slice(199)).toEqual(['me/1199'])
})

test('off counts at once while the cloud does not answer, and no heartbeat turns it on again', async () => {
  const { answers, registration, beat } = open()
  await registration.start()
  answers.pc_set_remote = () => Promise.reject(new Error('offline'))
  expect(await registration.setRemote(false)).toMatchObject({ remoteEnabled: false })
  // While the "off" is unsent, the heartbeat only tries to deliver it and does not ask for the
  // cloud's state, which still says on.
  expect(await beat()).toEqual(['pc_set_remote'])
  // Registering again answers with `remoteEnabled: true`, and the unsent "off" must outweigh that
  // too.
  await registration.start()
  expect(registration.state).toMatchObject({ pcId: 'pc1', remoteEnabled: false })

  answers.pc_set_remote = () => ({ remoteEnabled: false })
  // Once the cloud has taken the "off", the same beat goes on with the normal heartbeat, and later
  // ones no longer send it.
  expect(await beat()).toEqual(['pc_set_remote', 'pc_heartbeat'])
  expect(await beat()).toEqual(['pc_heartbeat'])
  answers.pc_set_remote = () => ({ remoteEnabled: true })
  expect(await registration.setRemote(true)).toMatchObject({ remoteEnabled: true })
})

test('off counts on a full disk too, and only for the account that switched it', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'unsent-off-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  let user = 'me'
  const full = unsentOffFile(path.join(folder, 'none'), () => user)
  mkdirSync(path.join(folder, 'none.tmp')) // a folder with the temporary file's name, so that writing the file fails
  expect(() => full.set(true)).toThrow()
  // Writing failed and the caller was told, but the value still holds in memory.
  expect(full.get()).toBe(true)
  user = 'other'
  expect(full.get()).toBe(false)
})
