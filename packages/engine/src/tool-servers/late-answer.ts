import type { ServerResponse } from 'node:http'

const ALIVE_MS = 20_000

/**
 * Sends a space from time to time while a call waits, for example for the person. Some clients give up if no answer has
 * begun after a minute, or if it pauses for five. JSON may begin with spaces. Returns a function that stops this.
 */
export const keepAlive = (response: ServerResponse, everyMs = ALIVE_MS): (() => void) => {
  const timer = setInterval(() => {
    if (response.writableEnded) return
    if (!response.headersSent) response.writeHead(200, { 'content-type': 'application/json' })
    response.write(' ')
  }, everyMs)
  const stop = () => clearInterval(timer)
  response.once('close', stop)
  return stop
}

/** Sends the answer. If `keepAlive` has already sent the headers, their status and type remain. */
export const sendAnswer = async (response: ServerResponse, answer: Response): Promise<void> => {
  const body = await answer.text()
  if (response.writableEnded) return
  if (!response.headersSent) response.writeHead(answer.status, Object.fromEntries(answer.headers))
  response.end(body)
}

/**
 * Ends the response to a cancelled call without a result or an error: agents treat an answer that they no longer expect
 * as a broken connection.
 */
export const endWithoutResult = (response: ServerResponse): void => {
  if (response.writableEnded) return
  if (response.headersSent) response.end('[]')
  else response.writeHead(202).end()
}
