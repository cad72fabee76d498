import { askOnce, CODE_MODE_ENV, type OneShotProgram } from '../agents'
import { answerOf, type JobAnswer } from './job-answer'

const SIDE_TIMEOUT_MS = 90_000

export interface AskedAside {
  question: string
  cwd: string
  accountDir: string
  /** The agent's own id of the conversation that the question is about. */
  resume: string
  codeMode: boolean
  /** Whether the person has consented to the folder's settings. Without consent they are not loaded. */
  isAgreed?(): Promise<boolean>
}

export type SideAnswer = JobAnswer<{ text: string }>

/** Answers a question from a conversation's context, in a temporary fork that is not stored. */
export const askSide = async (
  { question, cwd, accountDir, resume, codeMode, isAgreed }: AskedAside,
  program: OneShotProgram,
): Promise<SideAnswer> => {
  const usesFolderSettings = (await isAgreed?.()) ?? true
  return askOnce<SideAnswer>(
    {
      prompt: `${SIDE_REMINDER}\n\n${question}`,
      cwd,
      accountDir,
      options: {
        resume,
        ...(!usesFolderSettings && { settingSources: ['user'] }),
        forkSession: true,
        tools: [],
        verbatimPrompts: false, // The person typed the question, so "@path" in it may attach a file.
        settings: { disableAllHooks: true, ...(codeMode && { env: { [CODE_MODE_ENV]: '1' } }) },
        maxTurns: 1,
      },
      decide: () => ({ behavior: 'deny', message: 'Side questions cannot use tools' }),
      limitMs: SIDE_TIMEOUT_MS,
    },
    program,
    (end) => {
      const answer = answerOf(end)
      // If a background task of the conversation is still unreported, the fork first ends a turn for that, without a
      // text. Then wait for the next result.
      return answer.ok || end.failed || end.limited ? answer : undefined
    },
  )
}

const SIDE_REMINDER = `<system-reminder>
This is a side question from the user. Answer it directly, in a single response.

IMPORTANT CONTEXT:
- You are a separate, lightweight agent, started to answer this one question.
- The main agent is NOT interrupted: it goes on with its work in the background.
- You share the conversation's context, but you are a separate instance.
- Do not speak of being interrupted, or of what you were "previously doing".

CRITICAL CONSTRAINTS:
- You have no tools at all: you cannot read files, run commands, search or act.
- Do not write tool calls or tool output as text either; nothing here is executed. When answering would need reading \
files, running commands or searching, say that this cannot be checked from a side question, and suggest asking in the \
main conversation.
- This is a one-off answer; there are no follow-up turns.
- Use only what the conversation context already tells you.
- Never use phrases that promise action, such as "Let me check...".
- If you do not know the answer, say so.
- Answer in the language of the question.

Simply answer the question with the information you have.
</system-reminder>`
