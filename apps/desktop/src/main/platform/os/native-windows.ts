import { setTimeout as pause } from 'node:timers/promises'
import type { XDisplay } from 'x11'

/** What the browser cannot do to its windows, and the operating system can. */
export interface NativeWindow {
  id: number
  /** Off the screen and out of the task bar, while its page goes on as before. */
  hide(): void
  /** Back on the screen, in front and with the focus. */
  show(): void
}

interface Client {
  id: number
  process: number
  title: string
}

/** The windows on an X11 screen, as its window manager lists them. Elsewhere nothing is ever found. */
export class NativeWindows {
  private readonly found = new Set<number>()
  private readonly display: string | undefined
  private connection: Promise<XDisplay> | undefined

  constructor(env: NodeJS.ProcessEnv) {
    this.display = process.platform === 'linux' ? env.DISPLAY : undefined
  }

  /** The window of this process, when it has only one that was not found before. */
  async only(process: number): Promise<NativeWindow | undefined> {
    const [client, ...others] = (await this.clients()).filter(
      (one) => one.process === process && !this.found.has(one.id),
    )
    return client && others.length === 0 ? this.take(client) : undefined
  }

  /** The window whose title holds this text, which takes a moment from the page to the screen. */
  async titled(text: string): Promise<NativeWindow | undefined> {
    for (let tries = 0; this.display && tries < 50; tries++) {
      const client = (await this.clients()).find(({ title }) => title.includes(text))
      if (client) return this.take(client)
      await pause(20)
    }
    return undefined
  }

  private async take({ id }: Client): Promise<NativeWindow> {
    const display = await this.connect()
    const activate = await atom(display, '_NET_ACTIVE_WINDOW')
    const { client } = display
    this.found.add(id)
    return {
      id,
      hide: () => client.UnmapWindow(id),
      show: () => {
        client.MapWindow(id)
        // Source 2, a pager: the person asked for it, so that the window manager does not hold it back.
        client.SendClientMessage(rootOf(display), id, activate, 32, [2, 0, 0])
      },
    }
  }

  private async clients(): Promise<Client[]> {
    if (!this.display) return []
    const display = await this.connect()
    const list = await property(display, rootOf(display), '_NET_CLIENT_LIST')
    const ids = Array.from({ length: list.length / 4 }, (_, index) => list.readUInt32LE(index * 4))
    return Promise.all(
      ids.map(async (id) => {
        const process = await property(display, id, '_NET_WM_PID')
        const title = await property(display, id, '_NET_WM_NAME')
        return { id, process: process.length === 4 ? process.readUInt32LE() : 0, title: title.toString() }
      }),
    )
  }

  private connect(): Promise<XDisplay> {
    this.connection ??= connect(this.display ?? '', () => {
      this.connection = undefined
    })
    return this.connection
  }
}

async function connect(display: string, gone: () => void): Promise<XDisplay> {
  const { default: x11 } = await import('x11')
  return new Promise((resolve, reject) => {
    x11.createClient({ display }, (error, connected) => {
      if (error) {
        gone()
        reject(error)
        return
      }
      connected.client.on('end', gone)
      connected.client.on('error', () => {}) // a window that closed meanwhile
      resolve(connected)
    })
  })
}

const rootOf = ({ screen }: XDisplay): number => screen[0]?.root ?? 0

const atom = ({ client }: XDisplay, name: string): Promise<number> =>
  new Promise((resolve, reject) => {
    client.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found)))
  })

/** Empty when the window has none, or has gone. */
const property = async (display: XDisplay, window: number, name: string): Promise<Buffer> => {
  const number = await atom(display, name)
  return new Promise((resolve) => {
    display.client.GetProperty(0, window, number, 0, 0, 10_000, (error, found) =>
      resolve(error ? Buffer.alloc(0) : found.data),
    )
  })
}
