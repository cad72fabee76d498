/** Tells an agent what the person reads of a turn; by its own instructions that may be all that it says. */
export const SHOWN_WORDS =
  'The user sees only the text after your last tool call of a turn. Give your answers and explanations there, also those that you wrote earlier.'
