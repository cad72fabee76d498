/*
 * Tests installing, updating and rolling back graphify with shell scripts in place of the real
 * programs. The fake uv writes a version into a file, and the fake graphify reports that version
 * and picks its exit code by it, so an install by one changes how the other behaves. The last test
 * leaves uv out and counts the attempts to fetch it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect } from 'vitest'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { testHarness } from '../../testing/test-harness'

/** A fake program. Its version is in a file that installs change. From version 2.0.0 on it cannot read graphs. */
const GRAPHIFY = `
case "$1" in
  --version) echo "graphify $(cat "$TOOLS/version")";;
  explain) [ -f graphify-out/graph.json ] || exit 1; grep -q '^1' "$TOOLS/version" && exit 3; exit 1;;
esac`
/**
 * The pinned pattern must come before the catch-all. For "graphifyy==1.4.0", sed removes
 * everything up to "==" and 1.4.0 is stored, while an unpinned install stores the given version.
 */
const uvInstalls = (version: string) => `
case "$*" in
  --version) echo "uv 0.12.23";;
  *graphifyy==*) printf %s "$*" | sed 's/.*==//' > "$TOOLS/version";;
  *) echo ${version} > "$TOOLS/version";;
esac`

const setUp = (uv: string) => {
  const tools = new OutsideTools({ graphify: GRAPHIFY, uv })
  const version = path.join(tools.folder, 'version')
  writeFileSync(version, '1.4.0')
  return { tools, version: () => readFileSync(version, 'utf8').trim(), ...testHarness() }
}

testWithTools(
  'an update is kept when graphs can still be read, and taken back when they cannot',
  async () => {
    const good = setUp(uvInstalls('1.5.0'))
    expect(await good.harness.graphify.updateGraphify()).toBe('updated')
    expect([good.version(), good.harness.graphify.latest]).toEqual(['1.5.0', '1.5.0'])
    // The same version is installed again, so the versions before and after are equal.
    expect(await good.harness.graphify.updateGraphify()).toBe('current')

    // Under 2.0.0 `explain` exits with 1, which does not count as read, so the update installs the
    // pinned 1.4.0 again. `latest` stays null because only a version that is kept sets it.
    const bad = setUp(uvInstalls('2.0.0'))
    expect(await bad.harness.graphify.updateGraphify()).toBe('rolledBack')
    expect([bad.version(), bad.harness.graphify.latest]).toEqual(['1.4.0', null])
    // An array must match in length too, so this also proves that the update logs once. `rollback`
    // is the exit code of the second install.
    expect(bad.logged).toMatchObject([{ from: '1.4.0', broken: true, rollback: 0 }])
    expect(bad.harness.graphify.upgrading).toBe(false)
  },
)

testWithTools('an install that the person asks for ends with the words of its failure', async () => {
  // The message must be the "error:" line, although "bye" comes last.
  const { harness } = setUp('case "$1" in tool) echo "error: no space left" >&2; echo bye >&2; exit 2;; esac')
  expect(await harness.graphify.installGraphify()).toEqual({ ok: false, message: 'error: no space left' })
  // The old version is still there and reads graphs, so the failed install needs no rollback.
  expect(await harness.graphify.updateGraphify()).toBe('failed')
})

testWithTools('without uv, the person who asks sets aside a failure that the upkeep respects', async () => {
  const tools = new OutsideTools({ sh: 'exit 1' })
  const { harness, clock } = testHarness()
  // The installer of uv runs through `sh -c`, so these calls count the attempts.
  const tried = () => tools.calls.filter((call) => call.startsWith('sh -c')).length
  const keepCurrent = () =>
    harness.keepCurrent(() => {
      // Without a path to Claude, the pass skips the steps for the terminal's plug-in.
      throw new Error('no Claude')
    }, [])

  await keepCurrent()
  await keepCurrent()
  expect(tried()).toBe(1)
  // The person's request forces an attempt despite the recent failure, which makes two.
  const { ok, message } = await harness.graphify.installGraphify()
  expect([ok, message, tried()]).toEqual([false, expect.stringContaining('먼저 uv를 설치해 주세요'), 2])
  // A failure is recent only while less than 24 hours have passed, so the third attempt comes at
  // exactly 24.
  await clock.advance(24 * 3600_000)
  await keepCurrent()
  expect(tried()).toBe(3)
})
