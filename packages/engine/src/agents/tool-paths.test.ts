import { expect, test } from 'vitest'
import { resolveClaudePath } from './claude/claude-path'
import { findOnPath, prependPath } from './search-path'
import { gitBashPath, type Machine, toolCommand, toolDirs } from './tool-paths'

const machine = (platform: NodeJS.Platform, env: Machine['env'], paths: string[]): Machine => ({
  platform,
  env,
  home: platform === 'win32' ? 'C:\\Users\\kim' : '/home/kim',
  exists: (path) => paths.includes(path),
})

test('finds a program on the search path as users write it', () => {
  const { exists } = machine('win32', {}, ['C:\\My Tools\\claude.exe'])
  expect(findOnPath('claude', { Path: 'D:\\x;; "C:\\My Tools" ' }, 'win32', exists)).toBe(
    'C:\\My Tools\\claude.exe',
  )
  expect(findOnPath('claude', { Path: 'D:\\x' }, 'win32', exists)).toBeNull()
})

test('puts folders first and leaves one search path', () => {
  expect(prependPath({ Path: '/old', PATH: '/bin', X: '1' }, ['/a', '/b'], ':')).toEqual({
    PATH: '/a:/b:/bin',
    X: '1',
  })
  expect(prependPath({ Path: '/old' }, ['/a'], ':')).toEqual({ Path: '/a:/old' })
  expect(prependPath({}, ['/a'], ':')).toEqual({ PATH: '/a' })
})

test('looks for tools in the folders that the search path leaves out', () => {
  const env = { UV_TOOL_BIN_DIR: '/uv', XDG_BIN_HOME: '/uv', PATH: '/usr/bin:/opt/homebrew/bin' }
  const mac = machine('darwin', env, [
    '/uv',
    '/home/kim/.local/bin',
    '/opt/homebrew/bin',
    '/home/kim/.local/bin/gh',
  ])
  expect(toolDirs(mac)).toEqual(['/uv', '/home/kim/.local/bin'])
  expect(toolCommand('gh', mac)).toBe('/home/kim/.local/bin/gh')
  expect(toolCommand('uv', machine('win32', {}, []))).toBe('uv.exe')
})

test('finds Claude on the search path, among the tools, then in its own folder', () => {
  const places = ['/bin/claude', '/home/kim/.local/bin/claude', '/home/kim/.claude/local/claude']
  for (const [i, place] of places.entries()) {
    const linux = machine('linux', { PATH: '/bin' }, ['/home/kim/.local/bin', ...places.slice(i)])
    expect(resolveClaudePath(linux)).toBe(place)
  }
  expect(() => resolveClaudePath(machine('linux', { PATH: '/bin' }, []))).toThrow(
    'Claude Code를 찾지 못했어요',
  )
})

test('finds the shell of Git beside a git on the search path', () => {
  const paths = ['D:\\Git\\cmd\\git.exe', 'D:\\Git\\bin\\bash.exe']
  const env = { Path: 'C:\\Windows;D:\\Git\\cmd' }
  expect(gitBashPath(machine('win32', env, paths))).toBe('D:\\Git\\bin\\bash.exe')
  const installed = 'C:\\Program Files\\Git\\bin\\bash.exe'
  const both = { ...env, ProgramFiles: 'C:\\Program Files' }
  expect(gitBashPath(machine('win32', both, [...paths, installed]))).toBe(installed)
  expect(gitBashPath(machine('win32', env, []))).toBeNull()
})
