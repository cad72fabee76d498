/*
 * Builds a permission check for tests, with a temporary database, a fake clock and one
 * conversation in the middle of a turn. A test makes tool calls through the returned helpers and
 * then looks at the approvals, events and log entries that were collected. The vault takes part
 * only when a store is given.
 */
import { homedir } from 'node:os'
import type { ApprovalMode, EngineEvent } from '@pelmoria/contract'
import { ApprovalSettings } from '../src/approvals/approval-settings'
import { ApprovalStore } from '../src/approvals/approval-store'
import type { CheckedConversation } from '../src/approvals/check/checked-conversation'
import { PcPaths } from '../src/approvals/check/pc-paths'
import { PermissionCheck } from '../src/approvals/check/permission-check'
import type { PermissionDeps } from '../src/approvals/check/permission-deps'
import { SecretPaths } from '../src/approvals/check/secret-paths'
import { approvalMethods } from '../src/approvals/methods'
import { isWatched, stricter, type TurnOrigin } from '../src/approvals/turn-origin'
import { type Log, Settings } from '../src/core'
import type { VaultStore } from '../src/vault'
import { vaultForAgents } from '../src/vault/for-agents'
import { ScannerCache } from '../src/vault/scan/scanner-cache'
import { FakeClock } from './fake-clock'
import { ownTools } from './own-tools'
import { tempDb, tempFolder } from './temp-db'

/** Resolves after the asynchronous work that is already due. */
export const settled = () => new Promise((resolve) => setImmediate(resolve))

/**
 * The members declared here shape the conversation and its surroundings. Those from PermissionDeps
 * go to the PermissionCheck and override what setUp would pass.
 */
export interface Setup extends Partial<PermissionDeps> {
  /** Null: the person has not chosen a mode yet. */
  mode?: ApprovalMode | null
  origin?: TurnOrigin
  tag?: string
  conversation?: Partial<CheckedConversation>
  platform?: NodeJS.Platform
  store?: VaultStore
}

/** A conversation in the middle of a turn, in the mode with the most approvals. */
export const setUp = ({
  mode = 'ask',
  origin = false,
  tag,
  conversation,
  platform,
  store,
  ...deps
}: Setup = {}) => {
  const db = tempDb()
  const clock = new FakeClock()
  const approvals = new ApprovalStore(db, clock)
  const approvalSettings = new ApprovalSettings(new Settings(db))
  // Null skips this and leaves the mode unset; leaving `mode` out gives 'ask', since a default
  // applies only to undefined.
  if (mode) approvalSettings.setMode(mode)
  const logged: [kind: string, detail: unknown][] = []
  const events: EngineEvent[] = []
  // `vault` is assigned further down and itself needs `emit`. Nothing may emit before that
  // assignment is done, because reading `vault` until then throws.
  const emit = (event: EngineEvent): void => {
    events.push(event)
    vault?.onEvent(event)
  }
  const log: Log = (kind, _, detail) => logged.push([kind, detail])
  const agentsOf = (store: VaultStore) => {
    const scanners = new ScannerCache(store, clock)
    return vaultForAgents({
      store,
      scanners,
      approvals,
      clock,
      emit,
      log,
      valuesChanged: () => scanners.invalidate(),
    })
  }
  const vault = store && agentsOf(store)
  const turn = { network: origin, tag: tag ?? null, at: 0, interrupted: false }
  // `conversation` can override the members above it but not `turn`, which comes last, so the
  // check starts with the same object that the test gets back.
  const checked: CheckedConversation & { turn: typeof turn | null } = {
    key: 'project:1',
    kind: 'project',
    cwd: tempFolder(),
    checkout: false,
    isThread: false,
    personsCoordinator: null,
    childCwd: '',
    lastNetwork: false,
    wokenFor: null,
    networkAgents: new Map(),
    liveNetworkAgents: new Set(),
    knownAgents: new Set(),
    lacks: () => false,
    refuseInHandoff: () => null,
    log: (kind, detail) => log(kind, null, detail),
    refreshView: () => {},
    makeOriginStricter(origin) {
      // Changes the returned `turn`, so a test can read the new origin there. An origin that is
      // already watched stays as it is.
      if (!isWatched(turn.network)) turn.network = stricter(turn.network, origin)
    },
    ...conversation,
    turn,
  }
  const check = new PermissionCheck(checked, {
    approvals,
    approvalSettings,
    secrets: new SecretPaths(new PcPaths(homedir(), platform), {}),
    ownTools,
    vault: vault?.gate,
    emit,
    ...deps,
  })
  /** Makes a tool call. `card` is the approval that it asks for, if any. */
  const ask = async (...call: Parameters<PermissionCheck['canUseTool']>) => {
    // The index at which a new approval will appear. If the call asks for none, nothing is there
    // and `card` is undefined.
    const before = approvals.pending().length
    // Not awaited, since a call that needs approval is answered only after the decision.
    const answer = check.canUseTool(...call)
    await settled()
    // The promise is wrapped in an object because an async function that returned it directly
    // would wait for it.
    return { answer, card: approvals.pending()[before] }
  }
  /** Makes a tool call that the person approves, with `edited` as the new input if given. */
  const agree = async (tool: string, input: unknown, edited?: unknown) => {
    const { answer, card } = await ask(tool, input)
    // Decides in the store directly, whereas the returned `decide` goes through the request
    // handler.
    approvals.decide(card?.id ?? 'no card', edited ? 'edit' : 'approve', edited)
    return answer
  }
  const { 'approval.decide': decide } = approvalMethods({
    approvals,
    approvalSettings,
    vault: vault?.gate,
    emit,
    log,
  })
  return { approvals, check, checked, turn, events, logged, clock, ask, agree, decide, vault }
}
