/*
 * Tests the folder boards in two ways: with a scripted watch, whose reports the test fires by
 * hand, and with the platform's watch on real temporary folders. Both use a fake clock, so the
 * quiet time passes when a test advances it and a waiting timer stands for an event that is still
 * to come. Emitted events are collected in an array. The board is stopped when its test finishes,
 * so no watch or timer reaches the next one.
 */
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempFolder } from '../../testing/temp-db'
import { FolderBoards, type FolderBoardsOptions, SETTLE_MS } from './folder-boards'
import type { WatchListener } from './folder-watch'

const dirOf = (cwd: string) => join(cwd, '.pelmoria', 'design')

const open = (options: Partial<FolderBoardsOptions> = {}) => {
  const cwd = tempFolder()
  const clock = new FakeClock()
  const events: EngineEvent[] = []
  const emit = (event: EngineEvent) => void events.push(event)
  // The options come last, so a test can replace any of the defaults, such as the watch.
  const boards = new FolderBoards({ emit, clock, dirOf, event: 'design.changed', ...options })
  onTestFinished(() => boards.stop())
  return { cwd, dir: dirOf(cwd), clock, events, boards }
}

describe('with a scripted watch', () => {
  const scripted = () => {
    const watches: { folder: string; recursive: boolean; listener: WatchListener; closed: boolean }[] = []
    const opened = open({
      recursive: true,
      watch: (folder, listener, { recursive }) => {
        // The record stays in the list after it is closed, so the list shows in which order
        // watches were started and which one is still live.
        const watch = { folder, recursive, listener, closed: false }
        watches.push(watch)
        return { close: () => Object.assign(watch, { closed: true }) }
      },
    })
    return { ...opened, watches }
  }

  test('conversations share one watch, and each hears once of a burst, after its last change', async () => {
    const { boards, cwd, dir, clock, events, watches } = scripted()
    // Passing true creates the missing folder, so the watch starts on the folder itself. The call
    // for b finds that watch current and just adds its key.
    boards.watch('a', cwd, true)
    boards.watch('b', cwd)
    expect(watches).toMatchObject([{ folder: dir, recursive: true }])
    expect(boards.sessionsFor(dir)).toEqual(['a', 'b'])

    // Each change restarts the timer of 150 ms, and the next one comes after 149. Ten rounds take
    // 1490 ms without an event; one more millisecond completes the quiet time after the last
    // change.
    for (let write = 0; write < 10; write++) {
      watches[0]?.listener.changed('01.html')
      await clock.advance(SETTLE_MS - 1)
    }
    expect(events).toEqual([])
    await clock.advance(1)
    expect(events).toEqual(['a', 'b'].map((sessionKey) => ({ type: 'design.changed', sessionKey })))
  })

  test('forgetting the last conversation closes the watch and drops its pending event', () => {
    const { boards, cwd, clock, watches } = scripted()
    boards.watch('a', cwd, true)
    boards.watch('b', cwd)
    watches[0]?.listener.changed()
    boards.forget('a')
    // The timer belongs to the shared entry, so it has to survive as long as b still watches.
    expect([watches[0]?.closed, clock.waiting]).toEqual([false, 1])
    boards.forget('b')
    expect([watches[0]?.closed, clock.waiting]).toEqual([true, 0])
  })

  test('a broken watch is dropped without an event, and the next call starts a new one', () => {
    const { boards, cwd, clock, watches } = scripted()
    boards.watch('a', cwd, true)
    // The folder is still there, so the failure says nothing about its content: the watch is
    // closed and no event is scheduled. The next call finds no live watch and has no missed change
    // to report.
    watches[0]?.listener.failed()
    boards.watch('a', cwd)
    expect(watches.map(({ closed }) => closed)).toEqual([true, false])
    expect(clock.waiting).toBe(0)
  })

  test('a watch that breaks since its folder was deleted goes on with the parent', async () => {
    const { boards, cwd, dir, clock, events, watches } = scripted()
    boards.watch('a', cwd, true)
    // Removes just the last folder of the path, so its parent is the nearest one left. The failure
    // is then handled as a deletion, which moves the watch up and schedules one event.
    rmSync(dir, { recursive: true })
    watches[0]?.listener.failed()
    expect(watches).toMatchObject([{ closed: true }, { folder: join(dir, '..'), closed: false }])
    await clock.advance(SETTLE_MS)
    expect(events).toHaveLength(1)
  })

  test('a missing folder is waited for without recursion, and a change that was missed is made up for', () => {
    const { boards, cwd, dir, clock, watches } = scripted()
    boards.watch('a', cwd)
    // The project folder is watched here. A file in it changes neither which folder is nearest nor
    // that folder's identity, so nothing is scheduled.
    watches[0]?.listener.changed('README.md')
    expect([existsSync(dir), clock.waiting]).toEqual([false, 0])

    // The scripted watch does not report this. The next call notices that a nearer folder exists,
    // moves the watch down and schedules the event itself.
    mkdirSync(dir, { recursive: true })
    boards.watch('a', cwd)
    expect(watches).toMatchObject([
      { folder: cwd, recursive: false, closed: true },
      { folder: dir, recursive: true, closed: false },
    ])
    expect(clock.waiting).toBe(1)
  })

  test('a deleted folder is created again by the next call that asks for it', () => {
    const { boards, cwd, dir, watches } = scripted()
    boards.watch('a', cwd, true)
    rmSync(dir, { recursive: true })
    boards.watch('a', cwd, true)
    expect(existsSync(dir)).toBe(true)
    expect(watches.map(({ closed }) => closed)).toEqual([true, false])
  })

  test('nothing is watched or created behind a link, or in a missing project folder', () => {
    const { boards, cwd, watches } = scripted()
    const outside = tempFolder()
    // The link leads out of the project. Creating the design folder through it would make one in
    // the outside folder, which the last check looks for.
    symlinkSync(outside, join(cwd, '.pelmoria'))
    boards.watch('a', cwd, true)
    // The project folder itself is missing. Without the early return, the recursive creation would
    // make it along with the folders below.
    boards.watch('a', join(outside, 'gone'), true)
    expect(watches).toEqual([])
    expect(['design', 'gone'].filter((name) => existsSync(join(outside, name)))).toEqual([])
  })
})

describe('with the real watch', () => {
  const real = (recursive = false) => {
    const opened = open({ recursive })
    const { clock, events } = opened
    /** Waits for the change's event, then for a round without reports, so that none counts for the next change. */
    const hears = async (change: () => void) => {
      change()
      // Waits in real time, because the report comes from the file system; a pending timer shows
      // that it has arrived.
      await vi.waitFor(() => expect(clock.waiting).toBe(1))
      do await clock.advance(SETTLE_MS)
      while (clock.waiting > 0)
      // Empties the list for the next change. The number of events is left open, since one change
      // can lead to several reports.
      expect(events.splice(0)).not.toEqual([])
    }
    return { ...opened, hears }
  }

  test('a folder is heard when it appears, and after it was deleted and made again', async () => {
    const { boards, cwd, dir, hears } = real()
    const write = () => writeFileSync(join(dir, '01.html'), 'x')
    boards.watch('a', cwd)
    await hears(() => mkdirSync(dir, { recursive: true }))
    await hears(write)

    // Both steps run before a report can be handled, so the path exists again by then. The board
    // has to notice that it is another folder and watch that one.
    await hears(() => {
      rmSync(dir, { recursive: true })
      mkdirSync(dir)
    })
    await hears(write)

    await hears(() => rmSync(join(cwd, '.pelmoria'), { recursive: true }))
    await hears(() => mkdirSync(dir, { recursive: true }))
    // Hearing a file inside the folder shows that the watch has moved back down from the project
    // folder.
    await hears(write)
  })

  test('a recursive board hears new sub-folders, and files that were replaced by a rename', async () => {
    const { boards, cwd, dir, hears } = real(true)
    const file = join(dir, 'deck', 'layouts', 'title.html')
    boards.watch('a', cwd, true)
    // Creates two levels at once. The inner one can exist before the outer one is watched, so it
    // must be found by listing.
    await hears(() => mkdirSync(join(file, '..'), { recursive: true }))
    await hears(() => {
      writeFileSync(`${file}.tmp`, 'one')
      renameSync(`${file}.tmp`, file)
    })
    // Writes to the file that arrived by the rename, which shows that its path is still watched
    // afterwards.
    await hears(() => writeFileSync(file, 'two'))
  })
})
