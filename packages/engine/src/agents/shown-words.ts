/** Tells an agent what the person reads of a turn; by its own instructions that may be all that it says. */
export const SHOWN_WORDS =
  'The user sees only the text after your last tool call of a turn. Give your answers and explanations there, also those that you wrote earlier.'

/** For an agent whose answer goes to somebody elsewhere. What it says later, as after work in the background, stays here. */
export const ONE_ANSWER =
  '이 답 하나만 전해지니, 백그라운드에 맡긴 일이 있으면 끝날 때까지 기다린 뒤에 답하세요.'
