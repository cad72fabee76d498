/*
 * Checks the project methods against a real store and real settings in a temporary database, while
 * the conversations, the remote, the decisions and the graph are replaced by fixed answers.
 * `setUp` builds a fresh set for each test and hands out `events` and `removing`, in which the
 * replacements record what the methods did. The tests add their folders through the store itself,
 * which emits nothing, so `events` holds only what the methods emit.
 */
import { existsSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { Settings } from '../core'
import { projectMethods } from './methods'
import { ProjectStore } from './project-store'

const setUp = () => {
  const db = tempDb()
  const projects = new ProjectStore(db, new FakeClock())
  const events: string[] = []
  const removing: { projectId: string; stillThere: boolean }[] = []
  const methods = projectMethods({
    projects,
    conversations: {
      lastActiveAt: () => 7,
      removeProject: async (projectId) => {
        // The lookup runs during the call, so `stillThere` tells whether the project's row still
        // exists while its conversations are removed.
        removing.push({ projectId, stillThere: projects.get(projectId) !== undefined })
      },
      projectMoved: () => {},
    },
    settings: new Settings(db),
    zunDir: '/assistant',
    toolAvailable: (tool) => tool === 'ui',
    remoteOf: async () => ({ repo: 'me/site', branch: 'main' }),
    pm: { seatOf: () => null, setSeat: () => false },
    decisions: { open: () => 0 },
    buildGraph: () => {},
    emit: ({ type }) => events.push(type),
    log: () => {},
  })
  return { db, projects, events, removing, methods }
}

test('a mark is set by a plain "true" alone', async () => {
  const { methods, projects, events } = setUp()
  const { id } = projects.add(tempFolder())
  const star = async (starred: unknown) =>
    (await methods['project.star']({ projectId: id, starred: starred as boolean })).project.starred
  // Each value that is not a plain true follows a true, so it must clear the mark: 'true' and
  // undefined both fail `starred === true` and store false.
  expect([await star(true), await star('true'), await star(true), await star(undefined)]).toEqual([
    true,
    false,
    true,
    false,
  ])
  expect(events).toHaveLength(4)
  // The method is not async, so `find` throws at once instead of rejecting a promise. The call
  // therefore needs a function around it.
  expect(() => methods['project.urgent']({ projectId: 'gone', urgent: true })).toThrow(
    '프로젝트를 찾을 수 없어요',
  )
})

test('a project goes after its conversations, and its folder stays', async () => {
  const { methods, projects, removing } = setUp()
  const { id, dir } = projects.add(tempFolder())
  await methods['project.remove']({ id })
  expect(removing).toEqual([{ projectId: id, stillThere: true }])
  expect(projects.list()).toEqual([])
  expect(existsSync(dir)).toBe(true)
})

test('a project whose folder is gone is still listed, as missing', async () => {
  const { methods, projects } = setUp()
  rmSync(projects.add(tempFolder()).dir, { recursive: true })
  expect(await methods['project.list']({})).toMatchObject({
    projects: [{ missing: true, github: null, lastActiveAt: 7 }],
  })
})

test('the tools of a project and of the assistant are switched apart, and nothing else has any', async () => {
  const { methods, projects, events } = setUp()
  const { id } = projects.add(tempFolder())
  const { project } = await methods['project.setTools']({ id: 'zun', tools: { ui: false } })
  expect(project).toEqual({
    id: 'zun',
    name: '타모',
    dir: '/assistant',
    missing: false,
    github: null,
    lastActiveAt: null,
    tools: expect.arrayContaining([
      { id: 'ui', on: false, available: true },
      { id: 'browser', on: true, available: false },
    ]),
    connectors: { claudeAi: false },
  })
  await methods['project.setConnectors']({ id, claudeAi: true })
  // 'ui' is still on here, although it was switched off for 'zun' above.
  expect((await methods['project.toolsOf']({ id })).project).toMatchObject({
    starred: false,
    tools: expect.arrayContaining([{ id: 'ui', on: true, available: true }]),
    connectors: { claudeAi: true },
  })
  // One event comes from `setTools` and one from `setConnectors`; `toolsOf` only reads.
  expect(events).toEqual(['project.changed', 'project.changed'])
  expect(() => methods['project.setTools']({ id: 'gone', tools: {} })).toThrow('project_not_found')
})

test('the projects are listed also while the disk is full', async () => {
  const { db, methods, projects } = setUp()
  const { id } = projects.add(tempFolder())
  db.exec('DELETE FROM settings') // as before the update that introduced the folder marks
  // Every write fails from here on. Since the stored mark was deleted, the listing tries to write
  // it again, and `storeFolderMark` must swallow that error.
  db.pragma('query_only = ON')
  expect((await methods['project.list']({})).projects).toMatchObject([{ id, missing: false }])
})
