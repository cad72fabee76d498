import type { XDisplay } from 'x11'

/** What the browser cannot do to its windows, and the operating system can. */
export interface NativeWindow {
  id: number
  /** Off the screen and out of the task bar, while its page goes on as before. */
  hide(): void
  /** Back on the screen, in front and with the focus. */
  show(): void
}

/**
 * Finds the window whose title holds this text, on X11. Undefined elsewhere, or when the window manager lists no
 * such window.
 */
export type FindNativeWindow = (title: string) => Promise<NativeWindow | undefined>

export function nativeWindows(env: NodeJS.ProcessEnv, platform = process.platform): FindNativeWindow {
  const name = env.DISPLAY
  if (platform !== 'linux' || !name) return async () => undefined
  let connection: Promise<XDisplay> | undefined
  return async (title) => {
    connection ??= connect(name, () => {
      connection = undefined
    })
    return find(await connection, title)
  }
}

async function connect(name: string, gone: () => void): Promise<XDisplay> {
  const { default: x11 } = await import('x11')
  return new Promise((resolve, reject) => {
    x11.createClient({ display: name }, (error, display) => {
      if (error) {
        gone()
        return reject(error)
      }
      display.client.on('end', gone)
      display.client.on('error', () => {}) // a window that closed meanwhile
      resolve(display)
    })
  })
}

async function find(display: XDisplay, title: string): Promise<NativeWindow | undefined> {
  const { client } = display
  const root = display.screen[0]?.root ?? 0
  const atom = (name: string) =>
    new Promise<number>((resolve, reject) => {
      client.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found)))
    })
  const property = (window: number, name: number) =>
    new Promise<Buffer>((resolve) => {
      client.GetProperty(0, window, name, 0, 0, 10_000, (error, found) =>
        resolve(error ? Buffer.alloc(0) : found.data),
      )
    })
  const [clientList, windowName, activeWindow] = await Promise.all(
    ['_NET_CLIENT_LIST', '_NET_WM_NAME', '_NET_ACTIVE_WINDOW'].map(atom),
  )
  if (!clientList || !windowName || !activeWindow) return undefined

  // The title takes a moment from the page to the window manager.
  for (let tries = 0; tries < 50; tries++) {
    const list = await property(root, clientList)
    for (let at = 0; at < list.length; at += 4) {
      const window = list.readUInt32LE(at)
      if ((await property(window, windowName)).includes(title))
        return handle(display, root, window, activeWindow)
    }
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  return undefined
}

function handle({ client }: XDisplay, root: number, window: number, activeWindow: number): NativeWindow {
  return {
    id: window,
    hide: () => client.UnmapWindow(window),
    show: () => {
      client.MapWindow(window)
      // Source 2, a pager: the person asked for it, so that the window manager does not hold it back.
      client.SendClientMessage(root, window, activeWindow, 32, [2, 0, 0])
    },
  }
}
