import { mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../testing/temp-db'
import { listAddedServers, projectMcpNames, userMcpNames } from './claude-config'
import { projectKeys } from './project-keys'

/** A linked work tree outside its main checkout, with a folder in it. */
const worktree = () => {
  const root = realpathSync(tempFolder())
  const [main, linked, folder] = ['main', 'linked', 'linked/web'].map((name) => path.join(root, name)) as [
    string,
    string,
    string,
  ]
  const own = path.join(main, '.git', 'worktrees', 'linked')
  mkdirSync(own, { recursive: true })
  mkdirSync(folder, { recursive: true })
  writeFileSync(path.join(own, 'commondir'), '../..\n')
  writeFileSync(path.join(linked, '.git'), `gitdir: ${own}\n`)
  return { root, main, linked, folder, configFile: path.join(root, 'claude.json') }
}

test('a folder is known by its checkout, itself and the main checkout, in each spelling', () => {
  const { main, linked, folder } = worktree()
  expect(projectKeys(folder)).toEqual([linked, folder, main])
  expect(projectKeys(main)).toEqual([main])
  const split = path.join(main, '가'.normalize('NFD'))
  expect(projectKeys(split)).toEqual([main, split, path.join(main, '가')])
  expect(projectKeys('C:\\work', 'win32')).toContain('C:/work')
})

test('the servers of a folder are those of all its keys and of the files above it', () => {
  const { root, main, linked, folder, configFile } = worktree()
  const remote = { type: 'http', url: 'https://example.com/mcp' }
  const config = {
    mcpServers: { all: remote, program: { command: 'node' }, odd: { type: 'ws', url: 'wss://example.com' } },
    projects: {
      [main]: { mcpServers: { shared: { type: 'stdio' }, same: { type: 'stdio' } } },
      [linked]: { mcpServers: { same: remote } },
    },
  }
  writeFileSync(configFile, JSON.stringify(config))
  writeFileSync(path.join(root, '.mcp.json'), '{ "mcpServers": { "above": {} } }')
  writeFileSync(path.join(folder, '.mcp.json'), 'no JSON')

  expect(userMcpNames(configFile)).toEqual(['all', 'program', 'odd'])
  expect(projectMcpNames(configFile, folder)).toEqual(['same', 'shared', 'above'])
  expect(
    listAddedServers(configFile, [{ id: 'p', dir: folder }]).map((server) => Object.values(server)),
  ).toEqual([
    ['all', 'user', 'http', remote.url, null],
    ['program', 'user', 'stdio', null, null],
    ['odd', 'user', 'other', null, null],
    ['same', 'local', 'http', remote.url, 'p'],
    ['shared', 'local', 'stdio', null, 'p'],
  ])
  expect(userMcpNames(path.join(root, 'none'))).toEqual([])
})
