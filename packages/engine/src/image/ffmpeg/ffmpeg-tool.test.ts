/*
 * Tests `FfmpegTool` with wheels built in memory and shell scripts in the place of ffmpeg and uv.
 * `toolWith` creates a tool in a new data folder and records its events and log rows, so that a
 * test can compare them with the files left on disk. `buildOf` derives size and digest from a
 * wheel, which decides whether a response passes verification. The cases cover install and
 * removal, failed installs, fetching through uv, stopping, and the choice of build by platform.
 */
import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FfmpegStatus } from '@pelmoria/contract'
import JSZip from 'jszip'
import { describe, expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { sha256 } from '../../core'
import { FfmpegTool, type FfmpegToolDeps } from './ffmpeg-tool'
import { FFMPEG_COPY } from './texts'

/**
 * The probe takes the text after "ffmpeg version" up to the next space, so this program's version
 * is "test-1".
 */
const PROGRAM = '#!/bin/sh\necho "ffmpeg version test-1 and more"\n'
const IN_WHEEL = 'imageio_ffmpeg/binaries/ffmpeg-linux-v7'

const wheel = async (files: Record<string, string> = { [IN_WHEEL]: PROGRAM }) => {
  const zip = new JSZip()
  for (const [name, text] of Object.entries(files)) zip.file(name, text)
  return Buffer.from(await zip.generateAsync({ type: 'uint8array', compression: 'DEFLATE' }))
}

const buildOf = (file: Buffer) => ({
  'linux-x64': {
    url: 'https://packages.test/ffmpeg.whl',
    platform: 'any',
    sha256: sha256(file),
    bytes: file.length,
  },
})

const toolWith = (given: Partial<FfmpegToolDeps> = {}) => {
  const dataDir = tempFolder()
  const events: FfmpegStatus[] = []
  const log: [string, object][] = []
  const tool = new FfmpegTool({
    dataDir,
    fetch: () => Promise.reject(new Error('no network')),
    emit: (status) => events.push(status),
    log: (...row) => log.push(row),
    platform: 'linux',
    arch: 'x64',
    env: { PATH: '' },
    ...given,
  })
  // Throws while the install folder does not exist, so call it only after an install or
  // `writeProgram` has created it.
  const files = () => readdirSync(path.dirname(tool.installedPath))
  return { tool, events, log, files }
}

const writeProgram = (file: string, text: string) => {
  mkdirSync(path.dirname(file), { recursive: true })
  writeFileSync(file, text)
  chmodSync(file, 0o755)
}

testWith('/bin/sh')('installs a verified program, prefers it, and removes it again', async () => {
  const file = await wheel({ 'imageio_ffmpeg/binaries/ffmpeg-README.md': 'no', [IN_WHEEL]: PROGRAM })
  const bin = tempFolder()
  writeProgram(path.join(bin, 'ffmpeg'), '#!/bin/sh\nexit 0\n')
  const { tool, events, log, files } = toolWith({
    builds: buildOf(file),
    fetch: async () => new Response(new Uint8Array(file)),
    env: { PATH: `bin:"${bin}"` },
  })
  // The script on the PATH exits with 0 and prints nothing, so its version is "ok".
  const onPath = { path: path.join(bin, 'ffmpeg'), source: 'system', version: 'ok', phase: 'idle' }
  expect(await tool.status()).toEqual({ ...onPath, installable: true, error: null, bytes: file.length })

  mkdirSync(path.dirname(tool.installedPath))
  // An install deletes names ending in `.tmp` before it writes, whichever process they came from.
  writeFileSync(`${tool.installedPath}.1.tmp`, 'of an install that was killed')
  const installing = tool.install()
  // `install` throws at once instead of rejecting, hence the wrapping function; `remove` is async
  // and rejects.
  expect(() => tool.install()).toThrow(FFMPEG_COPY.busy)
  await expect(tool.remove()).rejects.toThrow(FFMPEG_COPY.busy)
  await installing
  const installed = { path: tool.installedPath, source: 'installed', version: 'test-1', phase: 'idle' }
  // The first event shows "installing" because the status call above has cached the version;
  // `status` reads the phase only after awaiting it.
  expect(events).toMatchObject([{ ...onPath, phase: 'installing' }, installed])
  expect([files(), log]).toEqual([['ffmpeg'], [['video.ffmpeg.installed', { bytes: PROGRAM.length }]]])

  await tool.remove()
  expect([files(), events.at(-1)]).toMatchObject([[], onPath])
  await tool.remove()
  // Removing when nothing is installed still emits: two events from the install and one from each
  // removal.
  expect(events).toHaveLength(4)
})

describe('an install that fails says why and leaves the old program', async () => {
  const good = await wheel()
  const dead = await wheel({ [IN_WHEEL]: '#!/bin/sh\nexit 1\n' })
  // The first name has a refused extension, whatever its case; the second lies outside the
  // expected folder.
  const empty = await wheel({ 'imageio_ffmpeg/binaries/ffmpeg-notes.TXT': 'no', 'ffmpeg-linux': 'no' })
  // A copy with its first byte zeroed: the length still matches, so only the digest can reject it.
  const other = Buffer.from(good).fill(0, 0, 1)
  const answer = (file: Buffer) => new Response(new Uint8Array(file))
  testWith('/bin/sh').each([
    ['another file of this size', good, () => answer(other), FFMPEG_COPY.checksum],
    ['a shorter file', good, () => answer(good.subarray(1)), FFMPEG_COPY.checksum],
    ['a longer file', good, () => answer(Buffer.concat([good, good])), FFMPEG_COPY.checksum],
    ['an error', good, () => new Response('', { status: 503 }), FFMPEG_COPY.download(503)],
    ['a package without the program', empty, () => answer(empty), FFMPEG_COPY.notInZip],
    ['a program that does not run', dead, () => answer(dead), FFMPEG_COPY.probe],
  ])('%s', async (_, file, respond, message) => {
    const { tool, events, log, files } = toolWith({ builds: buildOf(file), fetch: async () => respond() })
    writeProgram(tool.installedPath, PROGRAM)
    await expect(tool.install()).rejects.toThrow(message)
    expect(files()).toEqual(['ffmpeg'])
    expect(events.at(-1)).toMatchObject({ version: 'test-1', phase: 'idle', error: message })
    expect(log).toEqual([['video.ffmpeg.install-failed', { error: message }]])
  })
})

testWith('/bin/sh')(
  'without an address uv fetches the package, which is verified just the same',
  async () => {
    const file = await wheel()
    const { 'linux-x64': build } = buildOf(file)
    const bin = tempFolder()
    writeFileSync(path.join(bin, 'package.whl'), file)
    // Skips arguments up to `--dest`; then `$2` is the target folder and `$3` the requested
    // package, which is noted in `asked`.
    writeProgram(
      path.join(bin, 'uv'),
      `#!/bin/sh
while [ "$1" != --dest ]; do shift; done
mkdir -p "$2" && cp '${bin}/package.whl' "$2" && echo "$3" >'${bin}/asked'
`,
    )
    const packages = { uv: async () => path.join(bin, 'uv') }
    const { tool } = toolWith({ builds: { 'linux-x64': { ...build, url: undefined } }, packages })
    await tool.install()
    expect((await tool.status()).version).toBe('test-1')
    expect(readFileSync(path.join(bin, 'asked'), 'utf8')).toBe('imageio-ffmpeg==0.7.0\n')

    writeProgram(path.join(bin, 'uv'), '#!/bin/sh\necho "no such host" >&2\nexit 1\n')
    await expect(tool.install()).rejects.toThrow('no such host')
    // The default builds have no address, so this install asks for uv and fails before running
    // anything.
    const without = toolWith({ packages: { uv: async () => null } })
    await expect(without.tool.install()).rejects.toThrow(FFMPEG_COPY.noUv)
  },
)

test('a stop ends a download', async () => {
  const { tool, events } = toolWith({
    builds: buildOf(await wheel()),
    fetch: (_, init) =>
      new Promise((_resolve, reject) => {
        init?.signal?.addEventListener('abort', () => reject(new Error('ended')))
      }),
  })
  const installing = tool.install()
  const ended = expect(installing).rejects.toThrow('ended')
  // `stop` waits for the aborted install, including its last status, so the final event is already
  // there.
  await tool.stop()
  await ended
  expect(events.at(-1)?.phase).toBe('idle')
})

test.each([
  ['darwin', 'arm64', 21_114_068],
  ['darwin', 'x64', 24_933_149],
  ['win32', 'x64', 31_247_004],
  ['linux', 'x64', 29_498_414],
  ['linux', 'arm64', 25_632_882],
  ['win32', 'arm64', null],
] as const)('%s on %s has a build of %j bytes', async (platform, arch, bytes) => {
  // With no `builds` given, the sizes come from `FFMPEG_BUILDS`, so a change of package has to be
  // made in both places.
  const { tool } = toolWith({ platform, arch })
  const none = { path: null, source: null, version: null }
  expect(await tool.status()).toMatchObject({ ...none, installable: bytes !== null, bytes })
  if (bytes === null) expect(() => tool.install()).toThrow(FFMPEG_COPY.unsupported)
})
