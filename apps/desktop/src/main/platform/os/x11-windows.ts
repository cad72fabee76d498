import { setTimeout as pause } from 'node:timers/promises'
import type { XDisplay } from 'x11'
import type { SystemWindow, WindowSystem } from './window-system'

const FLOATING = ['ABOVE', 'SKIP_TASKBAR', 'SKIP_PAGER', 'STICKY'].map((name) => `_NET_WM_STATE_${name}`)
const MAXIMISED = ['VERT', 'HORZ'].map((side) => `_NET_WM_STATE_MAXIMIZED_${side}`)
const ALL_WORKSPACES = 0xffffffff
/** Property types whose numbers are the same on every X server. */
const [ATOM, CARDINAL] = [4, 6]
const MANAGED_WITHIN_MS = 3000

/** Lists, shows and hides windows on an X11 screen. */
export class X11Windows implements WindowSystem {
  private connection: Promise<XDisplay> | undefined

  constructor(private readonly display: string) {}

  async list(): Promise<SystemWindow[] | undefined> {
    const display = await this.connect()
    const root = rootOf(display)
    if ((await readProperty(display, root, '_NET_SUPPORTING_WM_CHECK')).length === 0) return undefined
    const ids = await readNumbers(display, root, '_NET_CLIENT_LIST')
    return Promise.all(
      ids.map(async (id) => {
        const process = await readProperty(display, id, '_NET_WM_PID')
        const title = await readProperty(display, id, '_NET_WM_NAME')
        return { id, process: process.length === 4 ? process.readUInt32LE() : 0, title: title.toString() }
      }),
    )
  }

  async hide(id: number): Promise<void> {
    const display = await this.connect()
    const states = await readNumbers(display, id, '_NET_WM_STATE')
    const maximised = await Promise.all(MAXIMISED.map((name) => atomNumber(display, name)))
    display.client.UnmapWindow(id)
    // The window manager clears the window's states when it releases the window. Wait for that, or it would clear the
    // states that are set for the next time.
    await untilManaged(display, id, false)
    // Only a maximised window gets its state back. A page in full screen has already been told that full screen has
    // ended.
    const kept = states.filter((state) => maximised.includes(state))
    if (kept.length > 0) await setProperty(display, id, '_NET_WM_STATE', ATOM, kept)
  }

  async show(id: number): Promise<void> {
    const display = await this.connect()
    const activate = await atomNumber(display, '_NET_ACTIVE_WINDOW')
    display.client.MapWindow(id)
    // Source 2, a pager, says that the person wants this. Otherwise focus-stealing prevention could block it.
    display.client.SendClientMessage(rootOf(display), id, activate, 32, [2, 0, 0])
    await untilManaged(display, id, true)
  }

  async showInactive(id: number, floating: boolean): Promise<void> {
    const display = await this.connect()
    // Time 0 asks the window manager not to focus the window.
    await setProperty(display, id, '_NET_WM_USER_TIME', CARDINAL, [0])
    if (floating) {
      // The window manager clears these states whenever the window is hidden.
      const states = await Promise.all(FLOATING.map((name) => atomNumber(display, name)))
      await setProperty(display, id, '_NET_WM_STATE', ATOM, states)
      await setProperty(display, id, '_NET_WM_DESKTOP', CARDINAL, [ALL_WORKSPACES])
    }
    display.client.MapWindow(id)
    await untilManaged(display, id, true)
  }

  async pointer(): Promise<{ x: number; y: number }> {
    const display = await this.connect()
    return new Promise((resolve, reject) => {
      display.client.QueryPointer(rootOf(display), (error, pointer) =>
        error ? reject(error) : resolve({ x: pointer.rootX, y: pointer.rootY }),
      )
    })
  }

  private connect(): Promise<XDisplay> {
    this.connection ??= connect(this.display, () => {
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
      connected.client.on('error', () => {}) // the window was closed meanwhile
      resolve(connected)
    })
  })
}

/**
 * Waits until the window manager has taken over the window, or has released it. Mapping is only a request to the
 * manager. Unmapping a window before it has been handled has no effect, and the window would stay visible.
 */
async function untilManaged(display: XDisplay, id: number, managed: boolean): Promise<void> {
  for (const limit = Date.now() + MANAGED_WITHIN_MS; Date.now() < limit; await pause(5)) {
    const state = await readProperty(display, id, 'WM_STATE')
    if (Boolean(state[0]) === managed) return
  }
}

const rootOf = ({ screen }: XDisplay): number => screen[0]?.root ?? 0

const atomNumber = ({ client }: XDisplay, name: string): Promise<number> =>
  new Promise((resolve, reject) => {
    client.InternAtom(false, name, (error, found) => (error ? reject(error) : resolve(found)))
  })

/** Reads a property of a window. Empty if the window has no such property, or is gone. */
const readProperty = async (display: XDisplay, window: number, name: string): Promise<Buffer> => {
  const number = await atomNumber(display, name)
  return new Promise((resolve) => {
    display.client.GetProperty(0, window, number, 0, 0, 10_000, (error, found) =>
      resolve(error ? Buffer.alloc(0) : found.data),
    )
  })
}

const readNumbers = async (display: XDisplay, window: number, name: string): Promise<number[]> => {
  const list = await readProperty(display, window, name)
  return Array.from({ length: list.length / 4 }, (_, index) => list.readUInt32LE(index * 4))
}

const setProperty = async (
  display: XDisplay,
  window: number,
  name: string,
  type: number,
  values: number[],
) => {
  const data = Buffer.from(new Uint32Array(values).buffer)
  display.client.ChangeProperty(0, window, await atomNumber(display, name), type, 32, data)
}
