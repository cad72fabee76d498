/*
 * Checks the search for earlier use on temporary folders and a database: first the graphs of a
 * single folder, then the traces together. The second test adds one trace after another to the
 * same places, so its steps build on each other and their order matters.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { graphsIn, usedApps } from './used-apps'

/** A folder with generation graphs, by their file names. */
const withGraphs = (graphs: Record<string, string>): string => {
  const folder = tempFolder()
  // `graphsIn` looks in this subfolder and nowhere else in the folder.
  const place = path.join(folder, '.pelmoria', 'image')
  mkdirSync(place, { recursive: true })
  for (const [name, graph] of Object.entries(graphs)) writeFileSync(path.join(place, name), graph)
  return folder
}

/**
 * The `null` node must not stop the search, and `concat`, in last place, is the one kind here that
 * marks a video graph.
 */
const VIDEO = '{"nodes":[null,{"kind":"prompt"},{"kind":"concat"}]}'

// `any` goes by file names alone, so a broken graph still counts as use, while `video` needs
// readable content. `b.JSON` counts because the ending is compared in lower case.
test.each([
  ['no folder', () => path.join(tempFolder(), 'none'), { any: false, video: false }],
  ['other files', () => withGraphs({ 'a.png': VIDEO }), { any: false, video: false }],
  ['a broken graph', () => withGraphs({ 'a.json': '{' }), { any: true, video: false }],
  ['a graph for videos', () => withGraphs({ 'a.json': '{}', 'b.JSON': VIDEO }), { any: true, video: true }],
])('%s', (_what, folder, found) => {
  expect(graphsIn(folder())).toEqual(found)
})

test('looks for use in keys, in spending, in the folders of conversations and among recordings', () => {
  const db = tempDb()
  const dataDir = tempFolder()
  const meetingsDir = path.join(dataDir, 'meetings')
  const use = (imageKeys?: { has(provider: string): boolean }) => {
    const found = usedApps({ db, dataDir, folders: [tempFolder()], meetingsDir, imageKeys })
    return Object.entries(found).flatMap(([id, used]) => (used ? id : []))
  }
  // Slides are on without any trace, so they appear in each result.
  expect(use()).toEqual(['slides'])
  expect(use({ has: (provider) => provider === 'kling' })).toEqual(['video', 'slides'])

  mkdirSync(path.join(meetingsDir, 'one'), { recursive: true })
  writeFileSync(path.join(meetingsDir, 'one', 'meeting.json'), '{}')
  const add = db.prepare('INSERT INTO sessions (key, kind, cwd) VALUES (?, ?, ?)')
  // Folders of rooms are not searched, so this video graph changes nothing; the new entry comes
  // from the recording.
  add.run('room:1', 'room', withGraphs({ 'a.json': VIDEO }))
  expect(use()).toEqual(['slides', 'meeting'])
  // A graph without nodes shows use of pictures but not of videos.
  add.run('project:1', 'project', withGraphs({ 'a.json': '{}' }))
  expect(use()).toEqual(['image', 'slides', 'meeting'])
})
