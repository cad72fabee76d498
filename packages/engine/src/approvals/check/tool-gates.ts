import { existsSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalMode } from '@pelmoria/contract'
import { isAway, isWithin } from '../../core'
import { callOrigin, modesOrigin } from '../call-origin'
import type { ImageEstimate, OwnCall } from '../own-tools'
import { followsOthers, isWatched, NETWORK, PERSON, type TurnOrigin } from '../turn-origin'
import { isVaultGated } from '../vault/vault-tools'
import type { CheckedConversation } from './checked-conversation'
import { classify, type ToolVerdict } from './classify'
import { DESKTOP_TOOL } from './consent-question'
import { type ExposedPlace, readsOthers } from './exposed-work'
import { followedPaths } from './linked-secrets'
import type { PermissionDeps } from './permission-deps'
import { REFUSALS } from './permission-texts'
import { writtenPath } from './tool-input'
import { READ_TOOLS, SHELL_TOOLS, TODO_TOOLS, WRITE_TOOLS } from './tool-names'
import { UnwatchedWrites } from './unwatched-writes'

/** Internal tools of the agent program. */
const CLI_OWN_TOOLS = ['Agent', 'Task', 'ToolSearch', 'TaskOutput', 'TaskStop', 'BashOutput', 'KillShell']

/**
 * The agent program itself always requests permission for these. We wait for its request, since only that has
 * everything for the card.
 */
const ASKED_BY_PROGRAM = ['AskUserQuestion', 'ExitPlanMode']

/** Built-in tools that act outside the agent program. All tools of tool servers ("mcp__…") count too. */
const ACTING_TOOLS = [...SHELL_TOOLS, ...WRITE_TOOLS, 'Workflow']

/** What a decision about a call may take into account beside the conversation and its settings. */
interface MoreFacts extends Partial<Pick<ExposedPlace, 'hookless' | 'mayReplace'>> {
  estimate?: ImageEstimate | null
  /** Command rules beside the remembered ones. */
  rules?: readonly string[]
}

/** The synchronous part of the permission check. */
export class ToolGates {
  protected readonly writes: UnwatchedWrites

  constructor(
    protected readonly conversation: CheckedConversation,
    protected readonly deps: PermissionDeps,
  ) {
    this.writes = new UnwatchedWrites(conversation, deps)
  }

  /** Returns the reason to refuse a call, whatever the agent program's own settings allow. */
  refuseTool(tool: string, input: unknown, agentId?: string): string | null {
    return (
      this.refuseInHandoff(tool, input) ??
      this.refuseLostFolder(tool, input) ??
      this.refuseExposedMemory(tool, input, agentId) ??
      this.refuseChange(tool, input, agentId)
    )
  }

  /** Whether the call must go through the full check, whatever the agent program's own settings allow. */
  askTool(tool: string, input: unknown, agentId?: string): boolean {
    const { kind } = this.conversation
    if (CLI_OWN_TOOLS.includes(tool) || TODO_TOOLS.includes(tool)) return false
    if (isVaultGated(tool)) return true
    const preparing = this.deps.vault?.preparing() // the full check waits until this has ended
    if (!preparing && this.vaultLeak(input)) return true
    if (ASKED_BY_PROGRAM.includes(tool)) return false
    if (preparing) return true
    if (kind === 'check') return !this.checkMayUse(tool, input)
    const { from } = callOrigin(this.conversation, agentId)
    // the full check records that the agent reads text written by others, and which documents it makes
    const isRecorded = () =>
      readsOthers(tool, this.ownCall(tool, input)) || this.writes.documentsOf(tool, input).length > 0
    if (!isWatched(from) && isRecorded()) return true
    const acts = ACTING_TOOLS.includes(tool) || tool.startsWith('mcp__')
    if (!followsOthers(from) && kind !== 'room' && !acts) {
      return this.deps.secrets.readsSecret(tool, input, this.conversation.cwd)
    }
    const { secrets } = this.deps
    return (
      this.classifyCall(tool, input, from).decision !== 'auto' ||
      followedPaths(tool, input, this.conversation.cwd, secrets).length > 0 // the full check follows the links
    )
  }

  /** Whether the rules alone let the call run. Earlier consent does not count. */
  runsUnasked(tool: string, input: unknown): boolean {
    if (isVaultGated(tool)) return false
    // This is asked only about calls that have already begun, so it is not worth stalling the engine until the vault's
    // search index is ready.
    if (!this.deps.vault?.preparing() && this.vaultLeak(input)) return false
    if (this.conversation.kind === 'check' || this.inHandoff) return false
    if (this.refuseChange(tool, input) !== null) return false
    if (this.ownCall(tool, input)?.onSite || tool.startsWith(DESKTOP_TOOL)) return false
    return this.classifyCall(tool, input, callOrigin(this.conversation).from).decision === 'auto'
  }

  /** Whether everything in the running turn runs without asking. */
  unaskedTurn(): boolean {
    const { turn, kind } = this.conversation
    if (!turn || kind !== 'project' || this.inHandoff) return false
    return this.modeFor(callOrigin(this.conversation).from) === 'all'
  }

  private refuseInHandoff(tool: string, input: unknown): string | null {
    if (!this.inHandoff) return null
    const refusal = this.conversation.refuseInHandoff(tool, input, this.deps.secrets)
    if (refusal !== null) this.conversation.log('handoff.tool-refused', { tool })
    return refusal
  }

  /**
   * Refuses to write to a project folder that was renamed or moved. The write would create a second folder at the old
   * place, and the conversation would go on there.
   */
  private refuseLostFolder(tool: string, input: unknown): string | null {
    const { kind, childCwd } = this.conversation
    const cwd = childCwd || this.conversation.cwd
    if (kind !== 'project' || !WRITE_TOOLS.includes(tool) || isAway(cwd) || existsSync(cwd)) return null
    return isWithin(cwd, path.resolve(cwd, writtenPath(input))) ? REFUSALS.lostFolder : null
  }

  /**
   * Refuses to let an exposed agent write into the agent program's memory, which later agents obey. Agents write there
   * unprompted, so a card would come after each mail.
   */
  private refuseExposedMemory(tool: string, input: unknown, agentId?: string): string | null {
    if (callOrigin(this.conversation, agentId).from !== 'exposed') return null
    const { cwd } = this.conversation
    const isMemory = (file: string) => this.deps.secrets.isAgentMemory(cwd, file)
    return this.writes.filesOf(tool, input).some(isMemory) ? REFUSALS.exposedMemory : null
  }

  private refuseChange(tool: string, input: unknown, agentId?: string): string | null {
    const changes = this.ownCall(tool, input)?.changes
    return changes ? this.refuseUnlessPerson(changes, agentId) : null
  }

  automationChangeRefusal(): string | null {
    return this.refuseUnlessPerson('automations')
  }

  private refuseUnlessPerson(what: 'modes' | 'automations', agentId?: string): string | null {
    const origin = modesOrigin(this.conversation, agentId)
    if (origin === PERSON) return null
    return origin === null ? REFUSALS[what].noTurn : REFUSALS[what].notPerson
  }

  /** What we declare about this call if the tool is ours; otherwise null. */
  protected ownCall(tool: string, input: unknown): OwnCall | null {
    return this.deps.ownTools.find(tool, input, this.conversation)
  }

  /** Whether the running turn writes a handoff note. Such a turn has its own limits and never asks. */
  protected get inHandoff(): boolean {
    return this.conversation.turn?.tag === 'handoff'
  }

  protected classifyCall(
    tool: string,
    input: unknown,
    from: TurnOrigin,
    { estimate, rules = [], ...exposed }: MoreFacts = {},
  ): ToolVerdict {
    const { cwd, kind, checkout, turn } = this.conversation
    const { approvalSettings, secrets, ownTools } = this.deps
    return classify(tool, input, {
      cwd,
      kind: kind === 'check' ? 'project' : kind,
      checkout,
      roomTurnSince: kind === 'room' && turn?.tag ? turn.at : undefined,
      rules: [...approvalSettings.rules(), ...rules],
      mode: this.modeFor(from),
      watched: isWatched(from),
      origin: from === NETWORK ? 'network' : from === 'exposed' ? 'exposed' : 'owner',
      ...(from === 'exposed' && { exposed: { ...this.exposedRights(), ...exposed } }),
      secrets,
      ownTools,
      estimate,
    })
  }

  /** What the agent may do once it has read text written by others. */
  private exposedRights(): Omit<ExposedPlace, 'cwd' | 'secrets'> {
    const { conversation, deps } = this
    const { approvalSettings } = deps
    const { personsCoordinator } = conversation
    return {
      projects: deps.projectFolders?.() ?? [],
      mayReplace: (file) => this.writes.mayReplace(file),
      runsCode:
        approvalSettings.chosen() === 'all' &&
        personsCoordinator !== null &&
        deps.isPmSeat?.(personsCoordinator) !== true,
    }
  }

  /** The first stored secret that the call would send out. */
  protected vaultLeak(input: unknown): { name: string; field: string } | null {
    const { vault } = this.deps
    return vault?.leak(typeof input === 'string' ? input : (JSON.stringify(input) ?? '')) ?? null
  }

  /** Whether a check may make the call. Checks only read and propose, and never see keys. */
  protected checkMayUse(tool: string, input: unknown): boolean {
    const isOffered = READ_TOOLS.includes(tool) || this.ownCall(tool, input)?.check === true
    return isOffered && !this.deps.secrets.readsSecret(tool, input, this.conversation.cwd)
  }

  /**
   * The approval mode for work of this origin. Mode "all" holds only for work that the person watches, unless they have
   * chosen it for their threads and project managers too.
   */
  private modeFor(from: TurnOrigin): ApprovalMode {
    const mode = this.deps.approvalSettings.mode()
    return mode === 'all' && !this.allowsFullMode(from) ? 'auto' : mode
  }

  /**
   * Whether mode "all" holds for work of this origin. If the person never chose a mode, it holds only for watched work.
   */
  private allowsFullMode(from: TurnOrigin): boolean {
    const { conversation, deps } = this
    if (isWatched(from)) return true
    const { isThread } = conversation
    if (!deps.approvalSettings.chosen()) return false
    return (
      (from === 'coordinated' && isThread) ||
      (from === 'pm' && (isThread || deps.isPmSeat?.(conversation.key) === true))
    )
  }
}
