import type { Approval } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { PermissionCard } from './permission-card'

/** The texts of the rendered card, in their order. */
const cardTexts = (approval: Partial<Approval>, atPc = true) => {
  const whole: Approval = {
    id: 'card',
    sessionKey: 'a',
    tool: 'Bash',
    summary: '할 일',
    input: {},
    status: 'pending',
    ...approval,
  }
  const html = renderToStaticMarkup(<PermissionCard approval={whole} atPc={atPc} onDecide={() => {}} />)
  return html.split(/<[^>]*>/).filter(Boolean)
}

const FILL = 'mcp__pelmoria-browser__browser_fill_secret'
const RULE =
  '&#x27;npm test&#x27;(으)로 시작하는 명령은 이 PC에서 다시 묻지 않아요 · 설정에서 되돌릴 수 있어요'
const grant = { tool: FILL, rememberPcOnly: true, grantOffer: '이 사이트에서는 묻지 않기' } as const

test.each<[what: string, approval: Partial<Approval>, atPc: boolean, words: string[]]>([
  [
    'a command with a rule',
    { rule: 'npm test', input: { command: 'npm test' } },
    true,
    ['할 일 — 할까요?', '명령', 'npm test', '올리기', '항상 허용', '고쳐서 올리기', '거절', RULE],
  ],
  [
    'a command on Windows',
    { noEdit: true, tool: 'PowerShell', input: { command: 'ri x' } },
    true,
    ['할 일 — 할까요?', '명령', 'ri x', '올리기', '거절'],
  ],
  [
    'a secret to fill in, at the PC',
    grant,
    true,
    ['브라우저', '할 일 — 할까요?', '자세히 보기', '채우기', '이 사이트에서는 묻지 않기', '거절'],
  ],
  [
    'the same away from the PC',
    grant,
    false,
    ['브라우저', '할 일 — 할까요?', '자세히 보기', '채우기', '거절', '항상 허용은 PC에서 켜요'],
  ],
  [
    'a mail, with its words',
    { noEdit: true, tool: 'mcp__google__send_mail', input: { to: 'a@b.c', body: '안녕하세요' } },
    true,
    ['Google', '보내요', '할 일 — 할까요?', '메일 내용', '안녕하세요', '자세히 보기', '올리기', '거절'],
  ],
  [
    'a call that cannot be changed',
    { noEdit: true, tool: 'Write', input: { file_path: 'a.md' } },
    true,
    ['할 일 — 할까요?', '파일', 'a.md', '올리기', '거절'],
  ],
  [
    'what the settings of a folder do',
    { noEdit: true, tool: 'folder-settings', summary: '해도 될까요?\n플러그인: a', input: { folder: '/a' } },
    true,
    ['해도 될까요?', '실행할 내용', '플러그인: a', '자세히 보기', '허용', '거절'],
  ],
  [
    'a call for which the agent no longer waits',
    { late: true, noEdit: true, input: { command: 'rm -rf old' } },
    true,
    [
      '할 일 — 할까요?',
      '명령',
      'rm -rf old',
      '올리기',
      '거절',
      'AI는 답을 기다리지 않고 다른 일로 넘어갔어요 · 허용하면 이 일만 그때 한 번 해요',
    ],
  ],
  [
    'an outside service, asked as a question with more to say',
    { tool: 'mcp__claude_ai_Notion__search_pages', summary: '찾을까요？\n\n휴가\n' },
    true,
    [
      'Notion',
      '읽기만',
      '찾을까요？',
      '실행할 내용',
      '휴가',
      '자세히 보기',
      '올리기',
      '고쳐서 올리기',
      '거절',
    ],
  ],
  [
    'a message to the team',
    { tool: 'mcp__pelmoria-network__send_message', input: { to: '지우', message: '안녕' } },
    true,
    ['팀 메시지', '할 일 — 할까요?', '받는 사람 · 지우', '안녕', '올리기', '고쳐서 올리기', '거절'],
  ],
])('%s', (_, approval, atPc, words) => {
  expect(cardTexts(approval, atPc)).toEqual(words)
})
