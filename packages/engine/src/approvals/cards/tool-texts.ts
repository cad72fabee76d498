import { fields, plainFileName } from '@pelmoria/contract'
import { cut } from '../../core'
import { firstLine, textField as text, writtenPath } from '../check/tool-input'
import { withDetail } from './tool-target'

/** The line of one tool; null when the input lacks the fields for it. */
type Line = (input: unknown) => string | null

const leaf = (path: string) => plainFileName(path.split(/[\\/]/).at(-1) ?? '')

const edited: Line = (input) => {
  const path = writtenPath(input)
  // Codex has no tool of its own for deleting a file, so a deletion appears as an edit.
  const what = fields(input).deleted === true ? '파일 지우기' : '파일 고치기'
  return path ? `${what} · ${leaf(path)}` : null
}

const searched: Line = (input) => `찾기 · ${text(input, 'pattern')}`

const ran: Line = (input) => `명령 실행 · ${cut(firstLine(text(input, 'command')), 80)}`

const delegated: Line = (input) =>
  text(input, 'description') ? `하위 작업 맡기기 · ${cut(text(input, 'description'), 80)}` : null

/** The built-in tools of the agent programs. */
export const BUILT_IN: Record<string, Line> = {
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
    withDetail('워크플로 실행', cut(text(input, 'name') || leaf(text(input, 'scriptPath')), 80)),
  Skill: (input) => (text(input, 'skill') ? `스킬 사용 · ${cut(text(input, 'skill'), 80)}` : null),
  // For Gemini's other tools, which come with a title.
  AcpTool: (input) => cut(firstLine(text(input, 'title')), 200) || null,
}
