import { homedir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { WaitNotice } from '@pelmoria/contract'
import { codexLaunch, type GeminiLaunch, geminiLaunch, type LaunchOutcome, ROOMY } from '../agents'
import type { EngineBrowser } from '../browser'
import type { CardsWorld } from '../business-cards'
import { type Clock, systemClock } from '../core'
import type { EngineDesktop } from '../desktop'
import type { WatchFolder } from '../folder-boards'
import type { OAuthClient } from '../google'
import { type Sites, sitesFrom } from '../harness'
import type { ImageWorld, LocalImageWorld, PcJobServer, VideoToolsWorld } from '../image'
import type { MeetingWorld } from '../meeting'
import { managedBin, type NetworkPlaces, networkHome } from '../network'
import type { GithubOAuthSettings, RemoteHost } from '../remote'
import type { RoomServer } from '../rooms'
import type { SessionManagerDeps } from '../sessions'
import type { SpawnPty } from '../terminal'
import type { VaultDeps } from '../vault'
import type { Replacements } from './replacements'

/** Everything outside the engine that it depends on. The desktop application and tests replace parts of it. */
export interface EngineWorld
  extends Replacements,
    CardsWorld,
    MeetingWorld,
    ImageWorld,
    LocalImageWorld,
    VideoToolsWorld {
  clock: Clock
  /** The person's home folder, where their own mods are. */
  home: string
  /** The operating system's id of this machine. Without it, data that were copied from another PC are not noticed. */
  machineId?: string
  /** The built-in assistant works here. */
  zunDir: string
  /** The person's own settings and login of the Claude program. */
  userConfigDir: string
  /** The global configuration of the Claude program. */
  userClaudeJson: string
  /** Address of Claude's service for subscription logins; the variable PELMORIA_LOGIN_API names another one. */
  loginApi: string
  /** The path of the Claude program. If missing, the engine searches for it on first use. */
  claudePath?: string
  /** Returns how to start Codex, or why it cannot be started. */
  codexLaunch(): LaunchOutcome
  /** Returns how to start the `gemini` program, or why it cannot be started. */
  geminiLaunch(): LaunchOutcome<GeminiLaunch>
  /** How to start `agy`. It can replace the `gemini` program in turns that need no approval. */
  agyLaunch?: GeminiLaunch
  /**
   * How long Codex and Gemini may take for each answer during their start. A busy machine may need more than the
   * default.
   */
  agentStepMs?: number
  /** Address of the Gemini API; the variable PELMORIA_GEMINI_API names another one. */
  geminiApi: string
  /** Page on which the person gets a Gemini API key; the variable PELMORIA_GEMINI_KEY_PAGE names another one. */
  geminiKeyPage: string
  /** Where outside programs are installed from. */
  sites: Sites
  /** Address of the registry with the newest Codex version. Default: the one of the person's npm. */
  npmRegistry?: string
  /** The application's own plug-in for the Claude program, if it is installed with it. */
  harnessDir?: string
  /** The team network's daemon. If its program is missing, there is no team network. */
  network: NetworkPlaces
  /** Limits after which a long conversation continues in a new one. */
  handoffTuning?: SessionManagerDeps['handoffTuning']
  /** Whether project managers are woken on their schedule. */
  pmWakes: boolean
  /** Whether the agents' tools are updated without asking, as in released versions. */
  harnessKeepCurrent?: boolean
  /** The keychain and the clipboard; without them the vault is unavailable and agents have no tools for secrets. */
  vault?: VaultDeps
  /** Starts a program on a pseudo-terminal; without it there are no terminals. */
  spawnPty?: SpawnPty
  /** Replaces the file watcher of a slides folder. */
  slidesWatch?: WatchFolder
  /** The embedded browser; without it agents have no browser tools. */
  browser?: EngineBrowser
  /** Controls the person's other applications; without it agents have no desktop tools. */
  desktop?: EngineDesktop
  /** The cloud account and remote access; without it the person counts as signed out. */
  remoteHost?: RemoteHost
  /** The cloud's team rooms. The remote host creates it. */
  roomServer?: RoomServer
  /** The cloud's jobs between the person's PCs. The remote host creates it. */
  pcJobs?: PcJobServer
  /** Without it GitHub cannot be linked for team rooms. */
  githubOAuth?: GithubOAuthSettings
  /** The OAuth client that is part of the application; without it the person registers their own. */
  googleClient?: OAuthClient | null
  /** Sends the requests to Google. */
  googleFetch?: typeof fetch
  /** Replaces all of Google's servers in tests. */
  googleOrigin?: string
  /** Opens a page in the person's browser. */
  openUrl(url: string): unknown
  /** Shows a notification of the system. */
  notify?(title: string, body: string): void
  /** Notifies the person, here and on their phone, that an approval waits for them. */
  waiting?(notice: WaitNotice): void
  /** Reminds the person, on their phone, of decisions that have waited for hours. */
  nudge?(): void
}

/** The plugin in the repository. The same path works in the built engine, which is at the same depth as this file. */
const defaultHarnessDir = () => fileURLToPath(new URL('../../../../plugins/pelmoria', import.meta.url))

/** Makes tests independent of the time of day and of the memory that other tests use. */
const STEADY: Partial<EngineWorld> = { pmWakes: false, memory: () => ROOMY }

export const engineWorld = (given: Partial<EngineWorld> = {}): EngineWorld => {
  const configDir = given.userConfigDir ?? process.env.CLAUDE_CONFIG_DIR?.trim()
  return {
    clock: systemClock,
    home: homedir(),
    zunDir: path.join(homedir(), 'pelmoria'),
    userConfigDir: configDir || path.join(homedir(), '.claude'),
    // Claude stores this file in the configuration folder if one was chosen, otherwise in the home folder.
    userClaudeJson: path.join(configDir || homedir(), '.claude.json'),
    loginApi: process.env.PELMORIA_LOGIN_API || 'https://api.anthropic.com',
    codexLaunch,
    geminiLaunch,
    geminiApi: process.env.PELMORIA_GEMINI_API || 'https://generativelanguage.googleapis.com',
    geminiKeyPage: process.env.PELMORIA_GEMINI_KEY_PAGE || 'https://aistudio.google.com/apikey',
    sites: sitesFrom(process.env),
    harnessDir: defaultHarnessDir(),
    pmWakes: true,
    checks: process.env.PELMORIA_CHECKS === '0' ? [] : undefined,
    mailPollMs: Number(process.env.PELMORIA_MAIL_POLL_MS) || undefined,
    npmRegistry: process.env.PELMORIA_NPM_REGISTRY,
    network: { bin: managedBin(homedir(), process.platform), home: networkHome(homedir(), process.env) },
    openUrl: () => {}, // without a desktop no page can be opened
    ...(process.env.PELMORIA_TEST_STEADY === '1' && STEADY),
    ...given,
  }
}
