import { fields, plainFileName, plainName } from '@pelmoria/contract'
import { clip, cut, oneLine } from '../../core'
import { firstLine, textField as text, writtenPath } from '../check/tool-input'
import { toolTarget } from './tool-target'
import { typedKeys } from './typed-keys'

/** The line of one tool; null when the input has not what it takes. */
type Line = (input: unknown) => string | null

const leaf = (path: string) => plainFileName(path.split(/[\\/]/).at(-1) ?? '')

const edited: Line = (input) => {
  const path = writtenPath(input)
  // GPT deletes files by the tool that changes them.
  const what = fields(input).deleted === true ? '파일 지우기' : '파일 고치기'
  return path ? `${what} · ${leaf(path)}` : null
}

const searched: Line = (input) => `찾기 · ${text(input, 'pattern')}`

const ran: Line = (input) => `명령 실행 · ${cut(firstLine(text(input, 'command')), 80)}`

const delegated: Line = (input) =>
  text(input, 'description') ? `하위 작업 맡기기 · ${cut(text(input, 'description'), 80)}` : null

/** Built-in tools of the agent programs. */
const BUILT_IN: Record<string, Line> = {
  Write: (input) => `파일 쓰기 · ${leaf(writtenPath(input))}`,
  Edit: edited,
  MultiEdit: edited,
  NotebookEdit: edited,
  Read: (input) => `파일 읽기 · ${leaf(text(input, 'file_path'))}`,
  Glob: searched,
  Grep: searched,
  Bash: ran,
  PowerShell: ran,
  Monitor: (input) => (text(input, 'command') ? ran(input) : null),
  WebFetch: (input) => `웹 읽기 · ${text(input, 'url')}`,
  WebSearch: (input) => `웹 검색 · ${text(input, 'query')}`,
  AskUserQuestion: (input) => {
    const { questions } = fields(input)
    return text(Array.isArray(questions) && questions[0], 'question') || '질문이 있어요'
  },
  EnterPlanMode: () => '계획 세우기',
  ExitPlanMode: () => '계획대로 진행하기',
  ExitWorktree: (input) =>
    fields(input).discard_changes === true
      ? '따로 만든 작업 폴더 지우기 · 저장하지 않은 변경도 사라져요'
      : '따로 만든 작업 폴더에서 나오기',
  RemoteTrigger: () => '클라우드 예약 작업',
  Agent: delegated,
  Task: delegated,
  TaskOutput: () => '맡긴 일 살펴보기',
  TaskStop: () => '맡긴 일 멈추기',
  TaskCreate: (input) => (text(input, 'subject') ? `할 일 적기 · ${cut(text(input, 'subject'), 80)}` : null),
  TaskUpdate: () => '할 일 고치기',
  TaskGet: () => '할 일 보기',
  TaskList: () => '할 일 보기',
  ToolSearch: () => '쓸 도구 찾기',
  Workflow: (input) =>
    `워크플로 실행${more(cut(text(input, 'name') || leaf(text(input, 'scriptPath')), 80))}`,
  Skill: (input) => (text(input, 'skill') ? `스킬 사용 · ${cut(text(input, 'skill'), 80)}` : null),
  // Gemini gives its other tools a title of their own.
  AcpTool: (input) => cut(firstLine(text(input, 'title')), 200) || null,
}

const more = (detail: string) => (detail ? ` · ${detail}` : '')

const does =
  (what: string): Line =>
  (input) =>
    `${what}${more(toolTarget(input) ?? '')}`

const asked: Line = (input) => `나에게 묻기 · ${cut(text(input, 'question'), 60)}`

/** Tools of the in-app tool servers, by server. */
const IN_APP: Record<string, Record<string, Line>> = {
  browser: {
    browser_navigate: does('브라우저에서 열기'),
    browser_snapshot: () => '브라우저 화면 읽기',
    browser_screenshot: () => '브라우저 화면 찍기',
    browser_click: () => '브라우저에서 누르기',
    browser_type: does('브라우저에 입력하기'),
    browser_key: () => '브라우저에서 키 누르기',
    browser_resize: () => '브라우저 너비 바꾸기',
    browser_tabs: () => '브라우저 탭 보기',
    browser_tab: () => '브라우저 탭 바꾸기',
    browser_fill_secret: does('보관함의 값 채우기'),
    browser_fill_new_password: does('새 비밀번호 만들어 채우기'),
    browser_fill_vault_request: does('보관함에 넣을 값 가져오기'),
  },
  ui: { show_ui: does('대화에 화면 띄우기') },
  modes: { session_modes: () => '대화 모드 바꾸기' },
  vault: {
    secret_list: () => '비밀 보관함 목록 보기',
    secret_request: does('비밀 보관함에 넣을 값 부탁하기'),
    secret_run: () => '비밀 보관함의 값으로 명령 실행',
  },
  dispatch: {
    dispatch_agents: () => '원격 PC 목록 보기',
    dispatch_order: (input) =>
      `원격 점검 보내기${more(/^[a-z]+\.[a-z_]+$/.exec(text(input, 'action'))?.[0] ?? '')}`,
    dispatch_report: () => '원격 점검 보고 읽기',
  },
  automations: {
    automation_list: () => '자동화 목록 보기',
    automation_save: (input) =>
      `자동화 ${text(input, 'id').trim() ? '고치기' : '만들기'} · ${cut(plainName(text(input, 'title')), 60)}`,
    automation_remove: (input) => `자동화 지우기 · ${cut(text(input, 'id'), 80)}`,
  },
  tax: {
    tax_state: (input) => {
      const { year } = fields(input)
      return `세금 장부 보기${more(Number.isInteger(year) ? `${year}년` : '')}`
    },
    tax_propose_income: (input) => `세금 장부에 수입 제안${more(incomeTotal(fields(input).lines))}`,
  },
  rooms: {
    room_list: () => '팀 방 목록 보기',
    room_post: (input) => {
      const { files } = fields(input)
      const count = Array.isArray(files) && files.length > 0 ? `파일 ${files.length}개` : ''
      return `팀 방에 올리기 · ${cut(plainName(text(input, 'room')), 200)}${more(count)} · ${cut(oneLine(text(input, 'body')), 80)}`
    },
    room_file_get: (input) =>
      `팀 방 파일을 이 PC에 저장 · ${cut(plainName(text(input, 'room')), 200)} · ${plainFileName(text(input, 'name'))}`,
  },
  network: {
    send_message: (input) =>
      `팀 메시지 · ${plainName(text(input, 'to'))} · ${cut(firstLine(text(input, 'message')), 60)}`,
    list_team: () => '팀 보기',
    check_inbox: () => '받은 메시지 확인',
    ask_user: asked,
  },
  terminal: {
    terminal_read: (input) => {
      const { lines } = fields(input)
      return `터미널 화면 읽기 · 최근 ${typeof lines === 'number' ? lines : 200}줄`
    },
    terminal_type: (input) => `터미널에 입력 · ${clip(typedKeys(input).replaceAll('\n', ' '), 400)}`,
  },
  coordinator: {
    thread_start: (input) => `스레드 열기 · ${cut(oneLine(text(input, 'title')), 80)}`,
    thread_send: (input) =>
      `스레드에 보내기 · ${cut(text(input, 'thread'), 40)} · ${cut(oneLine(text(input, 'text')), 80)}`,
    thread_list: () => '스레드 목록 보기',
    thread_report: (input) => `스레드 보고 읽기 · ${cut(text(input, 'thread'), 40)}`,
    computer_start: (input) =>
      `다른 컴퓨터로 보내기 · ${cut(plainName(text(input, 'computer')), 80)} · ${cut(oneLine(text(input, 'title')), 80)}`,
    owner_ask: asked,
    pm_inbox: () => '받은 메시지 확인',
  },
  projects: {
    project_add: (input) =>
      `프로젝트 추가 · ${plainFileName(text(input, 'dir'))}${more(cut(plainName(text(input, 'name')), 40))}`,
  },
  image: {
    image_models: () => '이미지 모델 보기',
    image_graph_create: (input) => `이미지 그래프 만들기 · ${text(input, 'name')}`,
    image_graph_edit: (input) => `이미지 그래프 고치기 · ${text(input, 'name')}`,
    image_run: (input) => `이미지 실행 · ${text(input, 'name')}`,
    image_results: (input) => `이미지 결과 보기${more(text(input, 'name'))}`,
  },
}

/** Sum of the proposed lines; empty when one of them has no amount. */
const incomeTotal = (lines: unknown): string => {
  const amounts = Array.isArray(lines) ? lines.map((line) => fields(line).gross) : []
  if (amounts.length === 0 || !amounts.every(Number.isFinite)) return ''
  const total = amounts.reduce<number>((sum, amount) => sum + Number(amount), 0)
  return `${amounts.length}줄 · 합계 ${total.toLocaleString('ko-KR')}원`
}

export const TOOL_LINES: ReadonlyMap<string, Line> = new Map([
  ...Object.entries(BUILT_IN),
  ...Object.entries(IN_APP).flatMap(([server, lines]) =>
    Object.entries(lines).map(([tool, line]): [string, Line] => [`mcp__pelmoria-${server}__${tool}`, line]),
  ),
])

export const desktopLine = (reads: boolean, command: string, target: string): string =>
  `데스크톱${reads ? ' 보기' : ''} · ${command}${more(target)}`

export const downloadLine = (folder: string): string =>
  `저장할 곳: ${folder} (같은 이름이 있으면 새 이름으로)`
