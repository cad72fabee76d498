import type { Session } from '../devtools'

/** The browser's key codes, which decide what a key does. */
const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Shift: 16,
  Control: 17,
  Alt: 18,
  Escape: 27,
  Space: 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Insert: 45,
  Delete: 46,
  ...Object.fromEntries(Array.from({ length: 12 }, (_, at) => [`F${at + 1}`, 112 + at])),
}

const OTHER_NAMES = new Map([
  ['return', 'enter'],
  ['esc', 'escape'],
  [' ', 'space'],
  ...['left', 'up', 'right', 'down'].map((way) => [way, `arrow${way}`] as const),
])

interface Key {
  key: string
  code?: string
  windowsVirtualKeyCode?: number
}

/** Throws if the name is neither a key's name nor a single character. */
export function keyNamed(name: string): Key {
  const wanted = OTHER_NAMES.get(name.toLowerCase()) ?? name.toLowerCase()
  const code = Object.keys(KEY_CODES).find((known) => known.toLowerCase() === wanted)
  if (code) return { key: code === 'Space' ? ' ' : code, code, windowsVirtualKeyCode: KEY_CODES[code] }
  if ([...name].length !== 1) throw new Error(`unknown key: ${name}`)
  if (!/^[a-z0-9]$/i.test(name)) return { key: name }
  const upper = name.toUpperCase()
  return {
    key: name,
    code: `${/\d/.test(name) ? 'Digit' : 'Key'}${upper}`,
    windowsVirtualKeyCode: upper.charCodeAt(0),
  }
}

export async function pressKey(session: Session, key: Key): Promise<void> {
  // Enter submits forms and presses buttons only if it has its character.
  const down =
    key.key === 'Enter' ? ({ type: 'keyDown', text: '\r' } as const) : ({ type: 'rawKeyDown' } as const)
  await Promise.all([
    session.send('Input.dispatchKeyEvent', { ...key, ...down }),
    session.send('Input.dispatchKeyEvent', { ...key, type: 'keyUp' }),
  ])
}
