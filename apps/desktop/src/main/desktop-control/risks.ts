// Keys, element names and applications that need extra care.
import { type DesktopTarget, keyCombo } from '@pelmoria/engine'

const PASTE_NAME = /붙여\s?넣기|(?<![a-z])paste(?![a-z])/i

const DANGEROUS_NAMES = [
  /보내기|전송|삭제|결제|구매|주문|송금|이체|설치|휴지통|버리기|저장 안 함|저장하지 않음|로그아웃|구독 취소|탈퇴|차단/,
  /delete|remove|purchase|buy|place order|transfer|install|trash|discard|sign out|unsubscribe|cancel subscription|block/i,
  /\bsend\b|^pay|log ?out|don.t save/i,
]
const INVISIBLE = /[\u200b-\u200f\u202a-\u202e\u2060\ufeff]/g

const TERMINAL_KEYS = new Set(
  [
    // macOS
    'com.apple.terminal com.googlecode.iterm2 dev.warp.warp dev.warp.warp-stable net.kovidgoyal.kitty',
    'com.github.wez.wezterm org.alacritty io.alacritty com.mitchellh.ghostty co.zeit.hyper',
    // Windows
    'windowsterminal cmd powershell pwsh wt conhost mintty',
    // Clients for remote computers, on any system
    'xshell putty mobaxterm securecrt com.vandyke.securecrt termius com.termius.mac com.termius-dmg.mac',
    'tabby org.tabby',
    // Linux, where an application is identified by its id or its program's name
    'org.gnome.terminal gnome-terminal gnome-terminal-server org.gnome.console kgx org.gnome.ptyxis ptyxis',
    'org.kde.konsole konsole org.kde.yakuake yakuake xfce4-terminal mate-terminal lxterminal qterminal',
    'io.elementary.terminal deepin-terminal cosmic-term com.gexperts.tilix tilix terminator guake xterm uxterm',
    'urxvt rxvt st foot footclient alacritty kitty org.wezfurlong.wezterm wezterm wezterm-gui ghostty hyper',
  ].flatMap((ids) => ids.split(' ').map((id) => `app:${id}`)),
)

export const typesChars = (combo: string): boolean => {
  const { key, modifiers } = keyCombo(combo)
  return modifiers.every((name) => name === 'shift') && ([...key].length === 1 || key === 'space')
}

export const pastes = (combo: string): boolean => {
  const { key, has } = keyCombo(combo)
  // Insert alone counts too, since an earlier call may be holding Shift down.
  return (key === 'v' && has('cmd', 'command', 'meta', 'ctrl', 'control')) || key === 'insert'
}

export const typesText = (combo: string): boolean => typesChars(combo) || pastes(combo)

export const isPasteName = (name = ''): boolean => PASTE_NAME.test(name)

/** Whether an element with this name does something that is hard to undo. */
export const dangerousName = (name = ''): boolean => {
  const plain = name.replace(INVISIBLE, '').replaceAll('\u00a0', ' ').trim()
  return DANGEROUS_NAMES.some((names) => names.test(plain))
}

export const isTerminalApp = ({ key }: DesktopTarget): boolean => TERMINAL_KEYS.has(key.toLowerCase())
