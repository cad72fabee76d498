/*
 * Checks which script runs can be pinned for a grant, and that a pinned run later gets exactly the
 * pinned bytes. Real files in temporary folders go through `runUseFor`, which returns either a use
 * or a reason. The copy tests pass such a use to `verifiedCopy` and then change, remove or abandon
 * files to see what remains.
 */
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { RUN_SHAPE_COPY, type RunUse } from '@pelmoria/contract'
import { expect } from 'vitest'
import { tempFolderOutsideGit } from '../../testing/temp-db'
import { tempVault } from '../../testing/temp-vault'
import { testWith } from '../../testing/test-with'
import { isInterpreter } from './interpreter'
import { resolveProgram } from './run/resolve-program'
import { verifiedCopy } from './run-copy'
import { runUseFor } from './run-use'
import { RUN_GRANT_COPY } from './texts'

const test = testWith('/bin/sh', 'node')

const folderWith = (files: Record<string, string>) => {
  // The folder is made real first because a use contains real paths; a linked temporary folder
  // would make the comparisons fail. A checkout around it would turn the accepted runs into
  // `inRepo`.
  const folder = realpathSync(tempFolderOutsideGit())
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true })
    writeFileSync(path.join(folder, name), text, { mode: 0o700 })
  }
  return folder
}
/**
 * The entries are out of order on purpose: a use must list them sorted, so `a.TOKEN` comes first.
 */
const derive = (folder: string, ...argv: string[]) => runUseFor({ argv, env: ['b.KEY', 'a.TOKEN'] }, folder)
const granted = async (folder: string) => ((await derive(folder, 'sh', 'a.sh')) as { use: RunUse }).use

test('a use pins the real script, the real interpreter and their bytes', async () => {
  const folder = folderWith({ 'lib/real.mjs': 'abc' })
  symlinkSync('lib/real.mjs', path.join(folder, 'link.js'))
  const { use } = (await derive(folder, 'node', 'link.js', '--dry')) as { use: RunUse }
  // The script hash is the SHA-256 of `abc`, the content of the link's target. Comparing the
  // interpreter with its own real path proves that no link is left in it.
  expect(use).toEqual({
    kind: 'run',
    interpreter: realpathSync(use.interpreter),
    sha256: 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
    interpreterSha256: createHash('sha256').update(readFileSync(use.interpreter)).digest('hex'),
    args: ['--dry'],
    env: ['a.TOKEN', 'b.KEY'],
    at: { kind: 'path', script: path.join(folder, 'lib/real.mjs'), cwd: folder },
  })
})

test('other runs are asked each time', async () => {
  // An entry called `.git` is enough to make `repo` count as a checkout, also for a script one
  // folder deeper.
  const folder = folderWith({ 'repo/.git': '', 'repo/deep/a.sh': '', 'notes.txt': '', 'folder.sh/a': '' })
  symlinkSync('notes.txt', path.join(folder, 'link.sh'))
  const whys = await Promise.all(
    ['repo/deep/a.sh', '-c', 'link.sh', 'folder.sh', 'missing.sh'].map((script) =>
      derive(folder, 'sh', script),
    ),
  )
  const { inRepo, noScript } = RUN_GRANT_COPY
  // The last three fail at different steps: `link.sh` leads to a `.txt` name, `folder.sh` is not a
  // file, and `missing.sh` makes `realpathSync` throw, which `runUseFor` turns into the same
  // reason.
  expect(whys).toEqual([inRepo, RUN_SHAPE_COPY.option, noScript, noScript, noScript].map((why) => ({ why })))
})

testWith('python3')(
  'the python of an environment is asked each time, since only its own path has the packages',
  async () => {
    const folder = folderWith({ 'env/pyvenv.cfg': '', 'env/bin/a.py': '' })
    const program = path.join(folder, 'env/bin/python3')
    // The link's real path lies outside `env`, so only the path before resolving leads to
    // `env/pyvenv.cfg`.
    symlinkSync(resolveProgram('python3', folder) ?? '', program)
    expect(await derive(folder, program, 'env/bin/a.py')).toEqual({
      why: RUN_GRANT_COPY.notInterpreter(program),
    })
    // The script's place in the environment does not matter, only the path by which Python was
    // found.
    expect(await derive(folder, 'python3', 'env/bin/a.py')).toHaveProperty('use')
  },
)

test("an agent's own file that is called node is not started to find out what it is", async () => {
  const folder = folderWith({ node: '#!/bin/sh\necho >> "$0.ran"\necho v20.0.0', 'a.js': '' })
  const program = path.join(folder, 'node')
  expect(await derive(folder, program, 'a.js')).toEqual({ why: RUN_GRANT_COPY.notInterpreter(program) })
  expect(existsSync(`${program}.ran`)).toBe(false)

  // With its folder on the given PATH, the same file may be started and asked for its version.
  const asOwn = () => isInterpreter('node', program, { PATH: folder })
  expect([await asOwn(), await asOwn()]).toEqual([true, true])
  // Each start appends one line break, so a single one after two calls shows that the second
  // answer came without a start.
  expect(readFileSync(`${program}.ran`, 'utf8')).toBe('\n')
  writeFileSync(program, '#!/bin/sh\necho something else')
  expect(await asOwn()).toBe(false)

  // A program that was killed before it answered is asked again.
  const busy = path.join(folder, 'busy')
  writeFileSync(busy, '')
  // The script's text stays the same while `busy` comes and goes, so the later `true` cannot be
  // explained by changed bytes.
  writeFileSync(program, `#!/bin/sh\n[ -e "${busy}" ] && kill -9 $$\necho v20.0.0`)
  expect(await asOwn()).toBe(false)
  rmSync(busy)
  expect(await asOwn()).toBe(true)
})

test('the copy holds the granted bytes, and none is made of a changed script or interpreter', async () => {
  const folder = folderWith({ 'a.sh': 'echo granted' })
  const use = await granted(folder)
  const { tmpDir } = tempVault().store
  // `0` can never equal a SHA-256 in hex, so this stands for an interpreter that has changed.
  await expect(verifiedCopy({ ...use, interpreterSha256: '0' }, tmpDir)).rejects.toThrow(
    RUN_GRANT_COPY.changed,
  )
  const copy = await verifiedCopy(use, tmpDir)
  writeFileSync(use.at.script, 'echo changed')
  expect(readFileSync(copy.path, 'utf8')).toBe('echo granted')
  copy.remove()
  await expect(verifiedCopy(use, tmpDir)).rejects.toThrow(RUN_GRANT_COPY.changed)
  // Neither the removed copy nor the refused ones may leave a file beside the script or in
  // `copies`.
  expect([readdirSync(folder), readdirSync(path.join(tmpDir, 'copies'))]).toEqual([['a.sh'], []])
})

test('after a crash the copies go, and nothing else that a note names', async () => {
  const folder = folderWith({ 'a.sh': '' })
  const { store } = tempVault()
  const use = await granted(folder)
  // The copy is not removed here, which leaves the state of a crash in the middle of a run.
  await verifiedCopy(use, store.tmpDir)
  for (const note of ['a.sh', `.pmx-run-${'0'.repeat(32)}.sh`]) {
    // Both notes contain the path of the user's script, one under the script's own name. Cleaning
    // must not take that as permission to delete it.
    writeFileSync(path.join(store.tmpDir, 'copies', note), use.at.script)
  }
  store.cleanTmp()
  expect([readdirSync(folder), existsSync(store.tmpDir)]).toEqual([['a.sh'], false])
})
