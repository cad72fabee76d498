import { plainName } from '@pelmoria/contract'
import { type OwnCall, type ServerTools, textField as text } from '../../approvals'
import { cut, oneLine } from '../../core'
import { describeSchedule } from '../cron'

/** A stored automation. It runs on a schedule or after an event. */
interface SavedAutomation {
  title: string
  schedule?: string | null
  after?: string | null
}

const CHANGES = { unasked: 'never', changes: 'automations' } satisfies OwnCall

const afterEvent = (event: string) => `'${cut(oneLine(event), 64)}' 일이 끝날 때마다`

/** The lines of the card that say when the automation runs and what it does. */
const plan = (input: unknown): string[] => {
  const schedule = oneLine(text(input, 'schedule')).trim()
  const after = text(input, 'after')
  const words = describeSchedule(schedule)
  const when = after && !schedule ? afterEvent(after) : words === schedule ? words : `${words} (${schedule})`
  return [`언제: ${when}`, `할 일:\n${text(input, 'prompt').trim()}`]
}

/** What an agent may do with automations. `saved` returns the automation with an id. */
export const automationTools = (saved: (id: string) => SavedAutomation | null): ServerTools => {
  /** Names the automation that the call changes. */
  const target = (input: unknown, what: string): string => {
    const id = text(input, 'id').trim()
    if (!id) return ''
    const old = saved(id)
    const trigger = old?.after ? afterEvent(old.after) : describeSchedule(old?.schedule ?? '')
    return `${what} 자동화: ${old ? `${plainName(old.title)} · ${trigger}` : `없음 (${cut(id, 80)})`}`
  }
  return {
    automation_list: { line: '자동화 목록 보기', unasked: 'always' },
    automation_save: {
      line: (input) =>
        `자동화 ${text(input, 'id').trim() ? '고치기' : '만들기'} · ${cut(plainName(text(input, 'title')), 60)}`,
      more: (input) => [target(input, '바꿀'), ...plan(input)],
      ...CHANGES,
    },
    automation_remove: {
      line: (input) => `자동화 지우기 · ${cut(text(input, 'id'), 80)}`,
      more: (input) => [target(input, '지울')],
      ...CHANGES,
    },
  }
}
