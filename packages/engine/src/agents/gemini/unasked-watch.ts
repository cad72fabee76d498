import { join, relative, resolve, sep } from 'node:path'
import { type Fields, text } from '@pelmoria/contract'
import { isWithin } from '../../core'
import type { AgentChildOptions } from '../agent'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { realPath } from '../real-path'
import type { Environment } from '../search-path'
import { GEMINI_DEFAULT_ALLOWED_TOOLS } from './default-tools'
import { isKnownHarmless } from './harmless-commands'
import { acpCall } from './mapped-call'
import { geminiFolder } from './settings-files'
import { chosenFolder, commandOf, pathsOf, runsIn } from './tool-call'

/** Kinds of calls that need the person's approval. */
const ASKING_KINDS: readonly unknown[] = ['edit', 'execute', 'delete', 'move']
/** The Antigravity CLI, `agy`, must also ask before it reads. */
const AGY_CHECKED_KINDS: readonly unknown[] = [...ASKING_KINDS, 'read']

/** Detects calls of one child that ran without the required approval. */
export class UnaskedWatch {
  /** The working folder as the program reports it. Except on Windows, symbolic links are resolved. */
  readonly folder: string
  private readonly asked = new Set<string>()
  private readonly judged = new Set<string>()

  constructor(
    private readonly program: GeminiLaunch['kind'],
    private readonly env: Environment,
    private readonly options: Pick<AgentChildOptions, 'cwd' | 'resume' | 'runsUnasked'>,
  ) {
    this.folder = process.platform === 'win32' ? options.cwd : realPath(options.cwd)
  }

  /** Records that the program has asked for approval of this call. */
  markAsked(id: unknown): void {
    if (typeof id === 'string') this.asked.add(id)
  }

  /** Whether a call that `agy` reports while no turn is running is a new one that needs approval. */
  actsOutsideTurn({ kind, toolCallId }: Fields): boolean {
    const id = text(toolCallId) ?? ''
    const known = this.judged.has(id) || this.asked.has(id)
    return this.program === 'agy' && AGY_CHECKED_KINDS.includes(kind) && !known
  }

  /** Judges a reported call. "replay" is a call of an earlier turn that is only reported again. */
  judge(call: Fields, sessionId: string): 'fine' | 'replay' | 'unapproved' {
    const isAgy = this.program === 'agy'
    const { status, sessionUpdate } = call
    const id = text(call.toolCallId)
    const isOver = status === 'completed' || status === 'failed'
    // `gemini` (0.59 to 0.72) does not ask about an edit that will fail, for example because the text to replace is
    // missing. So judge an edit only when it has ended.
    const mayFail = call.kind === 'edit' && status === 'in_progress'
    const hasRun = isAgy ? isOver : status !== 'pending' && status !== 'failed' && !mayFail
    if (!id || !hasRun || this.judged.has(id)) return 'fine'
    this.judged.add(id)
    if (this.options.resume && sessionUpdate === 'tool_call' && isOver) return 'replay'
    const mustAsk = (isAgy ? AGY_CHECKED_KINDS : ASKING_KINDS).includes(call.kind) && !this.asked.has(id)
    return mustAsk && !this.mayRunUnasked(call, id, sessionId) ? 'unapproved' : 'fine'
  }

  /** Besides what the mode allows, `gemini` may run harmless commands and write plans without asking; `agy` may not. */
  private mayRunUnasked(call: Fields, id: string, sessionId: string): boolean {
    const [tool = ''] = id.split('__', 1)
    if (GEMINI_DEFAULT_ALLOWED_TOOLS.includes(tool) || this.modeAllows(call)) return true
    if (this.program === 'agy') return false
    if (call.kind === 'execute') return this.isHarmless(call)
    return ['write_file', 'replace'].includes(tool) && this.isPlan(call, sessionId)
  }

  /**
   * Whether the conversation's mode would have allowed the call without asking. With `gemini` that is possible only for
   * commands.
   */
  private modeAllows(call: Fields): boolean {
    const { folder, options } = this
    if (call.kind === 'execute') {
      const { tool, input, alwaysAsk } = acpCall(call, folder)
      return !alwaysAsk && options.runsUnasked(tool, input)
    }
    if (this.program !== 'agy' || (call.kind !== 'edit' && call.kind !== 'read')) return false
    const tool = call.kind === 'edit' ? 'Edit' : 'Read'
    const mayUse = (path: string) => options.runsUnasked(tool, { file_path: resolve(folder, path) })
    return everyFile(call, mayUse)
  }

  /** Whether the call runs a known harmless command inside the conversation's folder. */
  private isHarmless(call: Fields): boolean {
    const { folder } = this
    const { command, whole } = commandOf(call)
    const chosen = chosenFolder(call)
    const isInside = chosen === undefined ? runsIn(folder, call) : isWithin(folder, resolve(folder, chosen))
    return isInside && whole && typeof command === 'string' && isKnownHarmless(command)
  }

  /** Whether the call only writes a plan of the session. The program keeps plans in "tmp/PROJECT/SESSION/plans". */
  private isPlan(call: Fields, sessionId: string): boolean {
    const projects = realPath(join(geminiFolder(this.env), 'tmp'))
    return everyFile(call, (path) => {
      const segments = relative(projects, resolve(this.folder, path)).split(sep)
      const [project = '', session, plans, file = ''] = segments
      if (segments.length !== 4 || project === '' || project === '..') return false
      return session === sessionId && plans === 'plans' && /^[^.].*\.md$/i.test(file)
    })
  }
}

const everyFile = (call: Fields, test: (path: string) => boolean): boolean => {
  const { paths, partial } = pathsOf(call)
  return paths.length > 0 && !partial && paths.every(test)
}
