/*
 * Checks how the store decides whether a folder is a new project, one that is already open, or a
 * known one whose folder has moved. The tests work on real folders, links and database files,
 * because the decision rests on real paths and on the identity that the file system gives a
 * folder. `setUp` supplies an empty store and a function that makes folders under one root; the
 * test for a new PC builds its own, since it needs a database file that it can copy.
 */
import {
  copyFileSync,
  mkdirSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { openDb } from '../core'
import { ProjectStore } from './project-store'

const setUp = () => {
  // The temporary folder may itself lie behind a link, as on macOS. The store keeps real paths, so
  // the expected ones must be real too.
  const root = realpathSync(tempFolder())
  const folder = (name: string) => {
    const dir = path.join(root, name)
    mkdirSync(dir)
    return dir
  }
  return { root, folder, projects: new ProjectStore(tempDb(), new FakeClock()) }
}

test('a folder is opened once, under its real path, however it is named', () => {
  const { root, folder, projects } = setUp()
  const site = folder('site')
  const link = path.join(root, 'link')
  symlinkSync(site, link)
  expect(projects.add(link, '  ')).toMatchObject({ name: 'site', dir: site, starred: false, urgent: false })
  for (const again of [site, link, path.join(site, '..', 'site')]) {
    expect(() => projects.add(again)).toThrow('이미 프로젝트로 열려 있는 폴더예요')
  }
})

test('a project has the name that people type, and its folder the one on the disk', () => {
  const { folder, projects } = setUp()
  // Decomposed, the two syllables are six characters. The store composes them for the name only,
  // since the path must stay as the disk has it.
  const dir = folder('한글'.normalize('NFD'))
  expect(projects.add(dir)).toMatchObject({ name: '한글', dir })
})

test('a folder that was moved or renamed is the same project when it is opened again', () => {
  const { root, folder, projects } = setUp()
  const site = projects.add(folder('site'))
  const named = projects.add(folder('shop'), '가게')
  const moved = path.join(root, 'moved')
  renameSync(site.dir, moved)
  renameSync(named.dir, path.join(moved, 'shop'))
  const other = projects.add(folder('other')) // a new project: no lost folder had this identity
  // The name 'site' came from the folder, so it changes with it. '가게' was given by hand and stays.
  expect(projects.add(moved)).toEqual({ ...site, name: 'moved', dir: moved })
  expect(projects.add(path.join(moved, 'shop'))).toEqual({ ...named, dir: path.join(moved, 'shop') })
  expect(projects.list()).toHaveLength(3)
  expect(other.id).not.toBe(site.id)
})

test('a folder takes no project over whose own place is taken', () => {
  const { root, folder, projects } = setUp()
  const site = projects.add(folder('site'))
  const backup = path.join(root, 'backup')
  renameSync(site.dir, backup)
  // The old path exists again, so the project does not count as lost, and the backup gets a new id
  // although it carries the stored mark.
  folder('site')
  expect(projects.add(backup).id).not.toBe(site.id)
  expect(() => projects.add(site.dir)).toThrow('이미 프로젝트로')
})

test('on a new PC a folder is the project that had its name in the copied data', () => {
  const root = realpathSync(tempFolder())
  const folder = (...names: string[]) => {
    const dir = path.join(root, ...names)
    mkdirSync(dir, { recursive: true })
    return dir
  }
  const db = openDb(path.join(root, 'old.db'))
  const old = new ProjectStore(db, new FakeClock())
  const add = (...names: string[]) => old.add(folder('kim', ...names))
  const [shop, site, otherSite] = [add('가게'), add('a', 'site'), add('b', 'site')]
  // `foldersOf` splits at both kinds of slash, so the last folder of this Windows path is '가게' on
  // any system.
  db.prepare('UPDATE projects SET dir = ? WHERE id = ?').run('C:\\Users\\kim\\가게', shop.id)
  rmSync(path.join(root, 'kim'), { recursive: true })
  // The stored identity belongs to this PC, so the name alone does not count.
  expect(old.add(folder('elsewhere', 'b', 'site')).id).not.toBe(otherSite.id)

  db.close()
  // The copy is another file with its own identity, so the marks in it end in a foreign suffix and
  // folder names may decide.
  copyFileSync(path.join(root, 'old.db'), path.join(root, 'new.db'))
  const projects = new ProjectStore(openDb(path.join(root, 'new.db')), new FakeClock())
  // Two projects had a folder named "site", so neither is chosen.
  expect(projects.add(folder('lee', 'site')).id).not.toBe(site.id)
  // For 'b/site' the last folder fits two lost projects, and the parent 'b' leaves one. At the
  // next depth 'lee' does not fit 'kim', which ends the search with that single candidate.
  for (const [project, ...names] of [
    [shop, '가게'],
    [otherSite, 'b', 'site'],
    [site, 'a', 'site'],
  ] as const) {
    expect(projects.add(folder('lee', ...names))).toEqual({
      ...project,
      dir: path.join(root, 'lee', ...names),
    })
  }
})

test('only an existing folder can be opened', () => {
  const { root, projects } = setUp()
  const file = path.join(root, 'file')
  writeFileSync(file, '')
  for (const dir of [file, path.join(root, 'nowhere'), undefined as never]) {
    expect(() => projects.add(dir)).toThrow('폴더를 찾을 수 없어요')
  }
  expect(projects.list()).toEqual([])
})

test('marks are kept apart for each project', () => {
  const { folder, projects } = setUp()
  const one = projects.add(folder('one'))
  const two = projects.add(folder('two'))
  projects.setStarred(one.id, true)
  projects.setUrgent(two.id, true)
  expect(projects.list()).toEqual([
    { ...one, starred: true },
    { ...two, urgent: true },
  ])
})
