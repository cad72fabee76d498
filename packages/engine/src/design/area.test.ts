/*
 * Runs the design methods against real files in temporary folders, so that editing, listing,
 * inlining and watching are checked by what ends up on disk or in the reply. Most tests go through
 * `open`, which starts an engine and collects its events; they write files directly, as the agent
 * would, and then call methods as the page would. The last test builds `designArea` alone with a
 * fake clock, to see which messages start watches. Order matters within a test, since later steps
 * build on the files, undo history and watches left by earlier ones.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import type { ConversationKind, DesignFrame, EngineEvent, MethodName } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { PIXEL } from '../../testing/pixel'
import { tempFolder } from '../../testing/temp-db'
import type { Core } from '../core'
import { ASSET_COPY, EDIT_COPY } from '../frames'
import type { Conversation } from '../sessions'
import { designArea } from './area'
import { designDir, designSystemDir } from './design-folders'

const write = (file: string, content: string | Buffer) => {
  // Makes missing parent folders, so a test that uses plain `writeFileSync` instead relies on the
  // folder being there already.
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

const open = () => {
  const data = tempFolder()
  const engine = openEngine(data)
  const sessionKey = 'zun:pc'
  // Has to be the folder that the engine gives this conversation, since the tests write below it
  // directly and expect the engine to see the files.
  const cwd = join(data, 'assistant')
  const events: EngineEvent[] = []
  engine.onEvent((event) => void events.push(event))
  const hears = async (type: EngineEvent['type'], change: () => void) => {
    // Cleared before the change, so that an event from an earlier step cannot satisfy the wait.
    events.length = 0
    change()
    await vi.waitFor(() => expect(events).toContainEqual({ type, sessionKey }))
  }
  const list = async () => (await engine.call('design.list', { sessionKey })).frames
  /** Calls a method with params that its types forbid. */
  const callWith = (method: MethodName, params: object) =>
    engine.call(method, { sessionKey, ...params } as never)
  return { engine, sessionKey, cwd, dir: designDir(cwd), hears, list, callWith }
}

/** The position of the element's start tag in the file, which the page gets as an attribute. */
const offsetOf = (frame: DesignFrame | null | undefined, tag: string) =>
  Number(new RegExp(`<${tag} data-pmx-at="(\\d+)"`).exec(frame?.html ?? '')?.[1])

test('edits change their own bytes only, and what the agent wrote in between is kept', async () => {
  const { engine, sessionKey, dir, list } = open()
  const name = '01-home.html'
  const file = join(dir, name)
  // Full of things that parsing and writing out again would alter: a byte order mark, CRLF, an
  // uppercase tag, an unquoted attribute, `<` inside a script and an entity. The mark and the
  // emoji also make character positions differ from byte positions.
  const page =
    '\uFEFF<!DOCTYPE html>\r\n<BODY class = x>😀<script>a<b</script>\r\n\t<h1>환영</h1><div id=box>&nbsp;</div>'
  write(file, page)
  const [listed] = await list()
  const retype = (frame: DesignFrame | null | undefined) =>
    engine.call('design.edit', {
      sessionKey,
      name,
      base: frame?.updatedAt ?? 0,
      at: offsetOf(frame, 'h1'),
      edit: { text: '안녕' },
    })

  // The new `nav` pushes the `h1` back, so both the offset and the `base` taken from the first
  // listing are out of date.
  const byAgent = page.replace('<h1>', '<nav>메뉴</nav><h1>')
  write(file, byAgent)
  const stale = await retype(listed)
  // A conflict leaves the agent's version on disk untouched.
  expect([stale.conflict, readFileSync(file, 'utf8')]).toEqual([true, byAgent])

  // The conflict's reply carries the current frame, so the retry needs no new listing.
  const { frame } = await retype(stale.frame)
  const retyped = byAgent.replace('환영', '안녕')
  expect(readFileSync(file, 'utf8')).toBe(retyped)

  // Both offsets come from the same state of the file. The style added to `nav` lengthens the text
  // before `div`, so the batch must not apply the second offset to the already changed text.
  const edits = ['nav', 'div'].map((tag) => ({ at: offsetOf(frame, tag), edit: { move: { x: 8, y: -4 } } }))
  await engine.call('design.batch', { sessionKey, name, base: frame?.updatedAt ?? 0, edits })
  const moved = retyped.replace(/<(nav|div)/g, '<$1 style="translate: 8px -4px"')
  expect(readFileSync(file, 'utf8')).toBe(moved)

  // One undo takes back the whole batch but keeps the earlier retyping.
  expect((await engine.call('design.undo', { sessionKey, name })).undone).toBe(true)
  expect(readFileSync(file, 'utf8')).toBe(retyped)
  const redone = await engine.call('design.redo', { sessionKey, name })
  expect(readFileSync(file, 'utf8')).toBe(moved)
  expect(await list()).toEqual([redone.frame])
})

test('the first 40 names are listed in natural order, less those that cannot be read', async () => {
  const { engine, sessionKey, dir, list } = open()
  // The loop below writes without creating the folder, so it has to exist once this listing has
  // returned.
  expect(await engine.call('design.list', { sessionKey })).toEqual({ dir, frames: [], marks: [] })
  // File 2 is 3 MB and cannot be listed, but it still takes one of the 40 places: names 1 to 40
  // are chosen, and 39 frames come back.
  for (let n = 1; n <= 45; n++)
    writeFileSync(join(dir, `${n}.HTM`), n === 2 ? 'x'.repeat(3 * 1024 * 1024) : '')
  // Neither a hidden file nor another file type may use up a place; both would sort ahead of 1.
  for (const name of ['.0.html', '0.txt']) write(join(dir, name), '')
  expect((await list()).map(({ name }) => Number.parseInt(name, 10))).toEqual([
    1,
    ...Array.from({ length: 38 }, (_, n) => n + 3),
  ])

  // After months, the latest work is what the person wants to see.
  for (let n = 1; n <= 40; n++) utimesSync(join(dir, `${n}.HTM`), n / 100, n / 100)
  // Files 1 to 40 now date from 1970, milliseconds apart, which counts as equally old. The five
  // new ones come first and 1 to 35 fill the other places. File 2 fails again, so 39 are shown and
  // 6 are left: 2 and 36 to 40.
  const { frames, left, marks } = await engine.call('design.list', { sessionKey })
  expect(frames.map(({ name }) => Number.parseInt(name, 10)).slice(-6)).toEqual([35, 41, 42, 43, 44, 45])
  expect([frames.length, left]).toEqual([39, 6])

  // A file that the page already has is not sent again.
  writeFileSync(join(dir, '45.HTM'), '<p>새 글')
  // Only the rewritten file has a mark that is not in `have`, so it alone comes with its HTML.
  const again = await engine.call('design.list', { sessionKey, have: marks })
  expect(again.frames.flatMap(({ name, html }) => (html ? name : []))).toEqual(['45.HTM'])
})

test('a frame gets tokens, themes and pictures; a card of the design system gets the tokens alone', async () => {
  const { engine, sessionKey, cwd, dir, list } = open()
  const { src } = await engine.call('design.addAsset', { sessionKey, name: '점.png', data: PIXEL.data })
  const url = `data:image/png;base64,${PIXEL.data}`
  expect((await engine.call('design.assets', { sessionKey })).assets).toMatchObject([{ src, preview: url }])

  const page = `<link href="themes/night.css"><link href="tokens.css"><img src="${src}">`
  for (const folder of [dir, designSystemDir(cwd)]) write(join(folder, 'a.html'), page)
  write(join(dir, 'themes', 'night.css'), 'NIGHT')
  // The search for `>TOKENS<` fails if the byte order mark is copied into the page along with the
  // text.
  write(join(designSystemDir(cwd), 'tokens.css'), '\uFEFFTOKENS')
  const inlined = ({ html }: DesignFrame) => ['>NIGHT<', '>TOKENS<', url].map((part) => html.includes(part))
  expect((await list()).map(inlined)).toEqual([[true, true, true]])
  // The same page stands in both folders, so the difference comes from the kind of listing and not
  // from the content.
  expect((await engine.call('designSystem.list', { sessionKey })).frames.map(inlined)).toEqual([
    [false, true, false],
  ])
})

test('after a listing the conversation hears of frames, themes, pictures and the design system', async () => {
  const { cwd, dir, list, hears } = open()
  await list()
  await hears('designSystem.changed', () => write(join(designSystemDir(cwd), 'tokens.css'), ''))
  // A new subfolder counts as a change even without a file in it.
  await hears('design.changed', () => mkdirSync(join(dir, 'themes', 'night'), { recursive: true }))
  await list()
  await hears('design.changed', () => write(join(dir, 'themes', 'night', 'title.html'), ''))
  await hears('design.changed', () => write(join(dir, 'assets', 'hero.png'), 'first'))
  await list()
  // The name stays the same here, so the event has to come from the new content.
  await hears('design.changed', () => write(join(dir, 'assets', 'hero.png'), 'second'))
  await hears('design.changed', () => rmSync(dir, { recursive: true }))
  await list()
  // No parent folder is created here: the listing before it must have brought back the deleted
  // folder.
  await hears('design.changed', () => writeFileSync(join(dir, '01.html'), ''))
})

test('malformed requests are refused before the conversation is looked up', async () => {
  const { callWith } = open()
  const one = { at: 0, edit: { text: 'a' } }
  // Overrides the key that `callWith` fills in, and no conversation has this one.
  const file = { name: 'a.html', base: 1, sessionKey: 'nobody' }
  // The fourth row is well formed and so gets as far as the lookup, whose error it expects. That
  // shows that the other rows with this key fail earlier, on their own values.
  const refusals: [MethodName, object, string][] = [
    ['design.edit', { ...file, ...one, at: -1 }, EDIT_COPY.editBadValue],
    ['design.edit', { ...file, ...one, at: 1.5 }, EDIT_COPY.editBadValue],
    ['design.edit', { ...file, ...one, base: '1' }, EDIT_COPY.editBadValue],
    ['design.edit', { ...file, ...one }, '대화를 찾을 수 없어요'],
    ['design.batch', { ...file, edits: [{ ...one, more: 1 }] }, EDIT_COPY.editBatchBad],
    ['design.batch', { ...file, edits: Array(201).fill(one) }, EDIT_COPY.editBatchBad],
    ['design.batch', { name: 'a.html', base: 1, edits: [] }, EDIT_COPY.editBatchBad],
    [
      'design.batch',
      { name: 'a.html', base: 1, edits: [{ at: 0, edit: { comment: { text: 'a' } } }] },
      EDIT_COPY.editBatchBad,
    ],
    ['design.undo', { ...file, name: 5 }, EDIT_COPY.editNoFile],
    ['design.redo', { ...file, name: undefined }, EDIT_COPY.editNoFile],
    ['design.addAsset', { name: 5, data: PIXEL.data }, ASSET_COPY.assetBad],
  ]
  for (const [method, params, text] of refusals) await expect(callWith(method, params)).rejects.toThrow(text)
})

test('no file outside the folder is read or written, by a link or by ".."', async () => {
  const { engine, sessionKey, cwd, dir, list, callWith } = open()
  const outside = tempFolder()
  const secrets = ['a.html', 'a.png', 'a.css', 'tokens.css']
  for (const name of secrets) write(join(outside, name), '<p>SECRET</p>')
  // Lies beside the design folder, within the conversation's own folder, so it is reached by ".."
  // and not by a link.
  write(join(dir, '..', 'b.html'), '<p>SECRET</p>')
  write(join(dir, '..', 'b.png'), 'SECRET')
  // Four ways out: through a linked folder, through a linked file, by ".." and by an absolute
  // path.
  const pictures = ['assets/a.png', 'a.png', '../b.png', join(outside, 'a.png')]
  const page = `${pictures.map((src) => `<img src="${src}">`).join('')}<link href="themes/a.css"><link href="tokens.css">`
  write(join(dir, 'own.html'), page)
  for (const name of ['a.html', 'a.png']) symlinkSync(join(outside, name), join(dir, name))
  for (const link of [join(dir, 'assets'), join(dir, 'themes'), designSystemDir(cwd)])
    symlinkSync(outside, link)

  const frames = await list()
  // Apart from the offsets the page comes back as written, so no picture or stylesheet was
  // inlined. The linked `a.html` is missing from the list.
  expect(frames.map(({ html }) => html.replace(/ data-pmx-at="\d+"/g, ''))).toEqual([page])
  expect((await engine.call('designSystem.list', { sessionKey })).frames).toEqual([])
  expect(await engine.call('design.assets', { sessionKey })).toEqual({ assets: [] })
  await expect(callWith('design.addAsset', { name: 'c', data: PIXEL.data })).rejects.toThrow(
    ASSET_COPY.assetNoFolder,
  )
  for (const src of pictures.slice(0, 2)) {
    // The page begins with an `img`, so offset 0 and the current `base` are valid, and the refusal
    // is due to the picture alone.
    const params = { name: 'own.html', base: frames[0]?.updatedAt, at: 0, edit: { src } }
    await expect(callWith('design.edit', params)).rejects.toThrow(EDIT_COPY.editNoAsset)
  }
  // Undo is tried as well, because it writes files too.
  const refuses = async (name: string) => {
    for (const method of ['design.edit', 'design.undo'] as const) {
      await expect(callWith(method, { name, base: 0, at: 0, edit: { text: 'x' } })).rejects.toThrow(
        EDIT_COPY.editNoFile,
      )
    }
  }
  for (const name of ['a.html', '../b.html', 'x/../../b.html', 'assets/a.html', join(outside, 'a.html')])
    await refuses(name)

  rmSync(dir, { recursive: true })
  // Now the design folder itself is the link, so even plain names lead outside.
  symlinkSync(outside, dir)
  expect(await list()).toEqual([])
  await refuses('a.html')
  await expect(callWith('design.addAsset', { name: 'c', data: PIXEL.data })).rejects.toThrow(
    ASSET_COPY.assetNoFolder,
  )
  // The refused pictures left no new file behind the links.
  expect(readdirSync(outside).sort()).toEqual([...secrets].sort())
})

test('any message starts the watches, only "/design" creates the folder, and a removed conversation hears nothing', async () => {
  const cwd = tempFolder()
  const clock = new FakeClock()
  const emit = vi.fn()
  // `existing` returns nothing here, which is enough because `forAi` takes the folder from the
  // conversation it is given.
  const area = designArea({ emit, clock } as unknown as Core, { sessions: { existing: vi.fn() } })
  onTestFinished(area.stop)
  const send = (key: string, kind: ConversationKind, text: string) =>
    area.sessionHooks.forAi(text, { key, kind, cwd } as Conversation)

  // A room is not one of the assistant's own kinds, so even the command passes through unchanged
  // and starts no watch.
  expect(send('room', 'room', '/design 홈')).toBe('/design 홈')
  // Starts a watch although the folder does not exist yet, which the next check confirms.
  expect(send('plain', 'project', '홈')).toBe('홈')
  expect(existsSync(designDir(cwd))).toBe(false)
  // This call creates the folder that the write below needs.
  expect(send('removed', 'zun', '/design 홈')).toMatch(/\nThe person's request: 홈$/)
  area.sessionHooks.forgetConversation('removed')

  writeFileSync(join(designDir(cwd), '01.html'), '')
  // The boards run on the fake clock, so each try moves it on by a second until an event has been
  // emitted.
  await vi.waitFor(async () => {
    await clock.advance(1000)
    expect(emit).toHaveBeenCalled()
  })
  // All three conversations share one folder, so an event for the room or the removed one would
  // show up here. The set ignores repeated events.
  expect(new Set(emit.mock.calls.map(([event]) => event.sessionKey))).toEqual(new Set(['plain']))
})
