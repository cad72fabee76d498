/*
 * Tests how the permission check and the stores behind it are joined: hooks that arrive late, the
 * sign-in file, and the vault's clipboard. `tempCore` supplies a core on a temporary database and
 * folder, whose events go nowhere.
 */
import { expect, test } from 'vitest'
import { setUp } from '../../../testing/check-fixture'
import { tempDb, tempFolder } from '../../../testing/temp-db'
import { testSealer } from '../../../testing/test-sealer'
import { createCore, systemClock } from '../../core'
import { Contributions } from '../contributions'
import { type EngineWorld, engineWorld } from '../engine-world'
import { createApprovals } from './approvals'
import { createStores } from './stores'

const tempCore = () =>
  createCore({ db: tempDb(), dataDir: tempFolder(), pcId: 'pc', clock: systemClock, emit: () => {} })

test('a check that was made before the hooks were collected uses them', async () => {
  const core = tempCore()
  const world = engineWorld()
  const stores = createStores(core, world)
  stores.approvalSettings.setMode('ask')
  const contributions = new Contributions()
  // Created while there are no hooks yet. The order is the point of the test: a check that copied
  // the hooks here would miss the one added below.
  const check = createApprovals(core, { world, stores, contributions }).permissionCheck(setUp().checked)

  contributions.add({
    permissionHooks: { desktopTargets: async () => ({ ok: false, message: 'no window' }) },
  })

  expect(await check.canUseTool('mcp__pelmoria-desktop__click', {})).toEqual({
    behavior: 'deny',
    message: 'no window',
  })
})

test('the sign-in that lies in the data folder is a key to agents', () => {
  const core = tempCore()
  const { secrets } = createStores(core, engineWorld())
  // The names are relative and the data folder is passed as the working folder. The second file
  // lies in the same place, so it is the name that counts.
  const read = (file: string) => secrets.readsSecret('Read', { file_path: file }, core.dataDir)
  expect(['pelmoria-session.json', 'notes.json'].map(read)).toEqual([true, false])
})

test('the check knows when the clipboard holds a secret of the vault', () => {
  const vault = { sealer: testSealer(), onClipboard: () => true }
  // Without a vault the question must still have an answer, which is false.
  const secretsOf = (world: Partial<EngineWorld>) => createStores(tempCore(), engineWorld(world)).secrets
  expect([secretsOf({ vault }), secretsOf({})].map(({ onClipboard }) => onClipboard())).toEqual([true, false])
})
