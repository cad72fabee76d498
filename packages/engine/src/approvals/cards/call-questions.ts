import { fields, plainName } from '@pelmoria/contract'
import { cut, oneLine } from '../../core'
import { TERMINAL_TYPE, typedText } from '../check/terminal-typing'
import { textField } from '../check/tool-input'
import { toolSummary } from './tool-summary'
import { typedKeys } from './typed-keys'

const BROWSER_ACTIONS = new Map([
  ['browser_navigate', '열기'],
  ['browser_click', '누르기'],
  ['browser_type', '입력하기'],
  ['browser_key', '키 누르기'],
])

/** The card of a browser action on the site with that origin. */
export const browserAsk = (tool: string, origin: string | null): string => {
  const action = BROWSER_ACTIONS.get(tool.split('__').at(-1) ?? '') ?? tool
  return `${origin || '이 페이지'}에서 ${action}할까요?`
}

/** The card of a terminal call: how often Enter is pressed, and every key that is typed. */
export const terminalAsk = (tool: string, input: unknown): string => {
  if (tool !== TERMINAL_TYPE) return toolSummary(tool, input)
  const keys = typedKeys(input)
  const returns = typedText(input).split('\n').length - (fields(input).enter === true ? 0 : 1)
  const times = returns > 1 ? ` (${returns}번)` : ''
  return `터미널에 입력하${returns === 0 ? '기' : `고 Enter 누르기${times}`}\n${keys || '(빈 입력)'}`
}

/** A stored automation, which runs at set times or whenever something has ended. */
export interface SavedAutomation {
  title: string
  schedule?: string | null
  after?: string | null
}

interface Automations {
  saved(id: string): SavedAutomation | null
  /** A schedule in words, or as it is written. */
  describeSchedule(schedule: string): string
}

const afterEvent = (event: string) => `'${cut(oneLine(event), 64)}' 일이 끝날 때마다`

/** The card of a change to the automations: what becomes of which one, when it will run and what it will do. */
export const automationAsk = (
  tool: string,
  input: unknown,
  head: string,
  { saved, describeSchedule }: Automations,
): string => {
  const saves = tool.endsWith('__automation_save')
  const id = textField(input, 'id').trim()
  const lines = [head]

  if (id) {
    const old = saved(id)
    const trigger = old?.after ? afterEvent(old.after) : describeSchedule(old?.schedule ?? '')
    const which = old ? `${plainName(old.title)} · ${trigger}` : `없음 (${cut(id, 80)})`
    lines.push(`${saves ? '바꿀' : '지울'} 자동화: ${which}`)
  }
  if (saves) {
    const schedule = oneLine(textField(input, 'schedule')).trim()
    const after = textField(input, 'after')
    const words = describeSchedule(schedule)
    const when =
      after && !schedule ? afterEvent(after) : words === schedule ? words : `${words} (${schedule})`
    lines.push(`언제: ${when}`, `할 일:\n${textField(input, 'prompt').trim()}`)
  }
  return lines.filter(Boolean).join('\n')
}
