import { errorText } from '../../core'
import { type ToolResult, toolError } from '../../tool-servers'

/** Time limit of an answer. Gemini treats a call as failed after ten minutes and may then repeat it. */
export const ANSWER_WITHIN_S = 590

/** Returns the answer of a tool call, or its error as text for the agent. */
export const handler =
  <Input, Answer>(answer: (input: Input) => Answer | Promise<Answer>) =>
  async (input: Input): Promise<Answer | ToolResult> => {
    try {
      return await answer(input)
    } catch (error) {
      return toolError(errorText(error))
    }
  }
