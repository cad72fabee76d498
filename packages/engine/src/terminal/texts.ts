/**
 * Keeps the terminal's wording apart from its logic: Korean lines in TERMINAL_COPY, and English
 * for the agent in the other constants, which tools.ts passes on as instructions, descriptions and
 * results. Entries that depend on a value are functions, so the caller supplies the number,
 * message or reason. `as const` makes the properties read-only and keeps their literal types.
 */
export const TERMINAL_COPY = {
  // In a terminal a bare \n moves down without going back to the first column, so the text is
  // wrapped in \r\n pairs.
  startFailed: (message: string) => `\r\n터미널을 열지 못했어요 · ${message}\r\n`,
  unavailable: '이 앱에서는 터미널을 열 수 없어요',
  noFolder: '이 대화의 폴더가 없어요',
  // Compares with undefined and not for truthiness, so that exit code 0 still shows as " · 코드 0";
  // only an absent code drops that part.
  ended: (code?: number) =>
    `\r\n[셸이 끝났어요${code === undefined ? '' : ` · 코드 ${code}`}] 다시 열면 새로 시작해요\r\n`,
  closed: '이 터미널은 이미 닫혔어요',
  heldByLine: '쓰다 만 줄이 있어요 — 그 뒤에 이어져요',
  heldByProgram: (name: string) => `${name} 실행 중 — 거기에 입력돼요`,
  held: '다른 프로그램이나 쓰다 만 줄에 입력될 수 있어요',
  notText: '터미널에는 글만 입력할 수 있어요',
} as const

export const TERMINAL_INSTRUCTIONS =
  'The terminal in the right rail of the pelmoria app: your user’s own interactive shell for this conversation, which they see and type into too. In your user’s own turn it runs without asking (they see each read and each thing typed); otherwise it asks first. Prefer your own Bash tool for commands you run yourself; use these to look at or work in the shell your user is using.'

export const READ_COPY = {
  description:
    'What the conversation’s terminal shows: its newest output lines as plain text (colours and cursor codes removed).',
  lines: (usual: number) => `How many of the newest lines (default ${usual})`,
  none: 'No terminal is open in this conversation. terminal_type opens one in the conversation folder.',
  empty: '(the terminal is empty)',
  ended: '[the shell has ended: terminal_type starts a new one]',
  cut: '…(cut)',
} as const

export const TYPE_COPY = {
  description:
    'Type text into the conversation’s terminal, as if your user typed it; enter presses Return after it. Opens a terminal in the conversation folder when none is open. Read the result with terminal_read.',
  text: 'What to type. A newline inside it is a Return.',
  enter: 'Press Return after the text',
  typed: 'Typed.',
  entered: 'Typed, then pressed Return. Use terminal_read to see the output.',
  failed: (why: string) => `The terminal could not start: ${why}`,
} as const
