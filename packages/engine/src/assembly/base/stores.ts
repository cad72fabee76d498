import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { AccountStore, LoginApi, type LoginIdentity, tokenIdentity } from '../../accounts'
import { ApprovalSettings, ApprovalStore, OwnTools, PcPaths, SecretPaths } from '../../approvals'
import type { Core } from '../../core'
import { FolderTrust } from '../../folder-trust'
import { Harness, Programs } from '../../harness'
import { ProjectStore } from '../../projects'
import { Gh, type GhApi, GithubRemotes } from '../../setup'
import type { EngineWorld } from '../engine-world'

/** The stores and clients that depend on nothing else in the engine, so they are created first. */
export interface Stores {
  projects: ProjectStore
  approvals: ApprovalStore
  approvalSettings: ApprovalSettings
  secrets: SecretPaths
  /** Empty at first. `runAreas` adds what each area declares about its tools. */
  ownTools: OwnTools
  folderTrust: FolderTrust
  accounts: AccountStore
  loginApi: LoginApi
  /** Returns the account to which a credentials file belongs. */
  identity(credentials: string): Promise<LoginIdentity | null>
  /** Runs other programs, and ends them when the engine stops. */
  programs: Programs
  harness: Harness
  /** The folder where the plug-in stores the results of its checks. */
  checksDir: string
  gh: GhApi
  remotes: GithubRemotes
}

/** Files of the desktop application in the data folder: the person's sign-in and the keys of paired devices. */
const DESKTOP_KEY_FILES = [
  'pelmoria-session.json',
  'relay-host-key.json',
  'relay-devices.json',
  'other-pcs.json',
]

export const createStores = (core: Core, world: EngineWorld): Stores => {
  const { db, clock, settings, emit, log, dataDir } = core
  const { sites, npmRegistry, harnessDir, openUrl } = world
  const loginApi = new LoginApi(world.loginApi)
  const identity = world.identity ?? ((file: string) => tokenIdentity(file, loginApi))
  const programs = new Programs()
  const gh = world.gh ?? new Gh({ programs, site: sites.github, openUrl })
  const checksDir = path.join(dataDir, 'checks')
  mkdirSync(checksDir, { recursive: true })
  const secrets = new SecretPaths(new PcPaths(homedir()), process.env, world.vault?.onClipboard)
  for (const file of DESKTOP_KEY_FILES) secrets.addVaultHome(path.join(dataDir, file))
  return {
    projects: new ProjectStore(db, clock),
    approvals: new ApprovalStore(db, clock, core.writes),
    approvalSettings: new ApprovalSettings(settings),
    secrets,
    ownTools: new OwnTools(),
    folderTrust: new FolderTrust(settings, world.userClaudeJson, path.join(dataDir, 'no-settings')),
    accounts: new AccountStore({ ...core, root: path.join(dataDir, 'accounts'), identity }),
    loginApi,
    identity,
    programs,
    harness: new Harness({
      settings,
      clock,
      sites,
      npmRegistry,
      harnessDir,
      checksDir,
      programs: programs.withRunner(world.toolRun),
      log: (kind, detail) => log(kind, null, detail),
      changed: () => emit({ type: 'harness.changed' }),
    }),
    checksDir,
    gh,
    remotes: new GithubRemotes({
      clock,
      readRemote: (folder) => gh.remote(folder),
      changed: () => emit({ type: 'project.changed' }),
    }),
  }
}
