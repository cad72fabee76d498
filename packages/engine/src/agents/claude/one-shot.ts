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

/** One prompt for the Claude program, apart from every conversation. */
interface OneShot {
  prompt: string
  /** Goes before the prompt, in the same message. */
  image?: ImageInput
  cwd: string
  accountDir: string
  /** What the run adds to the options that all of them share. */
  options: KitOptions
  /** Decides about each tool that the agent wants to use. */
  decide(tool: string, input: unknown): ToolDecision
  limitMs: number
}

/** The program that answers, and what the run's caller may set for it. */
export interface OneShotProgram {
  claudePath: string
  /** Lets the next engine end the run when this one is killed. */
  notes?: ProgramNotes
  /** Ends the run early. */
  signal?: AbortSignal
  limitMs?: number
  query?: typeof startQuery
}

/** How the agent ended what it was asked. */
export interface OneShotEnd {
  failed: boolean
  /** The program's own name for the end. */
  subtype: string
  /** What the program gives as the answer; may be empty. */
  result: string
  /** The texts of the agent's messages, which the answer may be missing from. */
  said: string[]
  /** The login has reached its usage limit. */
  limited: { resetsAt: number | null } | null
  /** The login is not valid any more. */
  signedOut: boolean
}

export type OneShotFailure = { ok: false; error: string }

/**
 * Asks the Claude program once. `read` makes the answer out of an end, or nothing to wait for the next one. Settles
 * when nothing of the run is left.
 */
export const askOnce = async <Answer>(
  run: OneShot,
  { claudePath, notes, signal, limitMs = run.limitMs, query = startQuery }: OneShotProgram,
  read: (end: OneShotEnd) => Answer | undefined,
): Promise<Answer | OneShotFailure> => {
  const program = new ClaudeProgram(notes)
  const limit = limited(limitMs, signal)
  const conversation = query({
    prompt: run.image ? only(userMessage(run.prompt, [run.image])) : run.prompt,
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
      verbatimPrompts: true, // Else the program reads in any file that quoted material names as "@path".
      settingsDelivery: 'argv', // Every version knows it, and the settings of these runs hold no secret.
      canUseTool: permissionCallback(async (tool, input) => run.decide(tool, input)),
      ...run.options,
    },
  })
  try {
    let error = 'no result'
    for await (const end of ends(await conversation)) {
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

/** The kit takes a picture only in a stream of messages. */
async function* only(message: UserMessage): AsyncGenerator<UserMessage> {
  yield message
}

/** Aborts when the time is up or the signal fires. */
const limited = (ms: number, signal?: AbortSignal) => {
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

async function* ends(messages: AsyncIterable<unknown>): AsyncGenerator<OneShotEnd> {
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

/** What one message of the agent says, if it says anything. */
const textOf = ({ content }: Fields): string[] => {
  const blocks = records(content).filter(({ type }) => type === 'text')
  return [blocks.map((block) => text(block.text) ?? '').join('')].filter(Boolean)
}
