/*
 * Tests the slides methods together with the folder watch behind them. Most tests go through a
 * full engine with a deck on disk, while the second builds the area by hand with a fake clock and
 * a fake watcher, so that it can count watches and fire changes itself. Uploads are followed from
 * the first chunk to the stored picture.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { ConversationKind } from '@pelmoria/contract'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test, vi } from 'vitest'
import { openDeck, readFiles } from '../../testing/deck-fixture'
import { FakeClock } from '../../testing/fake-clock'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'
import type { Core } from '../core'
import type { WatchListener } from '../folder-boards'
import { ASSET_COPY, EDIT_COPY } from '../frames'
import type { Conversation } from '../sessions'
import { slidesArea } from './area'
import { slidesDir } from './deck-paths'
import { DECK_COPY, SLIDE_COPY } from './texts'

test('a conversation hears of a slides folder that appears, and of a slide that the engine has replaced before', async () => {
  const { engine, sessionKey, root, dir, call, act } = openDeck(null)
  const heard = vi.fn()
  engine.onEvent(heard)
  // Clears earlier events first, so that only an event caused by this change can satisfy the wait.
  const hears = async (change: () => unknown) => {
    heard.mockClear()
    await change()
    await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ type: 'slides.changed', sessionKey }))
  }
  // Asking for the decks starts the watch even though there is no folder yet, and must not create
  // the folder.
  await call('slides.decks')
  expect(existsSync(root)).toBe(false)
  await hears(() => writeFiles(dir, { '01.html': 'A', 'assets/a.png': '' }))
  // Hiding goes through the engine, which replaces the file. The next write comes from outside and
  // must still be heard, so the watch may not stay bound to the replaced file.
  await hears(() => act({ kind: 'hide', name: '01.html', hidden: true }))
  await hears(() => writeFiles(dir, { '01.html': 'B' }))
  await hears(() => writeFiles(dir, { 'assets/a.png': 'a' }))
})

test('a message starts the watch while the app is on; removing the conversation and stopping end it', async () => {
  const cwd = tempFolder()
  writeFiles(slidesDir(cwd), { 'q3/01.html': '' })
  const [clock, emit, close] = [new FakeClock(), vi.fn(), vi.fn()]
  const listeners: WatchListener[] = []
  let installed = false
  const area = slidesArea({ emit, clock } as unknown as Core, {
    sessions: { existing: vi.fn() },
    apps: { installed: () => installed },
    attachments: { takeUploads: vi.fn(), abortUpload: vi.fn(), remove: vi.fn() },
    watchDesignSystem: vi.fn(),
    // Stands for the file system: it keeps the listener for firing changes by hand and hands out a
    // `close` that can be counted.
    slidesWatch: (_, listener) => {
      listeners.push(listener)
      return { close }
    },
  })
  // The hook only watches; the text for the agent must come back unchanged in every case.
  const send = (key: string, kind: ConversationKind, text = '덱') =>
    expect(area.sessionHooks.forAi(text, { key, kind, cwd } as Conversation)).toBe(text)

  // No watch may start here, because the app is not installed yet. The room and the "/design"
  // message below must not start one either.
  send('off', 'project')
  installed = true
  send('room', 'room')
  send('design', 'project', '/design 홈')
  // Both conversations share one folder, so they share one watcher, and forgetting one must leave
  // it running for the other.
  for (const key of ['kept', 'removed']) send(key, 'project')
  area.sessionHooks.forgetConversation('removed')

  // Ten quick changes must end as a single event, sent once the clock has moved on, and only for
  // the conversation that is still kept.
  for (let n = 0; n < 10; n++) listeners[0]?.changed('01.html')
  await clock.advance(1000)
  expect(emit.mock.calls).toEqual([[{ type: 'slides.changed', sessionKey: 'kept' }]])
  await area.stop()
  expect([listeners.length, close.mock.calls.length]).toEqual([1, 1])
})

test('the methods that change slides check their params before the conversation', async () => {
  const { call } = openDeck({})
  // The key is unknown in each row, so a params failure proves that the params were checked first.
  // Only the last row has valid params and gets as far as the missing conversation.
  for (const [method, params, failure] of [
    ['slides.edit', { name: 'a.html', base: 1, at: 2.5, edit: { text: '' } }, EDIT_COPY.editBadValue],
    ['slides.batch', { name: 'a.html', base: 1, edits: [{ at: 1 }] }, EDIT_COPY.editBatchBad],
    ['slides.redo', {}, EDIT_COPY.editNoFile],
    ['slides.reorder', { order: [{ name: 'a.html', base: Infinity }] }, EDIT_COPY.reorderBad],
    ['slides.slide', { op: { op: 'add', deck: 'other', after: null, slides: [] } }, SLIDE_COPY.slideBad],
    ['slides.frames', { names: [] }, '대화를 찾을 수 없어요'],
  ] as const) {
    await expect(call(method, { sessionKey: 'unknown', ...params })).rejects.toThrow(failure)
  }
})

test('an upload becomes a picture of the deck, and never outlives the call', async () => {
  const { engine, data, call } = openDeck({})
  const add = async (bytes: Buffer, params = {}) => {
    const { id } = await engine.call('upload.begin', { name: '로고.png', mediaType: '', size: bytes.length })
    // Sends pieces of 256 KiB, each encoded on its own, with `offset` counted in raw bytes.
    for (let offset = 0; offset < bytes.length; offset += 256 * 1024) {
      const chunk = bytes.toString('base64', offset, offset + 256 * 1024)
      await engine.call('upload.chunk', { id, offset, data: chunk })
    }
    return call('slides.addUpload', { upload: id, ...params })
  }
  const pixel = Buffer.from(PIXEL.data, 'base64')
  expect(await add(pixel)).toEqual({ src: 'assets/로고.png' })
  await expect(add(pixel, { deck: 'other' })).rejects.toThrow(DECK_COPY.noDeck)
  await expect(add(Buffer.from('text'))).rejects.toThrow(ASSET_COPY.assetBad)
  await expect(add(Buffer.alloc(8 * 1024 * 1024 + 1))).rejects.toThrow(ASSET_COPY.assetTooBig)
  // One upload succeeded and three failed for different reasons, yet no attachment may be left
  // behind.
  expect(readFiles(join(data, 'attachments'))).toEqual({})

  // The name is already taken by the upload above, so this picture gets "-2" instead of replacing
  // it.
  await call('slides.addAsset', { name: '로고.png', data: PIXEL.data })
  expect((await call('slides.assets')).assets.map(({ name }) => name).sort()).toEqual([
    '로고-2.png',
    '로고.png',
  ])
})
