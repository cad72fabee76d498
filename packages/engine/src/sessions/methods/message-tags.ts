import type { MethodParams } from '@pelmoria/contract'
import { cut } from '../../core'

const PROJECTS_MAX = 20
const COMPUTERS_MAX = 5
const COMPUTER_ID = /^[A-Za-z0-9_./-]{1,80}$/
const SUBAGENT_ID = /^[A-Za-z0-9_-]{1,80}$/
const TITLE_MAX = 80

type Message = MethodParams<'session.send'>

/** The ids of the projects and computers that the person tagged, for coordinators. */
export const messageTags = ({ projects, computers }: Message): string[] => [
  ...distinctTexts(projects).slice(0, PROJECTS_MAX),
  ...distinctTexts(computers)
    .filter((id) => COMPUTER_ID.test(id))
    .slice(0, COMPUTERS_MAX)
    .map((id) => `computer:${id}`),
]

const distinctTexts = (list: unknown): string[] =>
  Array.isArray(list) ? [...new Set(list.filter((item) => typeof item === 'string'))] : []

/** For a message written on a sub-agent's screen: asks the agent to pass it on. Empty for other messages. */
export const subagentNote = ({ subagent }: Message): string => {
  const { id, title } = subagent ?? {}
  if (typeof id !== 'string' || !SUBAGENT_ID.test(id)) return ''
  const name = cut(String(title ?? '').replace(/["\r\n]/g, ' '), TITLE_MAX)
  return `[사용자가 하위 에이전트 "${name}"(agent id: ${id}) 화면에서 보낸 메시지예요. 그 에이전트에게 SendMessage로 그대로 전해 이어서 하게 하고, 전할 수 없으면(이미 끝났거나 도구가 없으면) 직접 처리해 주세요. 어떻게 했는지 한 줄로 알려 주세요.]\n\n`
}
