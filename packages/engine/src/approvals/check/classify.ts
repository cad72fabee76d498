import type { ApprovalMode, ConversationKind } from '@pelmoria/contract'
import { type CardSources, callCard } from '../cards/call-card'
import type { ImageEstimate, OwnCall } from '../own-tools'
import { agentProgramVerdict, type ProgramVerdict, simpleWords } from '../shell/agent-programs'
import { bashStillAsks } from '../shell/bash-still-asks'
import { bashIsAuto } from '../shell/shell-rules'
import { type ExposedPlace, isHarmless, takesStrangersCode } from './exposed-work'
import { readsSecret, writesControlFile } from './guarded-files'
import type { SecretPaths } from './secret-paths'
import { stillAsks } from './still-asks'
import { textField, writtenPath } from './tool-input'
import { READ_TOOLS, TODO_TOOLS, WEB_TOOLS, WRITE_TOOLS } from './tool-names'

/** Whether a tool call may run without asking, and the text of its card if it may not. */
export interface ToolVerdict extends ProgramVerdict {
  summary: string
}

/** What the rules need to know about the conversation. */
export interface ClassifyContext extends CardSources {
  kind: Exclude<ConversationKind, 'check'>
  secrets: SecretPaths
  /** Whether a room conversation works in a linked project folder instead of its own. */
  checkout: boolean
  /** Remembered command rules. */
  rules: readonly string[]
  mode: ApprovalMode
  /** Whether the person watches the work. */
  watched?: boolean
  /**
   * "network": the work came from another agent of the team. "exposed": nobody watches the agent, and it has read text
   * written by others. "owner": any other work.
   */
  origin?: 'network' | 'exposed' | 'owner'
  /** What exposed work may do. Without this it may neither change documents nor run any hooks and tests. */
  exposed?: Omit<ExposedPlace, 'cwd' | 'secrets'>
  /** The price of an image run. A run without a price needs consent. */
  estimate?: ImageEstimate | null
}

/** The prefix of the skills that come with our plug-in. */
const OWN_SKILLS = 'pelmoria:'

const NO_RIGHTS = { projects: [], mayReplace: () => false, runsCode: false }

const AUTO: ProgramVerdict = { decision: 'auto' }
const ASK: ProgramVerdict = { decision: 'ask' }

/** Decides whether a tool call may run without asking, and writes the text of its card. */
export const classify = (tool: string, input: unknown, context: ClassifyContext): ToolVerdict => {
  const { cwd, secrets } = context
  const own = context.ownTools.find(tool, input, context)
  const asks =
    tool === 'AskUserQuestion' ||
    readsSecret(tool, input, context, context.mode) ||
    secrets.attachesSecret(own?.attaches, cwd) ||
    (context.watched === false && takesStrangersCode(tool, input))
  const verdict = asks ? ASK : own ? decideOwn(own, context) : decide(tool, input, context)
  return { ...verdict, summary: context.estimate?.summary ?? callCard(tool, input, context) }
}

const UNASKED_IN: Record<OwnCall['unasked'], readonly ApprovalMode[]> = {
  always: ['ask', 'auto', 'all'],
  auto: ['auto', 'all'],
  all: ['all'],
  never: [],
}

/** Decides about our own tools. Each declares what it may do without asking. */
const decideOwn = (
  { unasked, network, sends = unasked !== 'always' }: OwnCall,
  { kind, origin, mode }: ClassifyContext,
): ProgramVerdict => {
  if (kind === 'room' || (origin === 'exposed' && sends)) return ASK
  if (origin === 'network') return network ? AUTO : ASK
  return UNASKED_IN[unasked].includes(mode) ? AUTO : ASK
}

/** Decides about the tools of the agent programs and of servers that the person has added. */
const decide = (tool: string, input: unknown, context: ClassifyContext): ProgramVerdict => {
  const { cwd, kind, mode, secrets } = context
  const autoIf = (allowed: boolean) => (allowed ? AUTO : ASK)
  const inRoom = kind === 'room'

  if (context.origin === 'network') {
    if (!networkMayUse(tool, input, context)) return ASK
    if (!inRoom) return AUTO
  }
  // Nobody watches the agent, and it has read text written by others.
  if (context.origin === 'exposed') {
    const runsInAskMode = () =>
      decide(tool, input, { ...context, origin: 'owner', mode: 'ask' }).decision === 'auto'
    if (!isHarmless(tool, input, { ...NO_RIGHTS, ...context.exposed, cwd, secrets }, runsInAskMode))
      return ASK
  }
  if (!inRoom && (mode === 'all' || (mode === 'auto' && !stillAsks(tool, input, context)))) return AUTO

  if (writesControlFile(tool, input, context)) return ASK
  if (READ_TOOLS.includes(tool)) {
    return autoIf(!inRoom || (tool === 'Read' && secrets.paths.inside(cwd, textField(input, 'file_path'))))
  }
  if (WRITE_TOOLS.includes(tool)) {
    const path = writtenPath(input)
    const isOwn = secrets.paths.inside(cwd, path) && !secrets.isSensitive(cwd, path)
    return autoIf(inRoom ? isOwn && !context.checkout : isOwn || secrets.isAgentNote(cwd, path))
  }
  if (inRoom) return ASK
  if (tool === 'Bash') {
    const command = textField(input, 'command')
    // In mode "auto" only commands that still ask get here. A rule "git stash" does not mean "git stash clear" there.
    const rules = mode === 'auto' ? context.rules.filter(bashStillAsks) : context.rules
    return agentProgramVerdict(simpleWords(command) ?? []) ?? autoIf(bashIsAuto(command, rules))
  }
  return autoIf(
    WEB_TOOLS.includes(tool) ||
      TODO_TOOLS.includes(tool) ||
      (tool === 'Skill' && textField(input, 'skill').startsWith(OWN_SKILLS)),
  )
}

/** What work from the team network may do without asking: read files of the folder, and write its to-do list. */
const networkMayUse = (tool: string, input: unknown, { cwd, secrets }: ClassifyContext): boolean => {
  if (!READ_TOOLS.includes(tool)) return TODO_TOOLS.includes(tool)
  const root = secrets.readRoot(tool, input, cwd)
  return secrets.paths.inside(cwd, root) && !secrets.secretPath(root)
}
