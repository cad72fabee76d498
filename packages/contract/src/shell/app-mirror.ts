import type { Channels } from './channels'

/** A window of another application that the side panel can show. */
export interface MirrorWindow {
  /** "w-" and digits, as the desktop control program names the window. */
  id: string
  /** The `deviceId` to capture this window. */
  source: string
  app: string
  title: string
}

export interface MirrorStatus {
  supported: boolean
  /** The system's permission to record the screen. */
  screen: 'granted' | 'denied' | 'unknown'
  /** The desktop control program is installed. */
  input: boolean
}

export interface MirrorRect {
  x: number
  y: number
  width: number
  height: number
}

export interface MirrorElement {
  role: string
  name: string
  bounds: MirrorRect
  /** Roles and names from the outermost to the innermost element, joined by " > ". */
  path: string
}

/** All bounds are in the control program's screen coordinates. */
export interface MirrorElements {
  window: MirrorRect
  elements: MirrorElement[]
}

export type MirrorGesture = { kind: 'click'; button: 'left' | 'right' } | { kind: 'wheel'; dy: number }

/** `x` and `y` are fractions of the window's width and height. */
export type MirrorInput = MirrorGesture & { x: number; y: number }

/** The smallest width and height of a rectangle to dock at. */
export const MIRROR_MIN_SIDE = 40

/** A `rect` is in CSS pixels of the main window's page. */
export interface ShellAppMirror {
  status(): Promise<MirrorStatus>
  windows(): Promise<MirrorWindow[]>
  /** Opens the system settings for the screen-recording permission. */
  settings(): Promise<void>
  elements(id: string): Promise<MirrorElements>
  /** Moves the real window over the rectangle. */
  dock(id: string, rect: MirrorRect): Promise<void>
  /** Brings the real window to the front and clicks or scrolls there. With a rectangle, it docks the window first. */
  input(id: string, input: MirrorInput, rect?: MirrorRect): Promise<void>
}

export const APP_MIRROR_CHANNELS: Channels<ShellAppMirror> = {
  status: ['request', 'appMirror:status'],
  windows: ['request', 'appMirror:windows'],
  settings: ['request', 'appMirror:settings'],
  elements: ['request', 'appMirror:elements'],
  dock: ['request', 'appMirror:dock'],
  input: ['request', 'appMirror:input'],
}
