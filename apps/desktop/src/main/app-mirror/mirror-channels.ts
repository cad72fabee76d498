/*
 * Connects the mirror to its channels. Arguments arrive as unknown values; the readers here narrow
 * them or return undefined, and requireValue turns undefined into a "bad_request" error before the
 * mirror is called. A sender that is not the window from `trusted` gets "forbidden".
 */
import {
  APP_MIRROR_CHANNELS,
  fields,
  MIRROR_MIN_SIDE,
  type MirrorInput,
  type ShellAppMirror,
} from '@pelmoria/contract'
import { type Ipc, serve } from '../bridge/serve'
import { type AppWindow, type Rect, readRect } from '../platform'
import { WINDOW_ID } from './app-mirror'

const MAX_WHEEL = 20

/**
 * The return type `never` lets `value ?? fail(...)` keep the plain type T.
 */
const fail = (code: string): never => {
  throw new Error(code)
}

const readId = (id: unknown) => (typeof id === 'string' && WINDOW_ID.test(id) ? id : undefined)

function readSlot(value: unknown): Rect | undefined {
  const rect = readRect(value)
  return rect && Math.min(rect.width, rect.height) >= MIRROR_MIN_SIDE ? rect : undefined
}

const isFraction = (value: unknown): value is number => typeof value === 'number' && value >= 0 && value <= 1

/**
 * Number.isInteger also rejects strings, NaN and fractions: 20 and -20 pass, 0 and 21 do not.
 */
const isWheelTurn = (dy: unknown): dy is number =>
  Number.isInteger(dy) && dy !== 0 && Math.abs(Number(dy)) <= MAX_WHEEL

function readInput(value: unknown): MirrorInput | undefined {
  const { kind, x, y, button, dy } = fields(value)
  if (!isFraction(x) || !isFraction(y)) return undefined
  if (kind === 'click' && (button === 'left' || button === 'right')) return { kind, x, y, button }
  return kind === 'wheel' && isWheelTurn(dy) ? { kind, x, y, dy } : undefined
}

const requireValue = <T>(value: T | undefined): T => value ?? fail('bad_request')

export function registerAppMirror(ipc: Ipc, mirror: ShellAppMirror, trusted: () => AppWindow | null): void {
  serve(
    ipc,
    APP_MIRROR_CHANNELS,
    { from: trusted, refused: () => fail('forbidden') },
    {
      status: () => mirror.status(),
      windows: () => mirror.windows(),
      settings: () => mirror.settings(),
      elements: (_, id) => mirror.elements(requireValue(readId(id))),
      dock: (_, id, rect) => mirror.dock(requireValue(readId(id)), requireValue(readSlot(rect))),
      // Unlike in `dock`, the rectangle may be missing: an unreadable or too small one becomes
      // undefined and does not stop the input.
      input: (_, id, input, rect) =>
        mirror.input(requireValue(readId(id)), requireValue(readInput(input)), readSlot(rect)),
    },
  )
}
