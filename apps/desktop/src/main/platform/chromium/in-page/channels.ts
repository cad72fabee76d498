import type { PageChannels } from '../../desktop-platform'
import type { Tell, ToPage } from './messages'
import type { Page } from './page'

/** The page's side of the channels: `channels` for the bridge, and functions that the application's process calls. */
export function pageChannels(page: Page, tell: Tell, unpack: (text: string) => unknown) {
  let lastId = 0
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  const files = new Map<number, unknown>()
  const listeners = new Map<string, Set<{ run(...args: unknown[]): void }>>()

  const waitForAnswer = (sendRequest: (id: number) => void) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject })
      sendRequest(id)
    })

  const takeWaiting = (id: number) => {
    const call = waiting.get(id)
    waiting.delete(id)
    return call
  }

  const emit = (channel: string, args: unknown[]) => {
    for (const { run } of [...(listeners.get(channel) ?? [])]) {
      try {
        run(...args)
      } catch (error) {
        page.reportError(error)
      }
    }
  }

  const channels: PageChannels = {
    request: (channel, ...args) => waitForAnswer((id) => tell({ type: 'request', id, channel, args })),
    message: (channel, ...args) => tell({ type: 'message', channel, args }),
    on: (channel, run) => {
      const listener = { run }
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => all.delete(listener)
    },
    pathForFile: (file) =>
      waitForAnswer((id) => {
        files.set(id, file)
        tell({ type: 'path', id })
      }) as Promise<string | null>,
  }

  return {
    channels,
    receive: (text: string): void => {
      const message = unpack(text) as ToPage
      if (message.type === 'push') emit(message.channel, message.args)
      if (message.type === 'answer') takeWaiting(message.id)?.resolve(message.result)
      if (message.type === 'failure') takeWaiting(message.id)?.reject(new Error(message.message))
    },
    /** Returns the file of a `pathForFile` call. Only the main process can read its path. */
    takeFile: (id: number): unknown => {
      const file = files.get(id)
      files.delete(id)
      return file
    },
  }
}
