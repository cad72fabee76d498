import { type ApprovalMode, type ConversationKind, fields } from '@pelmoria/contract'
import { type CardSources, callCard } from '../cards/call-card'
import { harnessTool, type ProgramVerdict, simpleWords } from '../shell/agent-programs'
import { bashIsAuto } from '../shell/shell-rules'
import { desktopReads } from './desktop-commands'
import { staysHere } from './exposed-work'
import { seesSecret, writesControlFile } from './guarded-files'
import { stillAsks } from './still-asks'
import { textField, writtenPath } from './tool-input'
import {
  AUTOMATION_CHANGES,
  DISPATCH_UNASKED,
  IMAGE_RUN,
  NETWORK_AUTO,
  READ_TOOLS,
  ROOM_ATTACH,
  ROOM_FILE_GET,
  ROOM_POST,
  SHOW_UI,
  TERMINAL_TOOLS,
  TODO_TOOLS,
  UNASKED_TOOLS,
  WEB_TOOLS,
  WRITE_TOOLS,
} from './tool-names'

/** Whether a tool call may run unasked, and the text of its card if it may not. */
export interface ToolVerdict extends ProgramVerdict {
  summary: string
}

/** What an image run would cost, from the image service. */
export interface ImageEstimate {
  usd: number
  summary: string
  /** It passes a spending limit. */
  overCap?: boolean
  /** The graph runs code that an AI wrote. */
  code?: boolean
  /** The call was allowed as it was priced: what the card says may be spent, once. */
  allowed?(): void
}

/** What the rules must know of the conversation. */
export interface ClassifyContext extends CardSources {
  cwd: string
  kind: Exclude<ConversationKind, 'check'>
  /** A room conversation that works in a linked project folder instead of its own. */
  checkout: boolean
  /** Remembered command rules. */
  rules: readonly string[]
  mode: ApprovalMode
  /** "network": the work came from another agent of the team. "exposed" is explained at `TurnOrigin`. */
  origin?: 'network' | 'exposed' | 'owner'
  /** The price of an image run; without it the run asks. */
  estimate?: ImageEstimate | null
}

/** The instructions for the application's own tools, as their plug-in names them. */
const OWN_SKILLS = 'pelmoria:'

const AUTO: ProgramVerdict = { decision: 'auto' }
const ASK: ProgramVerdict = { decision: 'ask' }

/** Decides whether one tool call may run without asking, and words its card. */
export const classify = (tool: string, input: unknown, context: ClassifyContext): ToolVerdict => {
  const asks = seesSecret(tool, input, context, context.mode) || neverUnasked(tool, input, context)
  const verdict = asks ? ASK : decide(tool, input, context)
  return { ...verdict, summary: context.estimate?.summary ?? callCard(tool, input, context) }
}

/** What asks in every mode: questions, the terminal, changes that last, and files that leave or reach the PC. */
const neverUnasked = (tool: string, input: unknown, { cwd, secrets }: ClassifyContext): boolean =>
  tool === 'AskUserQuestion' ||
  TERMINAL_TOOLS.includes(tool) ||
  AUTOMATION_CHANGES.includes(tool) ||
  secrets.attachesSecret(tool, input, cwd) ||
  (tool === ROOM_POST && (fields(input).files ?? null) !== null) ||
  tool === ROOM_FILE_GET ||
  tool === ROOM_ATTACH

const decide = (tool: string, input: unknown, context: ClassifyContext): ProgramVerdict => {
  const { cwd, kind, mode, secrets } = context
  const auto = (allowed: boolean) => (allowed ? AUTO : ASK)
  const inRoom = kind === 'room'

  if (context.origin === 'network') {
    if (!networkMayUse(tool, input, context)) return ASK
    if (!inRoom) return AUTO
  }
  if (context.origin === 'exposed') {
    const runsInAsk = () =>
      decide(tool, input, { ...context, origin: 'owner', mode: 'ask' }).decision === 'auto'
    if (!staysHere(tool, input, runsInAsk)) return ASK
  }
  if (tool === IMAGE_RUN) {
    const { estimate } = context
    const free = estimate?.usd === 0 && !estimate.code
    return auto(!inRoom && (free || (mode === 'all' && !!estimate && !estimate.overCap)))
  }
  if (!inRoom && (mode === 'all' || (mode === 'auto' && !stillAsks(tool, input, context)))) return AUTO

  if (writesControlFile(tool, input, context)) return ASK
  if (READ_TOOLS.includes(tool)) {
    return auto(!inRoom || (tool === 'Read' && secrets.paths.inside(cwd, textField(input, 'file_path'))))
  }
  if (WRITE_TOOLS.includes(tool)) {
    const path = writtenPath(input)
    const isOwn = secrets.paths.inside(cwd, path) && !secrets.isSensitive(cwd, path)
    return auto(inRoom ? isOwn && !context.checkout : isOwn || secrets.isAgentNote(cwd, path))
  }
  if (inRoom) return ASK
  if (tool === 'Bash') {
    const command = textField(input, 'command')
    return harnessTool(simpleWords(command) ?? []) ?? auto(bashIsAuto(command, context.rules))
  }
  return auto(
    WEB_TOOLS.includes(tool) ||
      UNASKED_TOOLS.includes(tool) ||
      desktopReads(tool, input) ||
      (tool === 'Skill' && textField(input, 'skill').startsWith(OWN_SKILLS)) ||
      (DISPATCH_UNASKED.includes(tool) && kind === 'zun'),
  )
}

/** The little that work from another agent may do unasked: look around in the folder, ask and show. */
const networkMayUse = (tool: string, input: unknown, { cwd, secrets }: ClassifyContext): boolean => {
  if (!READ_TOOLS.includes(tool)) return [...NETWORK_AUTO, ...TODO_TOOLS, SHOW_UI].includes(tool)
  const root = secrets.readRoot(tool, input, cwd)
  return secrets.paths.inside(cwd, root) && !secrets.secretPath(root)
}
