/*
 * Tests saving, listing, appending and polling of project files on real temporary folders, so that
 * links, file modes and modification times behave as on a real disk. Cases usually start from
 * `project`, which writes the given files and returns helpers for their paths and names. The
 * functions are called directly, except in the last test, which goes through a running engine to
 * check the events as well.
 */
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { readChangedFile } from './changed-file'
import { appendDoc, listDocs, saveDoc } from './docs'
import { docName } from './file-name'
import { FileWatches } from './file-watches'
import { readPlaces, savePlaces } from './places'
import { DOC_SAVE_COPY, FILE_COPY, SAVE_COPY, WORK_COPY } from './texts'
import { listWork, saveWork } from './work'

const MIB = 1024 * 1024

/**
 * `names` lists the documents folder whatever `folder` is, so it is of use only with the default.
 */
const project = (files: Record<string, string | Buffer> = {}, folder = '.pelmoria/docs') => {
  const cwd = tempFolder()
  const at = (name: string) => path.join(cwd, folder, name)
  mkdirSync(at(''), { recursive: true })
  for (const [name, content] of Object.entries(files)) writeFileSync(at(name), content)
  return { cwd, at, names: () => listDocs(cwd).docs.map(({ name }) => name) }
}
const numbered = (count: number, text: string) =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`${n + 1}.md`, text]))

// The long name has 118 + 3 = 121 characters, one more than allowed. `a.md.` fails because it does
// not end with the extension, and the line break in `a\n.md` is not at an end, so trimming does
// not remove it.
test.each([
  'con.md',
  'COM1.x.md',
  'a/b.md',
  '.a.md',
  'a..b.md',
  'a.md.',
  'a\n.md',
  'a.txt',
  `${'가'.repeat(118)}.md`,
  7,
])('the name %j is refused', (name) => expect(docName(name)).toBeUndefined())

test('a listing is in natural order, without what cannot be shown or would be saved elsewhere', () => {
  // `2.MD` is listed because the case of the extension does not matter, and `a?.md` because it can
  // still be read although it cannot be saved.
  const shown = ['1.md', '2.MD', '10.md', 'a?.md']
  const files = Object.fromEntries([...shown, ' 1.md', '.a.md', 'a.txt'].map((name) => [name, '']))
  const { cwd: docs, at, names } = project({ ...files, 'big.md': 'x'.repeat(MIB + 1) })
  // The link's name passes the filter, but its own status is not that of a regular file, so
  // reading skips it.
  symlinkSync(at('1.md'), at('link.md'))
  expect(names()).toEqual(shown)
  expect(listDocs(docs).tooBig).toEqual(['big.md'])

  const { cwd } = project({ ' x.json': '{}', 'aux.json': '{}', 'x.json': '{}' }, '.pelmoria/sheets')
  expect(listWork(cwd, 'sheet')).toMatchObject({ files: [{ name: 'x.json' }] })
})

test('of more than 30 files or 4 Mi characters, the oldest are left out of a listing', () => {
  const namesWithOld = (files: Record<string, string>, ...old: string[]) => {
    const { at, names } = project(files)
    // One second after the start of 1970, which makes these files the oldest whatever the order of
    // writing.
    for (const name of old) utimesSync(at(name), 1, 1)
    return names()
  }
  const weeks = numbered(31, '')
  const { '7.md': _, ...newest } = weeks
  expect(namesWithOld(weeks, '7.md')).toEqual(Object.keys(newest))
  // The four large files alone fill the limit exactly, and `5.md` goes one character over it.
  // `2.md` is the oldest and so is read last: 3 Mi + 1 characters are already taken, and its 1 Mi
  // no longer fits.
  const large = { ...numbered(4, 'x'.repeat(MIB)), '5.md': 'x' }
  expect(namesWithOld(large, '2.md')).toEqual(['1.md', '3.md', '4.md', '5.md'])
})

test('only the version that was read is replaced', () => {
  const { cwd, at } = project()
  const { doc } = saveDoc(cwd, ' plan.md ', '하나')
  // Changing the mode leaves the modification time alone, so `doc.updatedAt` is still the current
  // version.
  chmodSync(at('plan.md'), 0o640)
  // Without a base the save expects that no such file exists, so an existing one is a conflict,
  // just as with an outdated version.
  for (const base of [undefined, doc.updatedAt - 1]) {
    expect(saveDoc(cwd, 'plan.md', '둘', base)).toEqual({ doc, conflict: true })
  }
  const next = saveDoc(cwd, 'plan.md', '둘', doc.updatedAt)
  expect(next).toEqual({ doc: { name: 'plan.md', markdown: '둘', updatedAt: expect.any(Number) } })
  expect(next.doc.updatedAt).toBeGreaterThan(doc.updatedAt)
  // The single name shows that no temporary file is left, and the mode that the new file took over
  // the old one's.
  expect([readdirSync(at('')), statSync(at('plan.md')).mode & 0o777]).toEqual([['plan.md'], 0o640])
  // This name takes 80 × 3 + 3 = 243 bytes. A temporary name that added its 21 characters to it
  // would exceed the 255 bytes that many file systems allow.
  expect(saveDoc(cwd, `${'가'.repeat(80)}.md`, '').conflict).toBeUndefined()
})

test('an agent that writes between read and save is never overwritten, in 1,000 rounds', {
  timeout: 120_000,
}, () => {
  // Many files per round, since each round waits for one tick of the file clock.
  const { cwd, at } = project(numbered(25, ''))
  // 25 files in 40 rounds make the 1,000, and 25 is within the 30 files that a listing returns.
  let { docs } = listDocs(cwd)
  for (let round = 0; round < 40; round++) {
    for (const { name, markdown } of docs) writeFileSync(at(name), `${markdown}a`)
    docs = docs.map(({ name, markdown, updatedAt }) => {
      // `updatedAt` is from before the agent's write, so this save must be refused. The answer
      // carries the agent's text, and the second save builds on that, so each round adds `ap`.
      const refused = saveDoc(cwd, name, `${markdown}p`, updatedAt)
      expect(refused).toMatchObject({ conflict: true, doc: { markdown: `${markdown}a` } })
      return saveDoc(cwd, name, `${refused.doc.markdown}p`, refused.doc.updatedAt).doc
    })
  }
  for (const { name } of docs) expect(readFileSync(at(name), 'utf8')).toBe('ap'.repeat(40))
})

test('a write in the same millisecond as the one that was read is a conflict too', () => {
  const { cwd, at } = project()
  for (let round = 0; round < 20; round++) {
    writeFileSync(at('a.md'), 'half')
    const [read] = listDocs(cwd).docs
    // Nothing waits between the read and this write. The times still differ, because reading a
    // file that was just written waits for the clock to move on.
    writeFileSync(at('a.md'), 'whole')
    expect(saveDoc(cwd, 'a.md', 'mine', read?.updatedAt).conflict).toBe(true)
  }
})

test('nothing is written through a link, or over what could not be read', () => {
  // The two bytes of `old.md` are not valid UTF-8, and `big.md` is one byte over the limit.
  const { cwd, at } = project({ 'old.md': Buffer.from([0xc7, 0xd1]), 'big.md': 'x'.repeat(MIB + 1) })
  symlinkSync(at('nowhere'), at('link.md'))
  // Only `old.md` can be listed, so this is its true version. Its save passes the version check
  // and is refused for the encoding alone.
  const base = listDocs(cwd).docs[0]?.updatedAt
  for (const name of ['old.md', 'big.md', 'link.md']) {
    expect(() => saveDoc(cwd, name, 'x', base)).toThrow(SAVE_COPY.unreadable)
  }

  const linked = tempFolder()
  // The link is a parent of the documents folder, not the folder itself.
  symlinkSync(path.join(cwd, '.pelmoria'), path.join(linked, '.pelmoria'))
  expect(listDocs(linked)).toEqual({ docs: [] })
  expect(() => saveDoc(linked, 'a.md', '')).toThrow(DOC_SAVE_COPY.link)
  expect(() => saveDoc(path.join(cwd, 'gone'), 'a.md', '')).toThrow(SAVE_COPY.noFolder)
  expect(() => saveDoc(cwd, 'a.md', undefined)).toThrow(DOC_SAVE_COPY.notText)
})

test('a work file is a JSON object, stored as given', () => {
  const { cwd } = project()
  for (const text of ['[]', 'null', '1', '{']) {
    expect(() => saveWork(cwd, 'board', 'a.json', text)).toThrow(WORK_COPY.notObject)
  }
  // Half a Mi of characters with 3 bytes each are 1.5 MiB: the limit counts bytes, not characters.
  expect(() => saveWork(cwd, 'timeline', 'a.json', `{"a":"${'가'.repeat(MIB / 2)}"}`)).toThrow(
    '타임라인이 너무 커요',
  )
  // The two spaces would be lost if the object were parsed and written anew.
  expect(saveWork(cwd, 'board', 'a.json', '{  }').file.text).toBe('{  }')
})

test('appended text begins on a line of its own', () => {
  const { cwd } = project()
  expect(['a', 'b\n', 'c'].map((text) => appendDoc(cwd, 'a.md', text).markdown)).toEqual([
    'a',
    'a\nb\n',
    'a\nb\nc',
  ])
})

test('the canvas keeps its first 300 usable places', () => {
  const { cwd } = project()
  expect(readPlaces(cwd)).toEqual({ sections: {}, updatedAt: null })
  const place = { x: 12.6, y: 0 }
  const good = Array.from({ length: 301 }, (_, n) => [`deck:${n}`, place] as const)
  // These come first in the saved object, yet must not use up any of the 300 places.
  const bad = { 'deck:': place, 'other:a': place, system: { x: 1e8, y: 0 }, 'board:a': { x: '1', y: 0 } }
  const saved = savePlaces(cwd, { ...bad, ...Object.fromEntries(good) })
  expect(Object.entries(saved.sections)).toEqual(good.slice(0, 300).map(([key]) => [key, { x: 13, y: 0 }]))
  // The second save gives no base although the file now exists, so it is a conflict and returns
  // the stored places.
  expect([readPlaces(cwd), savePlaces(cwd, {})]).toEqual([saved, { ...saved, conflict: true }])
})

test('places that a merge has left in conflict are not overwritten', () => {
  const broken = '{\n<<<<<<< HEAD\n  "sections": {}\n=======\n  "sections": {}\n>>>>>>> main\n}\n'
  const { cwd, at } = project({ 'board.json': broken }, '.pelmoria')
  const { updatedAt } = readPlaces(cwd)
  // With the current version as base there is no conflict, so only the check for broken content
  // keeps both sides of the merge from being overwritten.
  expect(() => savePlaces(cwd, {}, updatedAt ?? undefined)).toThrow('board.json')
  expect(readFileSync(at('board.json'), 'utf8')).toBe(broken)
})

test('only a text file that the conversation changed is read', () => {
  const { cwd, at } = project({ 'a.TXT': '글', 'b.md': '', 'c.json': '', 'big.md': 'x'.repeat(MIB + 1) }, '.')
  symlinkSync(at('b.md'), at('link.md'))
  // `out/d.md` is a regular file, but its real path is in another project.
  symlinkSync(project({ 'd.md': '' }, '.').cwd, at('out'))
  // `b.md` is left out, so it is refused although it is a readable text file.
  const changed = ['a.TXT', 'c.json', 'link.md', 'out/d.md', 'big.md', 'gone.md'].map(at)
  const read = (name: string) => () => readChangedFile(cwd, changed, at(name))
  expect(read('a.TXT')()).toMatchObject({ path: at('a.TXT'), text: '글' })
  for (const name of ['b.md', 'c.json', 'link.md', 'out/d.md'])
    expect(read(name)).toThrow(FILE_COPY.notChanged)
  expect(read('big.md')).toThrow(FILE_COPY.tooBig)
  expect(read('gone.md')).toThrow(FILE_COPY.missing)
})

test('a polled file is reported when it changes, goes and comes back, to those who still watch', async () => {
  const { at } = project({ 'a.md': '' })
  const heard = new Set<string>()
  const watches = new FileWatches((key) => heard.add(key), 10)
  onTestFinished(() => watches.stop())
  for (const key of ['s1', 's2']) watches.watch(key, at('a.md'))
  // A change before the first poll goes unnoticed, so write until one is reported.
  await vi.waitFor(() => {
    // Stops writing after the first report, so that no late change disturbs the steps below.
    if (heard.size === 0) writeFileSync(at('a.md'), String(Math.random()))
    expect([...heard]).toEqual(['s1', 's2'])
  })
  watches.forget('s1')
  // After the second rename the file has the same time, size and inode as before it went, so
  // comparing these alone would not reveal its return.
  for (const change of [() => renameSync(at('a.md'), at('b.md')), () => renameSync(at('b.md'), at('a.md'))]) {
    heard.clear()
    change()
    await vi.waitFor(() => expect([...heard]).toEqual(['s2']))
  }
})

test("the skill's example is listed and announced, and so is a saved sheet", async () => {
  const engine = openEngine(tempFolder())
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  await engine.start()
  const { key: sessionKey } = await engine.call('zun.history', {})
  // Listing also starts the watch, so it has to come before the file is written.
  const { dir } = await engine.call('doc.list', { sessionKey })

  const skill = readFileSync(
    new URL('../../../../plugins/pelmoria/skills/documents/SKILL.md', import.meta.url),
    'utf8',
  )
  const [, name = '', markdown = ''] =
    /`\.pelmoria\/docs\/([^`]+)`:\s+```markdown\n(.+)```/s.exec(skill) ?? []
  mkdirSync(dir, { recursive: true })
  writeFileSync(path.join(dir, name), markdown)
  await vi.waitFor(() => expect(events).toContainEqual({ type: 'doc.changed', sessionKey }))
  expect((await engine.call('doc.list', { sessionKey })).docs).toMatchObject([
    { name: docName(name), markdown },
  ])

  // Saving starts the watch on sheets itself, so no listing is needed first.
  await engine.call('work.save', { sessionKey, kind: 'sheet', name: 'a.json', text: '{}' })
  await vi.waitFor(() => expect(events).toContainEqual({ type: 'work.changed', sessionKey, kind: 'sheet' }))
  // 'doc' names a folder that can be watched, but it is not a work kind.
  await expect(engine.call('work.list', { sessionKey, kind: 'doc' as never })).rejects.toThrow(WORK_COPY.kind)
})
