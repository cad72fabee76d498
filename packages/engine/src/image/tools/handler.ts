import { errorText } from '../../core'
import { refused, type ToolResult } from '../../tool-servers'

/** Gemini gives a call up after ten minutes, takes what it waits for as failed, and may begin it anew each time. */
export const ANSWER_WITHIN_S = 590

/** Answers each call; what fails is told to the agent. */
export const handler =
  <Input, Answer>(answer: (input: Input) => Answer | Promise<Answer>) =>
  async (input: Input): Promise<Answer | ToolResult> => {
    try {
      return await answer(input)
    } catch (error) {
      return refused(errorText(error))
    }
  }
