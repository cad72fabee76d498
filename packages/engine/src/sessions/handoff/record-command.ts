import { existsSync, realpathSync } from 'node:fs'
import path from 'node:path'
import type { PcPaths } from '../../approvals'
import { linkedRepository } from '../../core'

const COMMAND_MAX = 4000
/** Without "--no-config", uv would obey the project's "uv.toml", which can name the site that Python comes from. */
const RUNNER = ['uv', 'run', '--no-config', '--quiet', '--script']
const OPTIONS = ['--evidence', '--confidence', '--suggest']

/** A word that every shell reads alike: quoted without substitutions, or free of special characters. */
const WORD = /(?:"([^"$`\\\r\n]*)"|'([^'\r\n]*)'|([^\s"'$`\\;&|<>()*?{}[\]~!#=]+))(?:[ \t]+|$)/y

/** Whether the command only records one lesson with the agent tooling's own script. */
export const handoffRecordCommand = (
  command: unknown,
  cwd: string,
  script: string | null,
  paths: PcPaths,
): boolean => {
  if (script === null || typeof command !== 'string' || command.length > COMMAND_MAX) return false
  const words = wordsOf(command.trim()) ?? []
  const [file = '', action, ...args] = words.slice(RUNNER.length)
  return (
    RUNNER.every((word, i) => words[i] === word) &&
    path.isAbsolute(file) &&
    sameFile(file, script) &&
    action === 'record' &&
    recordsOneLesson(args, (root) => recordRoots(cwd, paths).includes(paths.real(path.resolve(cwd, root))))
  )
}

/** Splits a command into words; null when it contains shell syntax. */
const wordsOf = (command: string): string[] | null => {
  const words: string[] = []
  WORD.lastIndex = 0
  while (WORD.lastIndex < command.length) {
    const match = WORD.exec(command)
    if (!match) return null
    words.push(match[1] ?? match[2] ?? match[3] ?? '')
  }
  return words
}

/** Whether the arguments are one lesson: two texts, and options that only describe it. */
const recordsOneLesson = (args: string[], isRoot: (folder: string) => boolean): boolean => {
  const texts: string[] = []
  const left = args[Symbol.iterator]()
  for (const arg of left) {
    if (arg === '--root' || OPTIONS.includes(arg)) {
      const { value } = left.next()
      if (value === undefined || (arg === '--root' && !isRoot(value))) return false
    } else if (arg.startsWith('-')) return false
    else texts.push(arg)
  }
  return texts.length === 2
}

const sameFile = (one: string, other: string): boolean => {
  try {
    return realpathSync(one) === realpathSync(other)
  } catch {
    return false // one of them does not exist
  }
}

/** The folders for which the conversation may record lessons. */
const recordRoots = (cwd: string, paths: PcPaths): string[] => {
  const folder = paths.real(cwd)
  const root = lessonRoot(folder)
  return root === null ? [folder] : [folder, paths.real(root)]
}

/** The checkout that contains the folder. For a linked worktree, the main checkout, whose lessons it shares. */
const lessonRoot = (folder: string): string | null => {
  const parent = path.dirname(folder)
  if (!existsSync(path.join(folder, '.git'))) return parent === folder ? null : lessonRoot(parent)
  const repository = linkedRepository(folder)
  return repository && path.basename(repository) === '.git' ? path.dirname(repository) : folder
}
