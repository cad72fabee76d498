import { createServer, type ServerResponse } from 'node:http'
import { listen } from '@pelmoria/stand-ins/listen'

type Page = string | ((response: ServerResponse) => void)

/** Never responds. */
export const NEVER: Page = () => {}

export const attachment =
  (name: string, text: string): Page =>
  (response) =>
    response
      .writeHead(200, { 'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}` })
      .end(text)

/** A few pages on the loopback address. "localhost" and "127.0.0.1" are two sites to a browser. */
export const startTestSite = async (pages: Record<string, Page>) => {
  /** Path and query of every request so far. */
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    const page = pages[url.split('?')[0] ?? ''] ?? ''
    if (typeof page === 'function') return void page(response)
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' })
    response.end(`<!doctype html>${page.replaceAll('OTHER_SITE', otherOrigin)}`)
  })
  const origin = await listen(server)
  const otherOrigin = origin.replace('127.0.0.1', 'localhost')
  return {
    origin,
    otherOrigin,
    asked,
    close: () => server.close().closeAllConnections(),
  }
}

export type TestSite = Awaited<ReturnType<typeof startTestSite>>
