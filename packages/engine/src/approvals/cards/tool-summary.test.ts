import { expect, test } from 'vitest'
import { ownTools } from '../../../testing/own-tools'
import { commandReads, dangerousKeys } from '../check/desktop-commands'
import { desktopAsk } from './desktop-ask'
import { toolSummary } from './tool-summary'

test.each<[tool: string, input: unknown, line: string]>([
  ['Write', { file_path: 'C:\\a\\b.txt' }, '파일 쓰기 · b.txt'],
  ['NotebookEdit', { notebook_path: '/a/b.ipynb' }, '파일 고치기 · b.ipynb'],
  ['Edit', { file_path: '/a/b.txt', deleted: true }, '파일 지우기 · b.txt'],
  ['Edit', {}, 'Edit'],
  ['Bash', { command: 'ls\nrm x' }, '명령 실행 · ls'],
  ['PowerShell', { command: 'ri x' }, '명령 실행 · ri x'],
  ['AskUserQuestion', { questions: [{ question: '어디로?' }] }, '어디로?'],
  ['AskUserQuestion', null, '질문이 있어요'],
  ['mcp__pelmoria-automations__automation_save', { id: ' ', title: ' a\n b ' }, '자동화 만들기 · a b'],
  ['mcp__pelmoria-dispatch__dispatch_order', { action: 'disk.free; rm' }, '원격 점검 보내기'],
  [
    'mcp__pelmoria-tax__tax_propose_income',
    { lines: [{ gross: 1000000 }, { gross: 500 }] },
    '세금 장부에 수입 제안 · 2줄 · 합계 1,000,500원',
  ],
  ['mcp__pelmoria-tax__tax_propose_income', { lines: [{ gross: '1' }] }, '세금 장부에 수입 제안'],
  [
    'mcp__pelmoria-rooms__room_post',
    { room: '디자인', body: 'a\n\nb', files: ['x'] },
    '팀 방에 올리기 · 디자인 · 파일 1개 · a b',
  ],
  ['mcp__pelmoria-terminal__terminal_type', { text: 'ls\n', enter: true }, '터미널에 입력 · ls⏎ ⏎'],
  ['mcp__pelmoria-browser__browser_navigate', { url: 'https://a.b' }, '브라우저에서 열기 · https://a.b'],
  [
    'mcp__pelmoria-coordinator__computer_start',
    { computer: '집 PC', title: '사진 정리' },
    '다른 컴퓨터로 보내기 · 집 PC · 사진 정리',
  ],
  ['mcp__pelmoria-desktop__desktop_list_apps', {}, '데스크톱 보기 · list apps'],
  [
    'mcp__claude_ai_Gmail__send_email',
    { subject: '안녕\n더', account: 'a@b.c' },
    'Gmail · 메일 보내기 · a@b.c · "안녕"',
  ],
  ['mcp__linear__createIssue', {}, 'Linear · 이슈 만들기'],
  ['mcp__notes__sync', {}, 'Notes · sync'],
  ['Agent', { description: '빵 조사', prompt: 'x' }, '하위 작업 맡기기 · 빵 조사'],
  ['Workflow', { script: 'x' }, '워크플로 실행'],
  ['Workflow', { name: 'deep-research' }, '워크플로 실행 · deep-research'],
  ['ExitWorktree', { action: 'keep' }, '따로 만든 작업 폴더에서 나오기'],
  ['Skill', {}, 'Skill'],
  ['Skill', { skill: 'deploy' }, '스킬 사용 · deploy'],
  ['AcpTool', { kind: 'other', title: 'Requesting plan approval' }, 'Requesting plan approval'],
])('%s with %o reads "%s"', (tool, input, line) => {
  expect(toolSummary(ownTools)(tool, input)).toBe(line)
})

test('a desktop card shows where it acts, each warning once, and every value', () => {
  const target = { key: 'a', label: '메모', note: '조심' }
  const launch = { args: ['-a', 'b'], cwd: '/x', force: true }
  expect(desktopAsk('mcp__pelmoria-desktop__desktop_launch', launch, [target, target])).toBe(
    '메모에서 열기할까요?\n조심\n인자: -a b\n폴더: /x\n강제로',
  )
  const step = { command: 'mouse-click', args: { xy: '1,2' } }
  const batch = { commands_json: JSON.stringify(Array(25).fill(step)) }
  const lines = desktopAsk('mcp__pelmoria-desktop__desktop_batch', batch, []).split('\n')
  expect(lines.slice(0, 2)).toEqual(['데스크톱에서 여러 동작 하기할까요? (25개)', '1. 클릭하기 · 좌표: 1,2'])
  expect(lines.at(-1)).toBe('…외 5개')
})

test('a desktop call only reads when nothing in it saves or acts', () => {
  const batch = (...commands: string[]) => ({
    commands_json: JSON.stringify(commands.map((command) => ({ command }))),
  })
  expect(commandReads('screenshot', {})).toBe(true)
  expect(commandReads('screenshot', { output_path: 'a.png' })).toBe(false)
  expect(commandReads('batch', batch('snapshot', 'list-apps'))).toBe(true)
  expect(commandReads('batch', batch('snapshot', 'click'))).toBe(false)
  expect(commandReads('batch', { commands_json: '[]' })).toBe(false)
})

test.each(['Cmd + Q', 'alt+F4', 'Enter', 'shift+delete'])('%s is a dangerous key', (combo) => {
  expect(dangerousKeys(combo)).toBe(true)
})

test.each(['shift+a', 'cmd+c', 'delete'])('%s is a harmless key', (combo) => {
  expect(dangerousKeys(combo)).toBe(false)
})
