import { askOnce, type OneShotProgram } from '../agents'
import { answerOf, type JobAnswer } from './job-answer'

const SMALL_MODEL = 'haiku'

/** One turn without tools, settings files or hooks. `verbatimPrompts`: "@path" in the prompt attaches no file. */
export const PROMPT_ONLY = {
  tools: [],
  settingSources: [],
  settings: { disableAllHooks: true },
  maxTurns: 1,
  verbatimPrompts: true,
}

interface SmallQuestion {
  prompt: string
  cwd: string
  accountDir: string
  limitMs: number
  /** The refusal that the agent gets when it calls a tool. */
  noTools: string
}

/** Sends the prompt to the small model, which gets no other input, and parses its answer. */
export const askSmallModel = <Found extends object>(
  { noTools, ...question }: SmallQuestion,
  program: OneShotProgram,
  parse: (answer: string) => JobAnswer<Found>,
): Promise<JobAnswer<Found>> =>
  askOnce<JobAnswer<Found>>(
    {
      ...question,
      options: { ...PROMPT_ONLY, model: SMALL_MODEL },
      decide: () => ({ behavior: 'deny', message: noTools }),
    },
    program,
    (end) => {
      const answer = answerOf(end)
      return answer.ok ? parse(answer.text) : answer
    },
  )
