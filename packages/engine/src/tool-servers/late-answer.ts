import type { ServerResponse } from 'node:http'

const ALIVE_MS = 20_000

/**
 * Shows a client that its call is still at work, which may take as long as the person thinks about it. Some give up when
 * no answer has begun after a minute, or when it pauses for five. JSON may begin with blanks. Returns what ends this.
 */
export const keepWaiting = (response: ServerResponse, everyMs = ALIVE_MS): (() => void) => {
  const timer = setInterval(() => {
    if (response.writableEnded) return
    if (!response.headersSent) response.writeHead(200, { 'content-type': 'application/json' })
    response.write(' ')
  }, everyMs)
  const stop = () => clearInterval(timer)
  response.once('close', stop)
  return stop
}

/** Once it has begun, the answer keeps its status and type. */
export const endAnswer = async (response: ServerResponse, answer: Response): Promise<void> => {
  const body = await answer.text()
  if (response.writableEnded) return
  if (!response.headersSent) response.writeHead(answer.status, Object.fromEntries(answer.headers))
  response.end(body)
}

/**
 * Ends the answer to a call that was given up without telling anything: agents take a result or an error that they no
 * longer expect for a broken connection.
 */
export const dropAnswer = (response: ServerResponse): void => {
  if (response.writableEnded) return
  if (response.headersSent) response.end('[]')
  else response.writeHead(202).end()
}
