/*
 * Runs the real handlers of `registerSlidesIpc` against a recording platform with two windows and
 * an engine that reads a sample deck from a temporary folder. The save dialog, the exporter and
 * the `onShow` callback are mocks, so a test decides how each one answers, and no slide is drawn.
 * Every test calls `connect` for its own set, then sends requests or positions from a window and
 * checks the replies, the mock calls and what the other window received.
 */
import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { expect, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import type { AppWindow } from '../platform'
import type { DeckExport } from './export-deck'
import { registerSlidesIpc } from './slides-channels'

const HIDDEN = '<meta name="pelmoria-frame" content="hidden=1">'

const connect = async (hidden: string[] = []) => {
  const folder = tempFolder()
  const { dir } = writeSampleDeck(path.join(folder, 'assistant'), { deck: 'q3', slides: 12 })
  // The marker replaces the slide's whole content, so the outline lists the slide as hidden and
  // `readSlides` drops it.
  for (const name of hidden) writeFileSync(path.join(dir, name), HIDDEN)
  const saveFile = vi.fn<RecordingPlatform['saveFile']>(async () => '/chosen')
  const exportDeck = vi.fn(async (_: unknown, _job: DeckExport) => {})
  const onShow = vi.fn<(presenter: AppWindow | null) => void>()
  const platform = Object.assign(new RecordingPlatform(folder), { saveFile })
  const open = () => platform.openWindow({ page: '', title: '', width: 1, height: 1, background: '' })
  const [main, panel] = [await open(), await open()]
  registerSlidesIpc({
    platform,
    engine: openEngine(folder),
    win: () => main,
    windows: () => [main, panel],
    onShow,
    exportDeck,
  })
  const ask = (format = 'pdf', deck = 'q3') => main.ask('slides:export', 'zun:pc', deck, format)
  return { folder, platform, main, panel, saveFile, exportDeck, onShow, ask }
}

test('the shown slides go, in order and with their pictures, to the chosen path', async () => {
  const { folder, platform, saveFile, exportDeck, ask } = await connect(['03.html', '07.html'])
  expect(await ask('pptx-image')).toEqual({ path: '/chosen' })
  expect(saveFile.mock.lastCall?.[0]).toMatchObject({
    title: '슬라이드 내보내기',
    suggested: path.join(folder, 'q3.pptx'),
    filter: { name: 'PowerPoint', extension: 'pptx' },
  })
  // Taking `slides` out lets `toEqual` check the rest of the job exactly.
  const { slides = [], ...job } = exportDeck.mock.lastCall?.[1] ?? {}
  expect(job).toEqual({ format: 'pptx-image', title: 'q3', file: '/chosen' })
  expect(slides.map(({ name }) => Number.parseInt(name, 10))).toEqual([1, 2, 4, 5, 6, 8, 9, 10, 11, 12])
  // Slides 1, 2 and 4 come first because 3 is hidden, so index 2 is slide 4.
  expect(slides[2]?.html).toContain('src="data:image/png;base64,')
  expect(platform.shownInFolder).toEqual(['/chosen'])
})

test('a request that cannot succeed opens no dialog', async () => {
  const all = Array.from({ length: 12 }, (_, index) => `${String(index + 1).padStart(2, '0')}.html`)
  const { platform, saveFile, ask } = await connect(all)
  await expect(platform.strangerAsks('slides:export', 'zun:pc', 'q3', 'pdf')).rejects.toThrow('forbidden')
  await expect(ask('docx')).rejects.toThrow('bad request')
  // One character more than `MAX_DECK_NAME` allows.
  await expect(ask('pdf', 'a'.repeat(41))).rejects.toThrow('bad request')
  await expect(ask('pdf', 'gone')).rejects.toThrow('덱을 찾지 못했어요')
  await expect(ask()).rejects.toThrow('내보낼 슬라이드가 없어요')
  expect(saveFile).not.toHaveBeenCalled()
})

test('a cancelled dialog writes nothing; without a dialog the file goes to the downloads and replaces none', async () => {
  const { folder, saveFile, exportDeck, ask } = await connect()
  // Null means the user cancelled, while undefined means the platform has no dialog and leads to
  // `freePath`.
  saveFile.mockResolvedValueOnce(null).mockResolvedValueOnce(undefined)
  expect(await ask()).toBeNull()
  expect(exportDeck).not.toHaveBeenCalled()
  writeFileSync(path.join(folder, 'q3.pdf'), '')
  expect(await ask()).toEqual({ path: path.join(folder, 'q3 (1).pdf') })
})

test('one export runs at a time, also when two dialogs were open, and a failed one frees the way', async () => {
  const { saveFile, exportDeck, ask } = await connect()
  const dialogs: ((path: string) => void)[] = []
  let fail = (_: Error) => {}
  for (const _ of [1, 2])
    saveFile.mockImplementationOnce(() => new Promise((resolve) => dialogs.push(resolve)))
  exportDeck.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  const first = ask()
  // Waiting here makes sure that the first dialog in the list belongs to `first`.
  await vi.waitUntil(() => dialogs.length === 1)
  const second = ask()
  await vi.waitUntil(() => dialogs.length === 2)
  // Both requests passed the first busy check before either chose a file. `first` resumes first
  // and sets `exporting`, so `second` fails at the check after the dialog.
  for (const choose of dialogs) choose('/chosen')
  await expect(second).rejects.toThrow('다른 덱을 내보내는 중이에요')
  // This request fails at the earlier check, before it reads the deck or opens a dialog.
  await expect(ask()).rejects.toThrow('다른 덱을 내보내는 중이에요')
  fail(new Error('ENOSPC'))
  await expect(first).rejects.toThrow('ENOSPC')
  expect(await ask()).toEqual({ path: '/chosen' })
})

test('a valid position reaches the other windows, cleaned, and never its sender', async () => {
  const { main, panel } = await connect()
  const go = { sessionKey: 'zun:pc', deck: 'q3', index: -1, step: 0 }
  // The first three are refused as a whole. The last is passed on without its extra field, so the
  // panel gets exactly one message.
  for (const more of [{ index: 200 }, { step: 51 }, { deck: 'q 3' }, { other: 1 }])
    main.tell('slides:go', { ...go, ...more })
  expect([main.pushes, panel.pushes]).toEqual([[], [{ channel: 'slides:go', args: [go] }]])
})

test('a show is on from its first position to its end, or until its window is hidden or its page has crashed', async () => {
  const { main, panel, onShow } = await connect()
  const go = { sessionKey: 'zun:pc', deck: 'q3', index: 0, step: 0 }
  // Empties the recorded calls, so each check sees only what came since the last one. Windows
  // become their index, 0 for main and 1 for the panel, and null stays null.
  const said = () => onShow.mock.calls.splice(0).map(([presenter]) => presenter && windows.indexOf(presenter))
  const windows: AppWindow[] = [main, panel]
  panel.tell('slides:go', go)
  main.tell('slides:go', { ...go, index: -1 })
  main.tell('slides:go', go) // the audience's window changes the slide
  panel.happens('blur')
  // The three reports are the panel's start, the slide change by main, which leaves the panel as
  // presenter, and the blur. Index -1 reports nothing.
  expect(said()).toEqual([1, 1, 1])
  panel.tell('slides:go', { ...go, end: true })
  // The end removed the window's listeners, so this reload adds no second null.
  panel.happens('reloaded')
  expect(said()).toEqual([null])
  for (const end of ['reloaded', 'hide'] as const) {
    main.tell('slides:go', go)
    main.happens(end)
    expect(said()).toEqual([0, null])
  }
})
