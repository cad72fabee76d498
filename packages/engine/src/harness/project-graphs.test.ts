/*
 * Drives `ProjectGraphs` through a fake graph builder that hangs until the test hands it an exit
 * code. This makes the time during a build observable: a test can request, change or stop
 * something while the state is "building". The state comes from the files in the project's folder
 * and the set of running builds, and the log rows show how many builds ended.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, vi } from 'vitest'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { tempFolder } from '../../testing/temp-db'
import { testHarness } from '../../testing/test-harness'

/** A fake program that waits for the file "go" and ends with the exit code in it. If that is 0, it writes a graph. */
const GRAPHIFY = `
while [ ! -f "$TOOLS/go" ]; do sleep 0.02; done
code=$(cat "$TOOLS/go")
[ "$code" = 0 ] && mkdir -p graphify-out && echo '{}' > graphify-out/graph.json
echo "it did not work" >&2
exit $code`

const setUp = () => {
  const tools = new OutsideTools({ graphify: GRAPHIFY })
  const dir = tempFolder()
  const { harness, ...world } = testHarness()
  const { graphs } = harness
  const state = () => graphs.graphState('shop', dir).state
  const mark = path.join(dir, 'graphify-out', '.needs_update')
  return {
    ...world,
    harness,
    dir,
    graphs,
    state,
    outdated: () => existsSync(mark),
    change: () => writeFileSync(mark, ''),
    refresh: () => graphs.refreshGraphs([{ id: 'shop', dir }]),
    /** Lets the build end with this exit code. */
    async end(code: number) {
      const go = path.join(tools.folder, 'go')
      writeFileSync(go, String(code))
      // The file "go" may be removed only after the build has read it, or the script would wait
      // on. It must be gone before the next build, which would otherwise end at once.
      await vi.waitFor(() => expect(state()).not.toBe('building'))
      rmSync(go)
    },
  }
}

testWithTools('a graph is built once, and again only after a change, also one during the build', async () => {
  const { dir, refresh, state, change, end, logged } = setUp()
  refresh()
  // The second request finds the project's id in `building` and starts nothing.
  refresh()
  expect(state()).toBe('building')
  await end(0)
  expect(state()).toBe('fresh')
  const ignored = path.join(dir, 'graphify-out', '.gitignore')
  expect(readFileSync(ignored, 'utf8')).toBe('*\n')
  // Only a build that finds no output folder at its start writes this file. Once deleted, it must
  // stay away after the second build.
  rmSync(ignored)

  // The graph is fresh, so this request does nothing. Had it started a build, the state after the
  // change would be "building" and not "stale".
  refresh()
  change()
  expect(state()).toBe('stale')
  refresh()
  // The new write gives the mark a later time than the one noted at the start of the build, so the
  // successful build leaves the mark in place.
  change()
  await end(0)
  expect(state()).toBe('stale')
  expect(readdirSync(path.dirname(ignored))).not.toContain('.gitignore')
  // Of the rows logged here, those with a `code` report the end of a build. Five requests must
  // have led to two builds.
  expect(logged.filter((row) => 'code' in row)).toHaveLength(2)
})

testWithTools(
  'a build that fails or is cut off leaves the graph outdated, and is not tried again at once',
  async () => {
    const { clock, state, refresh, change, end, outdated, logged, programs, graphs } = setUp()
    refresh()
    await end(0)
    change()
    refresh()
    await end(5)
    expect(outdated()).toBe(true)
    expect(logged.at(-1)).toMatchObject({ code: 5, error: 'it did not work' })

    // The mark still has the time noted with the failure, so this request falls under the retry
    // pause.
    refresh()
    expect(state()).toBe('stale')
    // Exactly six hours are enough: the pause holds only while the elapsed time is less than
    // `RETRY_MS`.
    await clock.advance(6 * 3600_000)
    refresh()
    expect(state()).toBe('building')
    expect(outdated()).toBe(true) // the mark would survive a kill
    // A stop makes `programs.run` throw, which skips the row for the end of the build. Only the
    // cleanup in `finally` still runs.
    const rows = logged.length
    programs.stop()
    await vi.waitFor(() => expect(graphs.building.size).toBe(0))
    expect(outdated()).toBe(true)
    expect(logged).toHaveLength(rows)
  },
)

testWithTools(
  'a folder that only gathers projects gets no graph, and nothing is built while the harness is off',
  () => {
    const { dir, refresh, state, logged, harness } = setUp()
    harness.setEnabled(false)
    refresh()
    expect(state()).toBe('none')
    harness.setEnabled(true)
    const child = path.join(dir, 'site', 'graphify-out')
    mkdirSync(child, { recursive: true })
    writeFileSync(path.join(child, 'graph.json'), '{}')
    refresh()
    expect(state()).toBe('none')
    expect(logged.at(-1)).toMatchObject({ kind: 'graphify.build.skip', reason: 'umbrella', child: 'site' })
  },
)
