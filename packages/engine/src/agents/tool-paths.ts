import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { type Environment, pathRules, programFile, searchFolders } from './search-path'

/** The machine whose folders are searched; tests simulate others. */
export interface Machine {
  platform: NodeJS.Platform
  env: Environment
  home: string
  exists(path: string): boolean
}

export const thisMachine = (): Machine => ({
  platform: process.platform,
  env: process.env,
  home: homedir(),
  exists: existsSync,
})

const programFiles = (env: Environment): string => env.ProgramFiles || 'C:\\Program Files'

const toolFolders = ({ platform, env, home }: Machine): (string | undefined)[] => {
  const { join } = pathRules(platform)
  const appData = env.LOCALAPPDATA
  return [
    env.UV_TOOL_BIN_DIR,
    env.UV_INSTALL_DIR,
    env.XDG_BIN_HOME,
    join(home, '.local', 'bin'),
    ...(platform === 'darwin' ? ['/opt/homebrew/bin', '/usr/local/bin'] : []),
    ...(platform === 'win32' ? [join(home, '.cargo', 'bin'), join(programFiles(env), 'Git', 'cmd')] : []),
    ...(appData
      ? [
          join(appData, 'Programs', 'Git', 'cmd'),
          join(appData, 'Microsoft', 'WinGet', 'Links'),
          join(appData, 'Programs', 'OpenAI', 'Codex', 'bin'),
          join(appData, 'Programs', 'gemini-api'),
        ]
      : []),
  ]
}

/** Existing folders of installed tools that are missing in PATH, as is common for desktop applications. */
export const toolDirs = (machine = thisMachine()): string[] => {
  const searched = (machine.env.PATH ?? '').split(pathRules(machine.platform).delimiter)
  const found = toolFolders(machine).filter(
    (folder): folder is string => !!folder && !searched.includes(folder) && machine.exists(folder),
  )
  return [...new Set(found)]
}

/** The path of an installed tool that PATH does not reach; otherwise its file name, to be found through PATH. */
export const toolCommand = (name: string, machine = thisMachine()): string => {
  const file = programFile(name, machine.platform)
  const { join } = pathRules(machine.platform)
  return (
    toolDirs(machine)
      .map((folder) => join(folder, file))
      .find(machine.exists) ?? file
  )
}

/** The path of Git for Windows' bash, which agent programs need on Windows, or null. */
export const gitBashPath = (machine = thisMachine()): string | null => {
  const { env, platform, exists } = machine
  const { join, dirname } = pathRules(platform)
  const programs = env.LOCALAPPDATA && join(env.LOCALAPPDATA, 'Programs')
  const installed = [env.ProgramFiles, env.ProgramW6432, env['ProgramFiles(x86)'], programs]
    .filter((folder) => !!folder)
    .map((folder) => join(folder as string, 'Git', 'bin', 'bash.exe'))
  const besideGit = searchFolders(env, platform)
    .filter((folder) => exists(join(folder, 'git.exe')))
    .map((folder) => join(dirname(folder), 'bin', 'bash.exe'))
  return [env.CLAUDE_CODE_GIT_BASH_PATH ?? '', ...installed, ...besideGit].find(exists) ?? null
}

/** The path of Claude Code's own per-user install; null on Windows, which has none. */
export const claudeLocal = ({ platform, home } = thisMachine()): string | null =>
  platform === 'win32' ? null : pathRules(platform).join(home, '.claude', 'local', 'claude')
