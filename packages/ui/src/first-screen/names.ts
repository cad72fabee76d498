/** Present in `localStorage` if the last start led to the chat. */
export const CHAT_EXPECTED = 'pelmoria.first-screen'

/** Where `keptState` stores the unsent message to the assistant, whose conversation every start shows. */
export const DRAFT = 'pelmoria.kept.0:zun:text'
