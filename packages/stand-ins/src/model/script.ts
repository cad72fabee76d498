/** A streamed text, a pause in milliseconds, or a tool call. */
export type Piece = string | { pause: number } | { tool: string; input: object }

/** The model's reply, or the HTTP status of an error. */
export type Answer = Piece | Piece[] | { status: number; error: string; headers?: Record<string, string> }

/** The newest input of a request: the person's last message, and the results of the tool calls since then. */
export interface ModelInput {
  text: string
  results: string[]
  /** The agent's working folder. Only Claude sends it. */
  cwd?: string
  /** The newest tool result is an error. Only Claude reports this. */
  failed?: boolean
  /** The login's token, if a subscription is used. */
  login?: string
}

/**
 * The model's replies: a function, or lists of replies by key. The first key that occurs in the person's text is used.
 * Its first reply answers the text, and each later one answers the next tool result.
 */
export type Script = Record<string, Answer[]> | ((input: ModelInput) => Answer)

export const answerTo = (input: ModelInput, script: Script): Answer => {
  if (typeof script === 'function') return script(input)
  const answers = Object.entries(script).find(([text]) => input.text.includes(text))?.[1]
  return answers?.[input.results.length] ?? { status: 400, error: `no answer to ${JSON.stringify(input)}` }
}
