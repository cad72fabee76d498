/** Tells an agent which of its texts the person sees. Its own instructions may claim that the person sees them all. */
export const SHOWN_WORDS =
  'The user sees only the text after your last tool call of a turn. Give your answers and explanations there, also those that you wrote earlier.'

/**
 * Asks an agent whose answer is sent to somebody else to wait for its background work before it answers. Later texts
 * are not sent.
 */
export const ONE_ANSWER =
  '이 답 하나만 전해지니, 백그라운드에 맡긴 일이 있으면 끝날 때까지 기다린 뒤에 답하세요.'
