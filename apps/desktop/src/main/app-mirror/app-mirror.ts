import { setTimeout as pause } from 'node:timers/promises'
import {
  type Fields,
  fields,
  type MirrorInput,
  type MirrorStatus,
  type ShellAppMirror,
} from '@pelmoria/contract'
import {
  type AgentDesktopUpstream,
  type DesktopWindow,
  envelopeOf,
  failed,
  isOwnApp,
  windowsIn,
} from '../desktop-control'
import type { ContentOrigin, Rect } from '../platform'
import { elementsOf } from './elements-of'
import { placeFor, pointIn, scaled } from './geometry'

export const WINDOW_ID = /^w-\d+$/

const SNAPSHOT = { include_bounds: true, max_depth: 40, timeout_ms: 5000 }
const FRONT_CHECKS = 4
const FRONT_PAUSE_MS = 150

export interface AppMirrorDeps {
  platform: NodeJS.Platform
  /** Undefined if the control program is missing. */
  upstream: Pick<AgentDesktopUpstream, 'call'> | undefined
  selfPids(): Promise<ReadonlySet<number>>
  screenAccess(): MirrorStatus['screen']
  openSettings(): Promise<void>
  /** Where the main window's page begins on the screen, or null without a main window. */
  origin(): Promise<ContentOrigin | null>
  /** Converts device-independent pixels to the control program's coordinates. */
  toDevice(rect: Rect): Promise<Rect>
  /** The work area of the display that holds the rectangle. Both are in the control program's coordinates. */
  workArea(rect: Rect): Promise<Rect>
}

type ListedWindow = DesktopWindow & { own: boolean }

/** Lists, docks and operates windows of other applications for the person, through the control program. */
export function createAppMirror(deps: AppMirrorDeps): ShellAppMirror {
  const { platform, upstream } = deps
  const supported = platform === 'darwin' || platform === 'win32'

  // Calls run one after another. Otherwise `dock` could move the window after `sendInput` has read its bounds for the
  // click.
  let last: Promise<unknown> = Promise.resolve()
  function enqueue<T>(run: () => Promise<T>): Promise<T> {
    const done = last.then(run)
    last = done.catch(() => {}) // the caller gets the error
    return done
  }

  /** Calls a desktop tool. Only with `headed` may it move the real pointer or type. */
  async function call(name: string, args: Fields, headed = false) {
    if (!upstream) throw new Error('mirror_no_input')
    return upstream.call(name, args, headed)
  }

  async function listWindows(): Promise<ListedWindow[]> {
    const [result, pids] = await Promise.all([call('desktop_list_windows', {}), deps.selfPids()])
    return windowsIn(result).map((window) => ({
      ...window,
      own: isOwnApp({ name: window.appName, pid: window.pid }, pids),
    }))
  }

  // On Windows, a minimized window has bounds far outside the screen.
  const isMirrorable = ({ id, own, visible, bounds, minimized }: ListedWindow) =>
    WINDOW_ID.test(id) && !own && visible && bounds !== undefined && !(platform === 'win32' && minimized)

  async function findBounds(id: string): Promise<Rect> {
    const bounds = (await listWindows()).find((window) => window.id === id && isMirrorable(window))?.bounds
    if (!bounds) throw new Error('mirror_no_window')
    return bounds
  }

  async function toScreen(rect: Rect): Promise<Rect> {
    const origin = await deps.origin()
    if (!origin) throw new Error('mirror_no_window')
    const zoomed = scaled(rect, origin.zoom)
    return deps.toDevice({ ...zoomed, x: origin.x + zoomed.x, y: origin.y + zoomed.y })
  }

  /** Moves the window over a rectangle of the page, and gives it the same size. */
  async function place(id: string, rect: Rect): Promise<void> {
    await findBounds(id) // throws if the window cannot be shown
    const slot = await toScreen(rect)
    const area = await deps.workArea(slot)
    await call('desktop_move_window', { window_id: id, ...placeFor(slot, slot, area) })
    const size = { width: Math.round(slot.width), height: Math.round(slot.height) }
    await call('desktop_resize_window', { window_id: id, ...size })

    // Read the size that the window got: its application may have refused ours.
    const actual = await findBounds(id)
    const spot = placeFor(slot, actual, area)
    if (spot.x !== Math.round(actual.x) || spot.y !== Math.round(actual.y)) {
      await call('desktop_move_window', { window_id: id, ...spot })
    }
  }

  /**
   * Waits until the window is in front, and returns its bounds. A click before that would land in one of our windows.
   */
  async function waitUntilFocused(id: string): Promise<Rect> {
    for (let check = 0; check < FRONT_CHECKS; check++) {
      if (check > 0) await pause(FRONT_PAUSE_MS)
      const front = (await listWindows()).filter((window) => window.focused)
      const bounds = front.find((window) => window.id === id)?.bounds
      if (bounds && !front.some(({ own }) => own)) return bounds
    }
    throw new Error('mirror_not_front')
  }

  async function sendInput(id: string, input: MirrorInput, rect?: Rect): Promise<void> {
    await (rect ? place(id, rect) : findBounds(id))
    await call('desktop_focus_window', { window_id: id }).catch(() => {}) // the checks below find out whether it worked
    const { x, y } = pointIn(await waitUntilFocused(id), input)
    const result = await (input.kind === 'click'
      ? call('desktop_mouse_click', { xy: `${x},${y}`, button: input.button }, true)
      : call('desktop_mouse_wheel', { x, y, dy: input.dy }, true))
    if (failed(result)) throw new Error('mirror_input_failed')
  }

  async function readElements(id: string) {
    const bounds = await findBounds(id)
    const result = await call('desktop_snapshot', { window_id: id, ...SNAPSHOT })
    if (failed(result)) throw new Error('mirror_no_elements')
    return { window: bounds, elements: elementsOf(fields(envelopeOf(result).data).tree) }
  }

  return {
    status: async () => ({
      supported,
      screen: supported ? deps.screenAccess() : 'unknown',
      input: upstream !== undefined,
    }),
    windows: async () =>
      (supported && upstream ? await listWindows() : [])
        .filter(isMirrorable)
        .map(({ id, appName, title }) => ({ id, source: `window:${id.slice(2)}:0`, app: appName, title }))
        .sort((a, b) => a.app.localeCompare(b.app)),
    settings: deps.openSettings,
    elements: (id) => enqueue(() => readElements(id)),
    dock: (id, rect) => enqueue(() => place(id, rect)),
    input: (id, input, rect) => enqueue(() => sendInput(id, input, rect)),
  }
}
