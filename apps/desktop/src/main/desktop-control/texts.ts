import type { LeaseRefusal } from '@pelmoria/engine'

export const INSTRUCTIONS =
  'The person\'s desktop apps on this PC, through the OS accessibility tree (agent-desktop). Observe with desktop_snapshot (or desktop_find), act on the refs it returns, then observe again to check. Refs belong to the snapshot that made them: take snapshots through these tools. Pass app or window_id rather than relying on the focused window. Reading runs without asking; acting on an app asks your user the first time in this conversation. pelmoria itself (the app this conversation runs in) cannot be read or operated. Read desktop_skills_get with name "desktop" for the full loop.'

export const LEASE_REFUSALS: Record<LeaseRefusal, string> = {
  'no-turn': 'Desktop actions run only during a turn of this conversation.',
  busy: 'Another conversation is operating the desktop right now: one at a time. Try again after it finishes (or ask your user).',
  'one-at-a-time':
    'Another action of this conversation is still running on the desktop: send them one after another.',
}

export const REFUSALS = {
  notDesktopTool: (tool: string) => `Not a desktop tool: ${tool}`,
  self: 'That is pelmoria itself (the app this conversation runs in): its windows cannot be read or operated with these tools.',
  unknownRef: (ref: string) =>
    `Unknown ref ${ref}: take a desktop_snapshot (or desktop_find) through these tools first, then use its refs.`,
  badRef: (ref: string) => `Not a ref: ${ref} (refs look like @<snapshot_id>:e8).`,
  noTarget: (command: string) =>
    `desktop_${command} with no app, window_id or ref would go to the focused window, which is pelmoria itself: pass app or window_id.`,
  noWindow: (id: string) => `No window ${id}: list them with desktop_list_windows.`,
  badBatch:
    'commands_json must be a JSON array of {"command": "<agent-desktop command>", "args": {...}} (no nested batch).',
  badPoint: (text: string) => `Not a point: ${text} (write x,y).`,
  noTitle: (title: string) => `No window titled like "${title}": list them with desktop_list_windows.`,
  secretClipboard:
    'Your user just copied a secret from the vault, so the clipboard is not read for 30 seconds.',
  secure:
    'That is a password field: pelmoria never types or sets a value there (the person enters it themselves).',
  focusUnknown:
    'Could not read which field has the focus in every window of that app, so nothing is pasted there.',
  useType:
    'Characters are not typed as keystrokes: put text in with desktop_type on a ref from a snapshot (password fields excepted).',
  batchTyping:
    'In desktop_batch, typing keys (a character, space, a paste) and Paste menu items are not allowed: send them as their own calls.',
  secureFocused:
    'A password field has the focus there: pelmoria does not type or paste into it (the person enters it themselves).',
  batchScreen: 'desktop_batch cannot take a whole-display screenshot (screen): take it as its own call.',
  batchUnnamed: (command: string) =>
    `In desktop_batch every ${command.replaceAll('_', '-')} step must name app or window_id (an earlier step can move the focus).`,
  strayField: (command: string, field: string) =>
    `desktop_${command} has no field ${field}: leave it out of the step.`,
  notApproved: (app: string) =>
    `This call would now go to ${app}, which is not what your user approved: pass app or window_id and send it again.`,
}

export const listingFailed = (tool: string, answer: string) => `${tool} failed: ${answer}`

/** Shown on the approval card. */
export const NOTES = {
  force: '강제 종료 — 저장하지 않고 끄므로 매번 물어요',
  danger: (name = '알 수 없는 요소') =>
    `'${[...name].slice(0, 40).join('')}' — 되돌리기 어려운 동작이라 매번 물어요`,
  key: (combo: string) => `${combo} — 보내기·지우기·끄기 키라 매번 물어요`,
  terminal: '터미널 앱 — 입력이 곧 명령 실행이라 매번 물어요',
}

export const SYSTEM_LABELS = {
  screen: '화면',
  clipboard: '클립보드',
  notifications: '알림 센터',
  surface: '시스템 화면',
  'agent-desktop': 'agent-desktop 설정',
  files: '이 PC의 파일',
}
