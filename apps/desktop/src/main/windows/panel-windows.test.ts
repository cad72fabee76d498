/*
 * Runs the real shell and panel channels on a recording platform, with a temporary folder for the
 * saved positions. Tests call `ask` or `tell` on a window, as its page would, so each request
 * passes the sender checks before it reaches the panel code. The effects are then read from the
 * recorded windows, their pushes and the bounds file. `start` opens the main window first, so it
 * is always `platform.windows[0]` and panels follow in the order of opening.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform, type RecordingWindow } from '../../../test/support/recording-platform'
import { Shell } from '../shell'
import { registerPanelIpc } from './panel-channels'

const start = async () => {
  const folder = tempFolder()
  const platform = new RecordingPlatform(folder)
  const shell = new Shell(platform, false)
  registerPanelIpc({ ipc: platform, panels: shell.panels, win: shell.win, windows: shell.windows })
  const options = { page: 'index.html', title: '', width: 800, height: 600, background: '#ffffff' }
  const main = (await shell.openFirst(() => platform.openWindow(options))) as RecordingWindow
  // Works only for a panel that is not open yet, since a second request for the same tool and key
  // answers 'focused'. The new window is the last one recorded.
  const open = async (tool: string, key = 's1', title: unknown = '가게') => {
    expect(await main.ask('shell:openPanel', tool, key, title)).toBe('opened')
    return platform.windows.at(-1) as RecordingWindow
  }
  return { platform, shell, main, open, boundsFile: path.join(folder, 'panel-bounds.json') }
}

test('a tool of a conversation has one window, which knows what it is and goes back to the rail', async () => {
  const { platform, shell, main, open } = await start()
  const ask = () => main.ask('shell:openPanel', 'doc', 's1', ` 가게\n\t${'가'.repeat(150)}`)
  // Both requests are sent before either is answered. `show` queues them, so the second finds the
  // finished panel and only focuses it.
  expect(await Promise.all([ask(), ask()])).toEqual(['opened', 'focused'])
  const doc = platform.windows[1] as RecordingWindow
  // Each run of whitespace becomes one space and the ends are trimmed before the cut. '가게' and the
  // space take 3 characters, which leaves 97 of 100.
  const title = `가게 ${'가'.repeat(97)}`
  expect(doc.title).toBe(`${title} — pelmoria`)
  expect(await doc.ask('shell:panelSelf')).toEqual({ tool: 'doc', sessionKey: 's1', title })

  await doc.minimize()
  expect(await main.ask('shell:focusPanel', 'doc', 's1')).toBe(true)
  expect(doc.minimized).toBe(false)

  // A title that is not a string counts as empty, so the window gets the bare application name.
  const other = await open('doc', 's2', 7)
  expect(other.title).toBe('pelmoria')
  expect(shell.windows()).toEqual([main, doc, other])

  expect(await doc.ask('shell:returnPanel')).toBe(true)
  const left = [{ tool: 'doc', sessionKey: 's2' }]
  for (const window of [main, other]) {
    expect(window.pushes.at(-1)).toEqual({ channel: 'shell:panelsChanged', args: [left] })
    expect(await window.ask('shell:panels')).toEqual(left)
  }
  expect(shell.windows()).toEqual([main, other])
  expect(await main.ask('shell:focusPanel', 'doc', 's1')).toBe(false)
})

// Each row fails for one reason: an unknown tool, a malformed key, a sender that is not a panel, a
// deck name that does not match, or a sender without the right to that channel. The panel sends a
// valid deck name, so there only the sender can be the cause.
test.for([
  ['main', 'shell:openPanel', ['todos', 's1', ''], null],
  ['main', 'shell:openPanel', ['doc', 'a b', ''], null],
  ['main', 'shell:panelSelf', [], null],
  ['main', 'shell:returnPanel', [], false],
  ['main', 'shell:pickPanel', ['slides-editor', 's1', 'Deck'], false],
  ['panel', 'shell:openPanel', ['doc', 's1', ''], null],
  ['panel', 'shell:focusPanel', ['slides-editor', 's1'], false],
  ['panel', 'shell:pickPanel', ['slides-editor', 's1', 'deck'], false],
  ['stranger', 'shell:openPanel', ['slides', 's1', ''], null],
  ['stranger', 'shell:panels', [], []],
] as const)('%s is refused %s %j', async ([who, channel, args, refusal]) => {
  const { platform, main, open } = await start()
  const panel = await open('slides-editor')
  const sender = { main, panel, stranger: { ask: platform.strangerAsks.bind(platform) } }[who]
  expect(await sender.ask(channel, ...args)).toEqual(refusal)
  // A refused request must leave no trace: still two windows, both open.
  expect(platform.windows.map(({ destroyed }) => destroyed)).toEqual([false, false])
})

test('a tool opens where its last window closed, whatever the file held before', async () => {
  const { open, boundsFile } = await start()
  // Unreadable JSON counts as no saved places, and the next save replaces the file.
  writeFileSync(boundsFile, '{ broken')
  const image = await open('image')
  const first = await open('doc')
  const second = await open('doc', 's2')
  const place = { x: 30, y: 40, width: 500, height: 400 }
  await second.setBounds(place)
  // Saves are chained in the order of closing, so the second document window overwrites the place
  // of the first. The image entry survives because each save merges into what is stored.
  for (const window of [image, first, second]) await window.close()
  await vi.waitFor(() =>
    expect(JSON.parse(readFileSync(boundsFile, 'utf8'))).toMatchObject({
      image: { bounds: { width: 960, height: 760 } },
      doc: { bounds: place },
    }),
  )
  // Places are kept for each tool, not for each conversation, so a new key gets the same one.
  expect((await open('doc', 's3')).bounds()).toEqual(place)
})

test('the slide editor takes a picked deck once, and presents while all other windows are silent', async () => {
  const { platform, main, open } = await start()
  const editor = await open('slides-editor')
  expect(await main.ask('shell:pickPanel', 'slides-editor', 's1', 'deck-1')).toBe(true)
  // The push carries no deck. It only tells the page to fetch it, and fetching clears it.
  expect(editor.pushes.at(-1)).toEqual({ channel: 'shell:panelPicked', args: [] })
  expect(await editor.ask('shell:takePanelPick')).toBe('deck-1')
  expect(await editor.ask('shell:takePanelPick')).toBeNull()

  const bounds = { x: 1920, y: 0, width: 1024, height: 768 }
  platform.screens.push({ id: 99, bounds, workArea: bounds, scale: 1, primary: false })
  expect(await editor.ask('shell:openPanel', 'slides', 's1', 'deck-1')).toBe('opened')
  const audience = platform.windows.at(-1) as RecordingWindow
  expect(audience.options).toMatchObject({ ...bounds, fullscreen: true, background: '#000000' })
  await open('doc')
  // The document panel is open and the deck name is valid, but only the slide editor takes decks.
  expect(await main.ask('shell:pickPanel', 'doc', 's1', 'deck-1')).toBe(false)
  const muted = () => platform.windows.map((window) => window.muted)
  // In the order main, editor, audience, document. The document panel opened during the show and
  // is muted too, since every change of the panels sets the sound again.
  expect(muted()).toEqual([true, true, false, true])
  await audience.close()
  expect(muted()).toEqual([false, false, false, false])
})

test('a projector that is plugged in during the show gets the slides alone', async () => {
  const { platform, shell, main, open } = await start()
  const audience = await open('slides')
  const shownAgain = () => main.ask('shell:openPanel', 'slides', 's1', 'deck-1')
  // With one display there is nowhere to move to, so the window stays as it is.
  await shownAgain()
  expect(audience.fullscreen).toBeFalsy()

  const bounds = { x: 1920, y: 0, width: 1024, height: 768 }
  platform.screens.push({ id: 99, bounds, workArea: bounds, scale: 1, primary: false })
  await main.focus()
  // On the second pass the audience's window is already on the projector and may have the focus.
  // The presenter's display is then taken from the main window; otherwise the slides would move
  // back to the presenter.
  for (const _ of ['double', 'click']) {
    expect(await shownAgain()).toBe('focused')
    expect([audience.bounds(), audience.fullscreen]).toEqual([bounds, true])
    main.happens('blur') // the audience's window has the focus now
  }

  // Content for the presenter never goes to the audience's display, wherever the pointer is.
  platform.pointer = { x: 2000, y: 100 }
  expect((await shell.panels.displayForPerson()).id).toBe(platform.screens[0]?.id)
  await audience.close()
  // Without an audience, the display under the pointer is used again.
  expect((await shell.panels.displayForPerson()).id).toBe(99)
})

test('a stop closes the panel windows, also one that is still opening, and saves their places', async () => {
  const { platform, shell, main, boundsFile } = await start()
  // Not awaited, so that the stop arrives during the opening. `closeAll` waits for the last queued
  // `show` before it lists the panels to close.
  const opening = main.ask('shell:openPanel', 'doc', 's1', '')
  await Promise.resolve()
  await shell.stop()
  await opening
  expect(platform.windows.map(({ destroyed }) => destroyed)).toEqual([false, true])
  expect(JSON.parse(readFileSync(boundsFile, 'utf8'))).toHaveProperty('doc')
})

test('windows go once their pages have put away what is not saved, or have hung', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { shell, main, open } = await start()
  const [doc, hung] = [await open('doc'), await open('image')]
  // Without this message a page cannot be asked to save, and its window would close at once.
  for (const window of [main, doc, hung]) window.tell('leaving:hears')
  for (const window of [doc, hung]) {
    await window.close()
    expect([window.visible, window.destroyed]).toEqual([false, false])
    expect(window.pushes.at(-1)?.channel).toBe('leaving:leave')
  }
  doc.tell('leaving:left')
  // Moves no time, but lets the pending promise callbacks run, which destroy the window.
  await vi.advanceTimersByTimeAsync(0)
  expect([doc.destroyed, hung.destroyed]).toEqual([true, false])

  const left = vi.fn()
  shell.savePages().then(left)
  // The hung page was asked at fake time 0, so its 5000 ms are not over yet. The main page answers
  // now, but the result must still wait for the hung one.
  await vi.advanceTimersByTimeAsync(4999)
  main.tell('leaving:left')
  await vi.advanceTimersByTimeAsync(0)
  expect(left).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect([hung.destroyed, left.mock.calls.length]).toEqual([true, 1])
})
