import type { SystemWindow, WindowSystem } from './window-system'

/** The window class of every top-level window of a Chromium-family browser. */
const BROWSER_CLASS = 'Chrome_WidgetWin_1'

const [SW_HIDE, SW_SHOW, SW_SHOWNA] = [0, 5, 8]
const [GW_OWNER, GWL_EXSTYLE] = [4, -20]
const [WS_EX_TOOLWINDOW, WS_EX_APPWINDOW] = [0x80, 0x40000]
const HWND_TOPMOST = -1
/** Flags of `SetWindowPos`: keep size, position and focus, and do not wait for the browser. */
const ORDER_ONLY = 0x1 | 0x2 | 0x10 | 0x4000
const PER_MONITOR_AWARE = -3

/**
 * Signatures of the functions of user32.dll. Window handles are declared as numbers, since they are only passed back to
 * Windows.
 */
const USER32 = {
  next: 'intptr_t __stdcall FindWindowExW(intptr_t parent, intptr_t after, str16 kind, str16 title)',
  related: 'intptr_t __stdcall GetWindow(intptr_t window, uint32_t relation)',
  isVisible: 'int __stdcall IsWindowVisible(intptr_t window)',
  readProcess: 'uint32_t __stdcall GetWindowThreadProcessId(intptr_t window, void *process)',
  readTitle: 'int __stdcall InternalGetWindowText(intptr_t window, void *text, int most)',
  show: 'int __stdcall ShowWindowAsync(intptr_t window, int how)',
  activate: 'int __stdcall SetForegroundWindow(intptr_t window)',
  style: 'int32_t __stdcall GetWindowLongW(intptr_t window, int index)',
  setStyle: 'int32_t __stdcall SetWindowLongW(intptr_t window, int index, int32_t style)',
  order:
    'int __stdcall SetWindowPos(intptr_t window, intptr_t after, int x, int y, int w, int h, uint32_t flags)',
  setAwareness: 'intptr_t __stdcall SetThreadDpiAwarenessContext(intptr_t awareness)',
  readPointer: 'int __stdcall GetCursorPos(void *point)',
}

type User32 = Record<keyof typeof USER32, (...args: unknown[]) => number>

/** Controls windows on Windows. Follows the documentation, and was never tried there. */
export class Win32Windows implements WindowSystem {
  private loaded: Promise<User32> | undefined

  async list(): Promise<SystemWindow[]> {
    const user = await this.user32()
    const windows: SystemWindow[] = []
    const [process, text] = [Buffer.alloc(4), Buffer.alloc(1024)]
    for (let id = user.next(0, 0, BROWSER_CLASS, null); id; id = user.next(0, id, BROWSER_CLASS, null)) {
      if (!user.isVisible(id) || user.related(id, GW_OWNER)) continue // menus and bubbles have an owner
      user.readProcess(id, process)
      const length = user.readTitle(id, text, text.length / 2)
      windows.push({ id, process: process.readUInt32LE(), title: text.toString('utf16le', 0, length * 2) })
    }
    return windows
  }

  async hide(id: number): Promise<void> {
    const user = await this.user32()
    user.show(id, SW_HIDE)
  }

  async show(id: number): Promise<void> {
    const user = await this.user32()
    user.show(id, SW_SHOW)
    user.activate(id)
  }

  async showInactive(id: number, floating: boolean): Promise<void> {
    const user = await this.user32()
    if (floating) {
      // A tool window is not in the task bar, and is on every virtual desktop.
      user.setStyle(id, GWL_EXSTYLE, (user.style(id, GWL_EXSTYLE) | WS_EX_TOOLWINDOW) & ~WS_EX_APPWINDOW)
      user.order(id, HWND_TOPMOST, 0, 0, 0, 0, ORDER_ONLY)
    }
    user.show(id, SW_SHOWNA)
  }

  async pointer(): Promise<{ x: number; y: number }> {
    const user = await this.user32()
    const point = Buffer.alloc(8)
    // Without this, Windows would scale the pointer's position.
    const before = user.setAwareness(PER_MONITOR_AWARE)
    const known = user.readPointer(point)
    user.setAwareness(before)
    if (!known) throw new Error('the pointer is unknown')
    return { x: point.readInt32LE(0), y: point.readInt32LE(4) }
  }

  private user32(): Promise<User32> {
    this.loaded ??= import('koffi').then(({ default: koffi }) => {
      const library = koffi.load('user32.dll')
      const calls = Object.entries(USER32).map(([name, declaration]) => [name, library.func(declaration)])
      return Object.fromEntries(calls)
    })
    return this.loaded
  }
}
