/** Time limit of an answer. Gemini treats a call as failed after ten minutes and may then repeat it. */
export const ANSWER_WITHIN_S = 590
