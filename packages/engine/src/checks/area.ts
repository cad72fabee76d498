/*
 * Builds one `CheckService` from the check definitions and the stores and sessions it is given,
 * and returns the members through which the engine drives it. The methods, the automations tool
 * server and the lifecycle functions all close over that same service, so a change made through
 * one is seen by the others. Nothing runs on creation: `start` waits for the answer about copied
 * data, because that answer decides what happens to the automations first.
 */
import { homedir } from 'node:os'
import type { ApprovalStore } from '../approvals'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import type { CopiedData } from '../copied-data'
import type { Core } from '../core'
import type { ProjectStore } from '../projects'
import type { SessionManager } from '../sessions'
import { isOwn } from '../tool-servers'
import { automationSender } from './automations/automation-sender'
import { automationTools } from './automations/declared-tools'
import { AUTOMATIONS_SERVER, automationsMcpFor } from './automations/tools'
import type { CheckDefinition } from './check-definition'
import { CheckService } from './check-service'
import { runsCommitHook } from './hygiene/commit-hooks'
import type { GitRun } from './hygiene/git'
import { type GitState, gitState } from './hygiene/git-state'
import { trackedLinks } from './hygiene/tracked-links'
import { checkMethods } from './methods'
import { loadChecks } from './registry'
import type { RunnerDeps } from './runner/runner-deps'

interface ChecksNeeds extends Pick<RunnerDeps, 'zunDir' | 'tax'> {
  approvals: ApprovalStore
  projects: Pick<ProjectStore, 'list'>
  apps: Pick<AppStore, 'installed'>
  sessions: Pick<SessionManager, 'zun' | 'check' | 'foldersInUse'>
  copiedData: Pick<CopiedData, 'whenAnswered'>
  /** Replaces the built-in checks. */
  checks?: CheckDefinition[]
  gitRun?: GitRun
  /** Shows a system notification. */
  notify?(title: string, body: string): void
}

/** Work that runs while the person is away: the built-in checks and the person's automations. */
export const checksArea = (
  core: Core,
  { projects, apps, sessions, copiedData, checks, gitRun, notify, ...needs }: ChecksNeeds,
) => {
  // Checks that are passed in bypass `loadChecks`, so nothing is logged for them. Errors from
  // loading are logged and do not stop the service from being built with the checks that were
  // returned.
  const registry = checks ? { checks, errors: [] } : loadChecks()
  for (const error of registry.errors) core.log('check.invalid', null, { error })
  const service = new CheckService({
    ...core,
    ...needs,
    checks: registry.checks,
    zun: sessions.zun,
    // The service gets small functions instead of the stores themselves, so each call reads the
    // current projects, folders and apps rather than a copy from startup.
    openSession: (cwd, listener) => sessions.check(cwd, listener),
    projects: () => projects.list().map(({ name, dir }) => ({ name, dir })),
    foldersInUse: () => sessions.foldersInUse(),
    appInstalled: (app) => apps.installed(app),
    automate: automationSender(sessions.zun, { ...core, notify }),
    home: homedir(),
  })
  return {
    gitState: (folder: string) => gitState(folder, gitRun),
    methods: [checkMethods(service)],
    toolServers: [
      {
        name: AUTOMATIONS_SERVER,
        tools: automationTools((id) => service.automation(id)),
        available: isOwn,
        // Built for each conversation, because `refusal` must ask the very conversation that makes
        // the call. The other three operations work on the shared service.
        server: (conversation) =>
          automationsMcpFor({
            list: () => service.list(),
            save: (fields) => service.save(fields),
            remove: (id) => service.remove(id),
            refusal: () => conversation.automationChangeRefusal(),
          }),
      },
    ],
    permissionHooks: { runsCommitHook, trackedLinks },
    workingAlone: () => service.busy,
    closeLeftovers: () => service.closeLeftovers(),
    prepare: () => service.prepare(),
    start: () =>
      copiedData.whenAnswered((answer) => {
        // The answer has to be applied before `service.start()`, or automations that it switches
        // off or skips could already be running. With any other answer the service starts with the
        // automations as they are.
        if (answer === 'no') service.switchOffAutomations()
        if (answer === 'yes') service.skipMissedAutomations()
        service.start()
      }),
    stop: () => service.stop(),
  } satisfies Area & {
    gitState(folder: string): Promise<GitState | null>
    closeLeftovers(): void
    prepare(): Promise<void>
  }
}
