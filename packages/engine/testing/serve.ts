import { createServer, type RequestListener } from 'node:http'
import { closeServer, listen } from '@pelmoria/stand-ins/listen'
import { onTestFinished } from 'vitest'

/** Answers HTTP requests on the loopback address until the test ends; returns the address. */
export const serve = (answer: RequestListener): Promise<string> => {
  const server = createServer(answer)
  onTestFinished(() => closeServer(server))
  return listen(server)
}
