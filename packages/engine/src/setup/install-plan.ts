import type { SetupTool } from '@pelmoria/contract'
import {
  type Command,
  GIT_INSTALL,
  GRAPHIFY_INSTALL_ARGS,
  plainCommand,
  powershellDownload,
  type Sites,
  scriptCommand,
  uvInstallCommand,
} from '../harness'
import { ghInstallCommand } from './install-gh'
import { SETUP_COPY } from './texts'

/**
 * How a tool is installed: by a command, by a command that opens the system's own installer, or manually by the person.
 */
export type InstallPlan = ({ how: 'run' | 'dialog' } & Command) | { how: 'manual'; note: string }

export const installOf = (tool: SetupTool, platform: NodeJS.Platform, sites: Sites): InstallPlan => {
  if (tool !== 'git') return { how: 'run', ...commandFor(tool, platform, sites) }
  if (platform === 'win32') return { how: 'run', ...GIT_INSTALL }
  if (platform === 'darwin') return { how: 'dialog', ...plainCommand('xcode-select', '--install') }
  return { how: 'manual', note: SETUP_COPY.gitManual }
}

const commandFor = (tool: Exclude<SetupTool, 'git'>, platform: NodeJS.Platform, sites: Sites): Command => {
  const windows = platform === 'win32'
  const installerFrom = (site: string, run = 'bash') =>
    windows
      ? powershellDownload(`${site}/install.ps1`)
      : scriptCommand('/bin/bash', `curl -fsSL ${site}/install.sh`, run)
  switch (tool) {
    case 'uv':
      return uvInstallCommand(platform, sites.uv)
    case 'graphify':
      return plainCommand('uv', ...GRAPHIFY_INSTALL_ARGS)
    case 'gh':
      return ghInstallCommand(platform, sites.gh)
    case 'codex':
      return windows
        ? powershellDownload(`${sites.codex}/install.ps1`, "$env:CODEX_NON_INTERACTIVE = '1'; ")
        : installerFrom(sites.codex, 'CODEX_NON_INTERACTIVE=1 sh')
    case 'claude':
    case 'gemini':
      return installerFrom(sites[tool])
  }
}
