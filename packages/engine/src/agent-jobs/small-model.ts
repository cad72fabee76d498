import { askOnce, type OneShotProgram } from '../agents'
import { answerOf, type JobAnswer } from './job-answer'

const SMALL_MODEL = 'haiku'

interface SmallQuestion {
  prompt: string
  cwd: string
  accountDir: string
  limitMs: number
  /** What the agent reads when it wants to use a tool. */
  noTools: string
}

/** Asks the small model, which sees nothing but the prompt, and has its answer parsed. */
export const askSmallModel = <Found extends object>(
  { noTools, ...question }: SmallQuestion,
  program: OneShotProgram,
  parse: (answer: string) => JobAnswer<Found>,
): Promise<JobAnswer<Found>> =>
  askOnce<JobAnswer<Found>>(
    {
      ...question,
      options: {
        model: SMALL_MODEL,
        tools: [],
        settingSources: [],
        settings: { disableAllHooks: true },
        maxTurns: 1,
      },
      decide: () => ({ behavior: 'deny', message: noTools }),
    },
    program,
    (end) => {
      const answer = answerOf(end)
      return answer.ok ? parse(answer.text) : answer
    },
  )
