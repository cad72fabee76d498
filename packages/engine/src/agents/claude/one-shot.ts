import { type Fields, fields, records, text } from '@pelmoria/contract'
import { errorText } from '../../core'
import type { ImageInput, ToolDecision } from '../agent'
import { loginEnvironment } from './child-options'
import { endConversation, type KitOptions, startQuery, type UserMessage } from './kit'
import { createNormalizer } from './normalizer'
import { ClaudeProgram } from './program'
import type { ProgramNotes } from './program-notes'
import { permissionCallback } from './tool-gates'
import { userMessage } from './user-message'

/** A single prompt for the Claude program, outside of any conversation. */
interface OneShot {
  prompt: string
  /** Put before the prompt in the same message. */
  image?: ImageInput
  cwd: string
  accountDir: string
  /** Options of this run in addition to the common ones. */
  options: KitOptions
  /** Decides about each tool call of the agent. */
  decide(tool: string, input: unknown): ToolDecision
  limitMs: number
}

/** The program to run, and options for the caller of a run. */
export interface OneShotProgram {
  claudePath: string
  /** If given, the program is recorded there, and the next engine ends it if this one is killed. */
  notes?: ProgramNotes
  /** Aborts the run. */
  signal?: AbortSignal
  limitMs?: number
}

/** A result message of the agent program. */
export interface OneShotEnd {
  failed: boolean
  /** The program's name for the kind of result, such as "success". */
  subtype: string
  /** The program's answer; may be empty. */
  result: string
  /** The texts of the agent's messages. They may lack the answer that is in `result`. */
  said: string[]
  /** Set if the login has reached its usage limit. */
  limited: { resetsAt: number | null } | null
  /** Whether the login is no longer valid. */
  signedOut: boolean
}

export type OneShotFailure = { ok: false; error: string }

/**
 * Sends one prompt to the Claude program. `read` returns the answer from a result, or undefined to wait for the next
 * result. Resolves when the program has ended.
 */
export const askOnce = async <Answer>(
  run: OneShot,
  { claudePath, notes, signal, limitMs = run.limitMs }: OneShotProgram,
  read: (end: OneShotEnd) => Answer | undefined,
): Promise<Answer | OneShotFailure> => {
  const program = new ClaudeProgram(notes)
  const limit = abortAfter(limitMs, signal)
  const conversation = startQuery({
    prompt: run.image ? singleMessage(userMessage(run.prompt, [run.image])) : run.prompt,
    options: {
      cwd: run.cwd,
      env: loginEnvironment(run.accountDir),
      pathToClaudeCodeExecutable: claudePath,
      spawnClaudeCodeProcess: program.start,
      abortController: limit.abort,
      persistSession: false,
      mcpServers: {},
      strictMcpConfig: true,
      permissionMode: 'default',
      verbatimPrompts: true, // otherwise the program would include any file that quoted text names as "@path"
      settingsDelivery: 'argv', // works with every version; the settings of these runs contain no secrets
      canUseTool: permissionCallback(async (tool, input) => run.decide(tool, input)),
      ...run.options,
    },
  })
  try {
    let error = 'no result'
    for await (const end of resultsOf(await conversation)) {
      const answer = read(end)
      if (answer !== undefined) return answer
      error = end.subtype
    }
    return { ok: false, error: limit.reached ? 'timeout' : error }
  } catch (error) {
    return { ok: false, error: limit.reached ? 'timeout' : errorText(error) }
  } finally {
    limit.release()
    await endConversation(conversation)
    await program.gone
  }
}

/** The SDK accepts pictures only in a stream of messages. */
async function* singleMessage(message: UserMessage): AsyncGenerator<UserMessage> {
  yield message
}

/** An abort controller with a time limit that also follows `signal`. */
const abortAfter = (ms: number, signal?: AbortSignal) => {
  const abort = new AbortController()
  const stop = () => abort.abort()
  const limit = {
    abort,
    reached: false,
    release() {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
    },
  }
  const timer = setTimeout(() => {
    limit.reached = true
    stop()
  }, ms)
  signal?.addEventListener('abort', stop)
  if (signal?.aborted) stop()
  return limit
}

async function* resultsOf(messages: AsyncIterable<unknown>): AsyncGenerator<OneShotEnd> {
  const normalize = createNormalizer()
  let said: string[] = []
  for await (const message of messages) {
    const result = normalize(message).find((event) => event.kind === 'result')
    const { type, is_error, subtype, result: answer, message: spoken } = fields(message)
    if (type === 'assistant') said.push(...textOf(fields(spoken)))
    if (type !== 'result') continue
    yield {
      failed: is_error === true,
      subtype: text(subtype) ?? 'error',
      result: text(answer)?.trim() ?? '',
      said,
      limited: result?.error === 'rate_limit' ? { resetsAt: result.resetsAt } : null,
      signedOut: result?.error === 'authentication_failed' || result?.error === 'oauth_org_not_allowed',
    }
    said = []
  }
}

/** The text of one message as a list with one item. The list is empty if there is no text. */
const textOf = ({ content }: Fields): string[] => {
  const blocks = records(content).filter(({ type }) => type === 'text')
  return [blocks.map((block) => text(block.text) ?? '').join('')].filter(Boolean)
}
