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

/** What the engine needs from outside. The desktop shell and tests replace what they must. */
export interface EngineWorld
  extends Replacements,
    CardsWorld,
    MeetingWorld,
    ImageWorld,
    LocalImageWorld,
    VideoToolsWorld {
  clock: Clock
  /** The person's home folder, which holds their own mods. */
  home: string
  /** The built-in assistant works here. */
  zunDir: string
  /** The person's own settings and login of the Claude program. */
  userConfigDir: string
  /** The global configuration of the Claude program. */
  userClaudeJson: string
  /** Address of the vendor's service for subscription logins; the variable PELMORIA_LOGIN_API names another one. */
  loginApi: string
  /** The Claude program; searched for on its first use when it is not given. */
  claudePath?: string
  /** How Codex is started, or why it cannot be. */
  codexLaunch(): LaunchOutcome
  /** How the `gemini` program is started, or why it cannot be. */
  geminiLaunch(): LaunchOutcome<GeminiLaunch>
  /** How `agy` is started, which may speak for Gemini where nothing has to be asked. */
  agyLaunch?: GeminiLaunch
  /** How long Codex and Gemini may take for each answer while they start; a busy machine may need more than usual. */
  agentStepMs?: number
  /** Address of the Gemini API; the variable PELMORIA_GEMINI_API names another one. */
  geminiApi: string
  /** Where the person gets a key for it; the variable PELMORIA_GEMINI_KEY_PAGE names another page. */
  geminiKeyPage: string
  /** Where outside programs are installed from. */
  sites: Sites
  /** Address of the registry that knows the newest Codex, if it is not the one of the person's npm. */
  npmRegistry?: string
  /** The application's own plug-in for the Claude program, where it came along. */
  harnessDir?: string
  /** The team network's daemon; where its program is missing, there is no team network. */
  network: NetworkPlaces
  /** When a long conversation goes on in a new one. */
  handoffTuning?: SessionManagerDeps['handoffTuning']
  /** Project managers are woken at their hours. */
  pmWakes: boolean
  /** Updates the agents' tools unasked, as releases do. */
  harnessKeepCurrent?: boolean
  /** The keychain and the clipboard; without them the vault is unavailable and agents have no tools for secrets. */
  vault?: VaultDeps
  /** Starts a program on a pseudo-terminal; without it there are no terminals. */
  spawnPty?: SpawnPty
  /** Replaces the watch of a slides folder. */
  slidesWatch?: WatchFolder
  /** The embedded browser; without it agents have no browser tools. */
  browser?: EngineBrowser
  /** Operates the person's other applications; without it agents have no desktop tools. */
  desktop?: EngineDesktop
  /** The cloud account and remote access; without it the person counts as signed out. */
  remoteHost?: RemoteHost
  /** The cloud's team rooms; the remote host builds it. */
  roomServer?: RoomServer
  /** The cloud's jobs between the person's PCs; the remote host builds it. */
  pcJobs?: PcJobServer
  /** Without it GitHub cannot be linked for team rooms. */
  githubOAuth?: GithubOAuthSettings
  /** The OAuth client that came with the application; without it the person registers their own. */
  googleClient?: OAuthClient | null
  /** Sends the requests to Google. */
  googleFetch?: typeof fetch
  /** A stand-in for all of Google's origins. */
  googleOrigin?: string
  /** Opens a page in the person's browser. */
  openUrl(url: string): unknown
  /** Shows a notification of the system. */
  notify?(title: string, body: string): void
  /** Tells the person, wherever they are, that an approval waits for them. */
  waiting?(notice: WaitNotice): void
  /** Reminds the person, on their phone, of decisions that have waited for hours. */
  nudge?(): void
}

/** In the repository, which lies four folders above this file, and above the built engine too. */
const defaultHarnessDir = () => fileURLToPath(new URL('../../../../plugins/pelmoria', import.meta.url))

/** A test must not depend on the hour at which it runs, nor wait for a slot because other tests keep the machine busy. */
const STEADY: Partial<EngineWorld> = { pmWakes: false, memory: () => ROOMY }

export const engineWorld = (given: Partial<EngineWorld> = {}): EngineWorld => {
  const configDir = given.userConfigDir ?? process.env.CLAUDE_CONFIG_DIR?.trim()
  return {
    clock: systemClock,
    home: homedir(),
    zunDir: path.join(homedir(), 'pelmoria'),
    userConfigDir: configDir || path.join(homedir(), '.claude'),
    // The program keeps it inside a folder that was chosen for it, but beside its usual one.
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
    openUrl: () => {}, // without a desktop there is nobody to show it to
    ...(process.env.PELMORIA_TEST_STEADY === '1' && STEADY),
    ...given,
  }
}
