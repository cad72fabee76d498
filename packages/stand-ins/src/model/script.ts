/** A piece of text as it streams in, a pause in milliseconds, or a tool call. */
export type Piece = string | { pause: number } | { tool: string; input: object }

/** What the model says, or the HTTP status with which the request fails. */
export type Answer = Piece | Piece[] | { status: number; error: string; headers?: Record<string, string> }

/** The newest input of a request: what the person said last, and what the tools called since then gave back. */
export interface ModelInput {
  text: string
  results: string[]
  /** The folder that the agent works in. Only Claude tells. */
  cwd?: string
  /** The newest result is an error. Only Claude tells. */
  failed?: boolean
  /** The token of the login that asks, when it does so with a subscription. */
  login?: string
}

/**
 * The model's part. In a table, the first key that occurs in the person's text gives the answers: one to the text
 * itself, then one to each tool result.
 */
export type Script = Record<string, Answer[]> | ((input: ModelInput) => Answer)

export const answerTo = (input: ModelInput, script: Script): Answer => {
  if (typeof script === 'function') return script(input)
  const answers = Object.entries(script).find(([text]) => input.text.includes(text))?.[1]
  return answers?.[input.results.length] ?? { status: 400, error: `no answer to ${JSON.stringify(input)}` }
}
