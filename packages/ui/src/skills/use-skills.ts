import { type EngineClient, type Skill, texts } from '@pelmoria/contract'
import { olderPc } from '../client/older-pc'
import { useAnswer } from '../client/use-answer'

interface SkillsState {
  status: 'loading' | 'ok' | 'failed' | 'old'
  /** The person's skills folder. */
  dir?: string
  skills: readonly Skill[]
  bundled: readonly Skill[]
  /** The slash commands that the conversation's agent already knows. */
  commands: readonly string[]
  reload(): void
}

/** The skills of the PC. If a reload fails, the last lists stay. */
export const useSkills = (client: EngineClient, sessionKey?: string | null): SkillsState => {
  const { answer, problem, reload } = useAnswer(client, 'skills.list', sessionKey ? { sessionKey } : {})
  const unanswered = problem === undefined ? 'loading' : 'failed'
  return {
    status: olderPc({ message: problem }) ? 'old' : answer ? 'ok' : unanswered,
    dir: answer?.dir,
    skills: answer?.skills ?? [],
    bundled: answer?.bundled ?? [],
    commands: texts(answer?.commands).map((name) => name.toLowerCase()),
    reload,
  }
}
